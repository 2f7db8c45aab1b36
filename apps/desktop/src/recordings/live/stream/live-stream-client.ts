/**
 * Sends one run of a capture to the server while it is recorded, and tells what comes back as text. One client serves one run, from
 * its start to the next pause or stop of the capture.
 *
 *   connecting <──────────────────────────────────┐
 *     │ the server is ready                       │ after a while, or as soon as there is a network
 *   streaming ── the line breaks ──> waiting ─────┘
 *     │ nobody speaks, nobody answers, or another device records
 *   paused: the capture goes on, and nothing is sent ── somebody speaks, or wants it ──> connecting
 *
 * Sound that the server hasn't confirmed is kept for a while, so that a stream which goes on over a new line loses nothing. Whatever
 * gets no text is told as a gap. Places in the sound are frames or milliseconds since the run began, never readings of a clock.
 */
import { pollBackoffDelay } from '@/domain/backoff';
import { textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { reportError } from '@/foundation/failures/report-error';
import { loudestOf } from '@/recordings/audio/mic-level';
import { translateNow } from '@/recordings/translate';
import { floatToPcm16 } from '@host-shared/pcm-wave';
import { type AudioGaps, createAudioGaps, type OnAudioGap } from './audio-gaps';
import { logClose } from './close-log';
import {
  addTimeHole,
  beginConnectionEpoch,
  mapStreamTime,
  noteCapturedEnd,
  raiseTimeOffset,
  timelineEndMs,
} from './connection-epochs';
import type { AudioChunk } from './kept-audio';
import {
  type Closing,
  closeCauseOf,
  closingFor,
  interleavePcm16,
  LIVE_SAMPLE_RATE,
  type LiveStreamEvent,
  type LiveTranscript,
  requestEnd,
  retryAfterOf,
  retryAfterReconnect,
  type TransmissionPause,
} from './live-protocol';
import { createLiveLine, type LiveLine, type OpenLine } from './live-line';
import { textEventOf } from './live-text-events';
import { createPausedSound } from './paused-sound';
import { createSentRun, resumeByItself } from './sent-run';
import { createServerStream, msOf } from './server-stream';
import { createTextCoverage } from './text-coverage';

export interface LiveStreamOptions {
  /** Read for each line, so that a renewed token goes with the next one. */
  readonly url: string | (() => string);
  /** Two where microphone and computer are sent side by side. */
  readonly channels: number | (() => number);
  readonly onEvent: (event: LiveStreamEvent) => void;
  /** Text may be missing from here on: what was recorded has to be kept. */
  readonly onTransmissionPause?: () => void;
  readonly onAudioGap?: OnAudioGap;
}

const STABLE_MS = 10_000;
const END_TIMEOUT_MS = 12_000;
const STALLED_MS = 15_000;
const MOST_WAIT_WHILE_RESUMABLE_MS = 5000;
/** Text that is no older than this shows that people are talking. */
const RECENT_TEXT_MS = 120_000;

export class LiveStreamClient {
  readonly #options: LiveStreamOptions;

  // The run
  readonly #run = createSentRun();
  #capturedFrames = 0;
  #timelineBase = 0;

  // The line
  readonly #line: LiveLine;
  /** Where the sound began that waited when the line was opened. */
  #connectFrame = 0;
  #retryAfterMs: number | undefined;

  // The server's stream
  readonly #sound = createServerStream(() => this.#capturedFrames);
  #resendAllowanceMs = 0;

  // Its text
  readonly #gaps: AudioGaps;
  #streamStartMs = 0;
  readonly #coverage = createTextCoverage();
  #lastTextMs = -Infinity;

  // Pauses
  #pause: TransmissionPause | undefined;
  /** True once the server has confirmed that it wrote everything down. */
  #closing: Promise<boolean> | undefined;
  /** Somebody speaks while the line is still being closed. */
  #willResume = false;
  readonly #pausedSound = createPausedSound();
  #isSoundTold = false;
  #wasSoundTold = false;

  constructor(options: LiveStreamOptions) {
    this.#options = options;
    const run = {
      capturedMs: () => this.capturedMs,
      pumpStartedAt: this.#run.startedAt,
      timelineBase: () => this.#timelineBase,
    };
    this.#gaps = createAudioGaps(run, options.onAudioGap);
    this.#line = createLiveLine({
      url: options.url,
      stableMs: STABLE_MS,
      isWanted: () => !this.#pause && this.#run.isLive(),
      onConnect: () => {
        this.#connectFrame = this.#sound.waitingFrom();
        this.#resendAllowanceMs = 0;
      },
      // The server goes on with its stream, if it still has it.
      addressFor: (address) => `${address}${address.includes('?') ? '&' : '?'}resume_seq=${this.#sound.lastSeq()}`,
      onMessage: (message) => this.#read(message),
      onError: () => {
        if (this.#line.now()?.kind !== 'ending')
          this.#tellError('LIVE_STREAM_ERROR', translateNow('liveNotice.realtimeLost'));
      },
      onLost: (closing, line) => this.#lose(closing, line),
    });
  }

  get capturedMs(): number {
    return msOf(this.#capturedFrames);
  }

  get timelineNowMs(): number {
    return this.#timelineBase + this.capturedMs;
  }

  start(stream: MediaStream): void {
    this.#timelineBase = timelineEndMs();
    this.#run.watchNetwork(this.#line.reconnectNow);
    const onVoice = () => {
      this.#pausedSound.allowResume();
      if (this.#pause === 'silence') resumeByItself(this);
    };
    this.#run.watchSpeech(onVoice, () => void (this.#pause ?? this.pauseTransmission('silence')));
    this.#run.start({
      stream,
      channels: this.#channels,
      targetSampleRate: LIVE_SAMPLE_RATE,
      onChunk: (samples) => this.#take(samples, samples.length, floatToPcm16(samples)),
      onChannels: (channels) => {
        const frames = Math.min(...channels.map(({ length }) => length));
        this.#take(loudestOf(channels), frames, interleavePcm16(channels));
      },
    });
    this.#line.connect();
  }

  /** The capture goes on. While another device records, no weaker reason takes the place of that one. */
  async pauseTransmission(kind: TransmissionPause = 'presence'): Promise<void> {
    if (this.#run.isOver() || this.#pause === 'presence') return;
    const pausedAt = this.capturedMs;
    const wasPaused = this.#pause !== undefined && !this.#closing;
    // A server that isn't ready has heard nothing of what waits for it.
    const isHeard = this.#line.now()?.kind === 'ready';
    const isTextMissing = kind === 'presence' || (kind === 'absent' && this.#isAnybodyTalking());
    this.#pause = kind;
    this.#pausedSound.restart();
    this.#isSoundTold = false;
    this.#options.onTransmissionPause?.();
    if (kind === 'silence') this.#options.onEvent({ type: 'text_paused', sound: false });
    if (!isTextMissing) this.#gaps.close(this.capturedMs);
    this.#line.stopWaiting();
    this.#closing ??= this.#closeForPause();
    const isConfirmed = (await this.#closing) && isHeard;
    if (this.#run.isOver() || this.#pause !== kind) return;
    const textEndedAt = wasPaused ? pausedAt : this.#unconfirmedFromMs(pausedAt);
    if (isTextMissing) return this.#gaps.open(textEndedAt);
    if (isConfirmed || wasPaused) return;
    const isHeardAgain = this.#gaps.openedAt() !== undefined;
    this.#gaps.open(textEndedAt);
    if (!isHeardAgain) this.#gaps.close(pausedAt);
  }

  async resumeTransmission(): Promise<void> {
    const lifted = this.#pause;
    this.#willResume = true;
    await this.#closing;
    this.#willResume = false;
    // Another reason may have come meanwhile.
    if (this.#run.isOver() || !lifted || this.#pause !== lifted) return;
    this.#pause = undefined;
    this.#run.noteSpeech();
    this.#line.connect();
  }

  /** Rejects when the server didn't confirm it; the line is closed all the same. With `keepStream` the run goes on. */
  async requestStop(mode: 'stop' | 'pause' = 'stop', timeoutMs = END_TIMEOUT_MS, keepStream = false): Promise<void> {
    if (!keepStream && this.#pause) {
      await this.#closing;
      return this.stop();
    }
    // A server that isn't ready has heard nothing of what waits for it.
    const isHeard = this.#line.now()?.kind === 'ready';
    if (!keepStream) this.#endCapture();
    const socket = this.#line.end(mode);
    if (socket?.readyState !== WebSocket.OPEN) {
      this.#hangUp(mode);
      if (keepStream) return;
      this.#tellEndWithoutText();
      this.stop();
      throw new Error('WebSocket not open');
    }
    try {
      await requestEnd(socket, mode, timeoutMs);
      if (!isHeard && !keepStream) throw new Error('The end was confirmed before the sound had come');
    } catch (failure) {
      if (!keepStream) this.#tellEndWithoutText();
      this.#options.onTransmissionPause?.();
      throw failure;
    } finally {
      this.#hangUp(mode);
    }
  }

  /** Without a word to the server. */
  stop(): void {
    this.#endCapture();
    this.#sound.forget();
    this.#hangUp('stop');
  }

  /** The network is back. After a sleep (`woke`) an open line may be dead without knowing it. */
  reconnectNow(woke = false): void {
    this.#line.reconnectNow(woke);
  }

  // Sound

  get #channels(): number {
    const { channels } = this.#options;
    return (typeof channels === 'function' ? channels() : channels) === 2 ? 2 : 1;
  }

  #take(samples: Float32Array, frames: number, pcm: ArrayBuffer): void {
    if (this.#run.isOver()) return;
    const chunk = { frame: this.#capturedFrames, frames, bytes: new Uint8Array(pcm) };
    this.#capturedFrames += frames;
    noteCapturedEnd(this.timelineNowMs);
    if (this.#line.now()?.kind === 'ready') {
      this.#send(chunk);
    } else {
      const isPaused = this.#pause !== undefined && !this.#willResume;
      for (let dropped = this.#sound.keep(chunk, isPaused); dropped > 0; dropped -= 1) {
        this.#options.onTransmissionPause?.();
      }
    }
    this.#run.hear(samples);
    if (this.#pause === 'silence' || this.#pause === 'absent') this.#hearPaused(samples);
  }

  #send(chunk: AudioChunk): void {
    if (chunk.frames === 0) return;
    this.#sound.noteSent(chunk);
    const socket = this.#line.now()?.socket;
    if (socket?.readyState !== WebSocket.OPEN) return;
    const waitingMs = msOf(socket.bufferedAmount / (2 * this.#channels));
    if (waitingMs > STALLED_MS + this.#resendAllowanceMs) return this.#line.abandon(closingFor('app_stalled'));
    try {
      socket.send(chunk.bytes);
    } catch {
      this.#tellError('LIVE_STREAM_SEND_FAILED', translateNow('liveNotice.sendFailed'));
      this.#line.abandon(closingFor('app_send_failed'));
    }
  }

  #hearPaused(samples: Float32Array): void {
    const change = this.#pausedSound.hear(samples, msOf(samples.length), this.capturedMs);
    const isForSilence = this.#pause === 'silence';
    if (change?.kind === 'quiet' && isForSilence) this.#gaps.close(change.since);
    if (change?.kind !== 'sound') return;
    this.#gaps.open(change.since);
    // After an unanswered "Are you still there?" only the person can resume. The line may also still be closing.
    if (!isForSilence || this.#closing) return;
    if (this.#pausedSound.takeResume(this.capturedMs)) return resumeByItself(this);
    if (this.#isSoundTold) return;
    this.#isSoundTold = true;
    this.#options.onEvent({ type: 'text_paused', sound: true, ...(this.#wasSoundTold && { again: true }) });
    this.#wasSoundTold = true;
  }

  // Lines

  #lose(closing: Closing, line: OpenLine): void {
    const wasReady = line.kind === 'ready';
    if (line.kind === 'ending') return logClose(this.#line, `person_${line.mode}`, closing, wasReady);

    this.#options.onTransmissionPause?.();
    const waitingFrom = Math.min(this.#connectFrame, this.#sound.waitingFrom());
    this.#gaps.open(wasReady ? this.#unconfirmedFromMs() : msOf(waitingFrom));
    const cause = closing.cause ?? closeCauseOf(closing.code, this.#retryAfterMs !== undefined);
    logClose(this.#line, cause, closing, wasReady);
    if (!this.#run.isLive()) {
      if (closing.code !== 1000) this.#options.onEvent({ type: 'close' });
      return;
    }
    this.#sound.noteLost();
    const { attempt } = this.#line.tryAgain((tries) => this.#retryAfterMs ?? this.#reconnectDelay(tries));
    this.#retryAfterMs = undefined;
    this.#options.onEvent({ type: 'reconnect_attempt', attempt, cause });
  }

  /** The server keeps a stream for a while only. */
  #reconnectDelay(tries: number): number {
    const delay = pollBackoffDelay(tries);
    return this.#sound.isKept() ? Math.min(delay, MOST_WAIT_WHILE_RESUMABLE_MS) : delay;
  }

  #hangUp(mode: 'stop' | 'pause'): void {
    const socket = this.#line.letGo();
    if (!socket) return;
    socket.close();
    logClose(this.#line, `person_${mode}`, {}, true);
  }

  #endCapture(): void {
    if (this.#run.isOver()) return;
    this.#gaps.close(this.capturedMs);
    this.#line.stopWaiting();
    this.#run.end();
  }

  /** What was told already isn't told again. */
  #tellEndWithoutText(): void {
    this.#gaps.open(this.#unconfirmedFromMs());
    this.#gaps.close(this.capturedMs);
  }

  async #closeForPause(): Promise<boolean> {
    try {
      await this.requestStop('pause', END_TIMEOUT_MS, true);
      return true;
    } catch (failure) {
      reportError('capture.pauseStream', failure, { message: translateNow('captureNotice.closeUnconfirmed') });
      return false;
    } finally {
      this.#closing = undefined;
    }
  }

  // Messages

  #read(message: UnknownRecord): void {
    const { type } = message;
    if (type === 'ready') return this.#begin(message);
    if (!this.#sound.isNews(message)) return;
    if (type === 'samples_ack') return this.#sound.confirm(message);
    if (type === 'error') return this.#readError(message);
    if (type === 'reconnect') {
      this.#retryAfterMs = retryAfterReconnect(message['retry_after_ms']);
      return this.#sound.handOver(message);
    }
    const event = textEventOf(message);
    if (event?.type === 'transcript' && event.text.trim()) this.#noteText(message, event);
    if (event) this.#options.onEvent(event);
  }

  /** The server is ready: it gets what it lacks, then what is said from now on. */
  #begin(message: UnknownRecord): void {
    if (this.#line.now()?.kind !== 'opening') return;
    const beginning = this.#sound.begin(message);
    if (!beginning) {
      this.#retryAfterMs = 0;
      return this.#line.abandon(closingFor('app_audio_hole'));
    }
    const { resumedAt, wanted, first, chunks } = beginning;
    if (resumedAt === undefined) {
      beginConnectionEpoch();
      this.#coverage.forgetUnfinished();
      this.#streamStartMs = msOf(first);
      raiseTimeOffset(this.#timelineBase + this.#streamStartMs);
      const waitedFrom = Math.min(wanted, this.#connectFrame);
      if (first > waitedFrom) this.#gaps.open(msOf(waitedFrom));
      this.#gaps.close(this.#streamStartMs);
    } else {
      // The text of what the server has is still to come.
      this.#gaps.close(this.#gaps.openedAt() ?? 0);
      if (first > wanted) {
        this.#gaps.open(msOf(wanted));
        this.#gaps.close(msOf(first));
        addTimeHole(msOf(resumedAt), msOf(first - wanted));
      }
    }
    this.#retryAfterMs = undefined;
    this.#line.beReady();
    this.#resendAllowanceMs = this.#sound.isResumable() ? msOf(this.#capturedFrames - first) : 0;
    for (const chunk of chunks) this.#send(chunk);
    if (this.#line.now()) this.#options.onEvent({ type: 'open', ...(resumedAt !== undefined && { resumed: true }) });
  }

  #noteText(message: UnknownRecord, { channel, isFinal }: LiveTranscript): void {
    this.#run.noteSpeech();
    this.#pausedSound.allowResume();
    this.#wasSoundTold = false;
    this.#lastTextMs = this.capturedMs;
    const [start, end] = [mapStreamTime(message['start']), mapStreamTime(message['end'])];
    if (end === undefined) return;
    const base = this.#timelineBase;
    this.#coverage.note({ start: (start ?? end) - base, end: end - base }, channel, isFinal);
  }

  #readError(message: UnknownRecord): void {
    const code = (textOrNull(message['code']) ?? '').toUpperCase();
    const isPassing = code === 'CAPTURE_UNAVAILABLE';
    // The lease came while the line was being opened: the next one names it.
    const isOldLine = this.#line.now()?.kind !== 'ending' && this.#line.isOutdated();
    if (isOldLine && !isPassing && code.startsWith('CAPTURE_')) return this.reconnectNow(true);
    this.#tellError(code, textOrNull(message['message']) ?? translateNow('liveNotice.realtimeLost'), isPassing);
    if (isPassing) {
      this.#retryAfterMs = retryAfterOf(message['retry_after_ms']) ?? this.#retryAfterMs;
      this.#line.abandon(closingFor('app_capture_unavailable'));
    } else if (code.startsWith('CAPTURE_')) {
      void this.pauseTransmission();
    }
  }

  #tellError(code: string, message: string, isPassing = false): void {
    this.#options.onEvent({ type: 'error', message, code, ...(isPassing && { transient: true }) });
  }

  /** After that text may be missing. */
  #unconfirmedFromMs(brokenAt = this.capturedMs): number {
    return Math.max(this.#streamStartMs, this.#coverage.missingFrom(brokenAt), 0);
  }

  /** Without a line there is no text that could tell. */
  #isAnybodyTalking(): boolean {
    return this.#gaps.openedAt() !== undefined || this.capturedMs - this.#lastTextMs < RECENT_TEXT_MS;
  }
}
