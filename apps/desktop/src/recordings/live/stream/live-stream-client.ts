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
import { fieldsOf, listOf, textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { openApiWebSocket } from '@/foundation/cloud/api/api-websocket';
import { appendErrorLog } from '@/foundation/failures/error-log';
import { reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { rmsOf } from '@/recordings/audio/mic-level';
import { createPcmCapture } from '@/recordings/audio/pcm-capture';
import { SpeechActivityWindow } from '@/recordings/capture/speech-activity';
import { translateNow } from '@/recordings/translate';
import { floatToPcm16 } from '@host-shared/pcm-wave';
import { type AudioGaps, createAudioGaps, type OnAudioGap } from './audio-gaps';
import {
  addTimeHole,
  beginConnectionEpoch,
  mapSegmentId,
  mapSpeaker,
  mapStreamTime,
  mapTurnOrder,
  noteCapturedEnd,
  raiseTimeOffset,
  timelineEndMs,
} from './connection-epochs';
import { watchConnectivity } from './connectivity-watch';
import { type AudioChunk, createKeptAudio, unbrokenFrom } from './kept-audio';
import {
  type AppCloseCause,
  type CloseCause,
  type Closing,
  closeCauseOf,
  closeFor,
  interleavePcm16,
  LIVE_SAMPLE_RATE,
  type LiveStreamEvent,
  type LiveTranscriptSegment,
  readServerMessage,
  requestEnd,
  retryAfterOf,
  retryAfterReconnect,
  type TransmissionPause,
} from './live-protocol';
import { createPausedSound } from './paused-sound';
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

const FRAMES_PER_MS = LIVE_SAMPLE_RATE / 1000;
const STABLE_MS = 10_000;
const END_TIMEOUT_MS = 12_000;
const STALLED_MS = 15_000;
const KEPT_FRAMES = 90_000 * FRAMES_PER_MS;
const PRE_ROLL_FRAMES = 2000 * FRAMES_PER_MS;
const RESUMABLE_MS = 45_000;
const MOST_WAIT_WHILE_RESUMABLE_MS = 5000;
/** Text that is no older than this shows that people are talking. */
const RECENT_TEXT_MS = 120_000;

export class LiveStreamClient {
  readonly #options: LiveStreamOptions;

  // The run
  #stream: MediaStream | undefined;
  #isStopped = false;
  readonly #pump = createPcmCapture();
  #pumpStartedAt = 0;
  #capturedFrames = 0;
  #timelineBase = 0;
  #activity: SpeechActivityWindow | undefined;
  #unwatchConnectivity = (): void => undefined;

  // The line
  #socket: WebSocket | undefined;
  #isReady = false;
  #url = '';
  /** While the server is asked to confirm the end. */
  #hangingUp: 'stop' | 'pause' | undefined;
  #connectedAt = 0;
  /** Where the sound began that waited when the line was opened. */
  #connectFrame = 0;
  #retries = 0;
  #retryTimer: ReturnType<typeof setTimeout> | undefined;
  #stableTimer: ReturnType<typeof setTimeout> | undefined;
  #retryAfterMs: number | undefined;

  // The server's stream
  readonly #unsent = createKeptAudio();
  readonly #unconfirmed = createKeptAudio();
  #isResumable = false;
  #lastSeq = 0;
  /** Of the capture, at which the server's count begins. */
  #streamStartFrame = 0;
  #handoverFrame: number | undefined;
  #resendAllowanceMs = 0;
  #lostAt: number | undefined;
  #hasRefusedHole = false;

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
      pumpStartedAt: () => this.#pumpStartedAt,
      timelineBase: () => this.#timelineBase,
    };
    this.#gaps = createAudioGaps(run, options.onAudioGap);
  }

  get capturedMs(): number {
    return msOf(this.#capturedFrames);
  }

  get timelineNowMs(): number {
    return this.#timelineBase + this.capturedMs;
  }

  start(stream: MediaStream): void {
    this.#stream = stream;
    this.#timelineBase = timelineEndMs();
    this.#unwatchConnectivity = watchConnectivity((woke) => this.reconnectNow(woke));
    const onVoice = () => {
      this.#pausedSound.allowResume();
      if (this.#pause === 'silence') this.#resumeSoon();
    };
    const onSilence = () => {
      if (!this.#pause) void this.pauseTransmission('silence');
    };
    this.#activity = new SpeechActivityWindow(onVoice, onSilence);
    this.#pump.start({
      stream,
      channels: this.#channels,
      targetSampleRate: LIVE_SAMPLE_RATE,
      onChunk: (samples) => this.#take(samples, samples.length, floatToPcm16(samples)),
      onChannels: (channels) => {
        const frames = Math.min(...channels.map(({ length }) => length));
        this.#take(loudestOf(channels), frames, interleavePcm16(channels));
      },
    });
    this.#pumpStartedAt = performance.now();
    this.#connect();
  }

  /** The capture goes on. While another device records, no weaker reason takes the place of that one. */
  async pauseTransmission(kind: TransmissionPause = 'presence'): Promise<void> {
    if (this.#isStopped || this.#pause === 'presence') return;
    const pausedAt = this.capturedMs;
    const wasPaused = this.#pause !== undefined && !this.#closing;
    // A server that isn't ready has heard nothing of what waits for it.
    const isHeard = this.#isReady;
    const isTextMissing = kind === 'presence' || (kind === 'absent' && this.#isAnybodyTalking());
    this.#pause = kind;
    this.#pausedSound.restart();
    this.#isSoundTold = false;
    this.#options.onTransmissionPause?.();
    if (kind === 'silence') this.#options.onEvent({ type: 'text_paused', sound: false });
    if (!isTextMissing) this.#gaps.close(this.capturedMs);
    this.#cancelRetry();
    this.#isReady = false;
    this.#closing ??= this.#closeForPause();
    const isConfirmed = (await this.#closing) && isHeard;
    if (this.#isStopped || this.#pause !== kind) return;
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
    if (this.#isStopped || !lifted || this.#pause !== lifted) return;
    this.#pause = undefined;
    this.#activity?.reset();
    this.#connect();
  }

  /** Rejects when the server didn't confirm it; the line is closed all the same. With `keepStream` the run goes on. */
  async requestStop(mode: 'stop' | 'pause' = 'stop', timeoutMs = END_TIMEOUT_MS, keepStream = false): Promise<void> {
    if (!keepStream && this.#pause) {
      await this.#closing;
      return this.stop();
    }
    // A server that isn't ready has heard nothing of what waits for it.
    const isHeard = this.#isReady;
    this.#isReady = false;
    if (!keepStream) this.#endCapture();
    const socket = this.#socket;
    if (socket?.readyState !== WebSocket.OPEN) {
      this.#hangUp(mode);
      if (keepStream) return;
      this.#tellEndWithoutText();
      this.stop();
      throw new Error('WebSocket not open');
    }
    this.#hangingUp = mode;
    try {
      await requestEnd(socket, mode, timeoutMs);
      if (!isHeard && !keepStream) throw new Error('The end was confirmed before the sound had come');
    } catch (failure) {
      if (!keepStream) this.#tellEndWithoutText();
      this.#options.onTransmissionPause?.();
      throw failure;
    } finally {
      this.#hangingUp = undefined;
      this.#hangUp(mode);
    }
  }

  /** Without a word to the server. */
  stop(): void {
    this.#endCapture();
    this.#unsent.takeAll();
    this.#unconfirmed.takeAll();
    this.#hangUp('stop');
    this.#stream = undefined;
  }

  /** The network is back. After a sleep (`woke`) an open line may be dead without knowing it. */
  reconnectNow(woke = false): void {
    if (this.#isStopped || this.#hangingUp || this.#pause || !this.#stream?.active) return;
    if (this.#socket?.readyState === WebSocket.OPEN) {
      if (woke) this.#abandon('app_wake');
    } else if (this.#retryTimer !== undefined) {
      this.#cancelRetry();
      this.#connect();
    }
  }

  // Sound

  get #channels(): number {
    const { channels } = this.#options;
    return (typeof channels === 'function' ? channels() : channels) === 2 ? 2 : 1;
  }

  #take(samples: Float32Array, frames: number, pcm: ArrayBuffer): void {
    if (this.#isStopped) return;
    const chunk = { frame: this.#capturedFrames, frames, bytes: new Uint8Array(pcm) };
    this.#capturedFrames += frames;
    noteCapturedEnd(this.timelineNowMs);
    if (this.#isReady && this.#socket) {
      this.#send(this.#socket, chunk);
    } else {
      const limit = this.#isResumable && (!this.#pause || this.#willResume) ? KEPT_FRAMES : PRE_ROLL_FRAMES;
      for (let dropped = this.#unsent.add(chunk, limit); dropped > 0; dropped -= 1) {
        this.#options.onTransmissionPause?.();
      }
    }
    this.#activity?.push(samples);
    if (this.#pause === 'silence' || this.#pause === 'absent') this.#hearPaused(samples);
  }

  #send(socket: WebSocket, chunk: AudioChunk): void {
    if (chunk.frames === 0) return;
    if (this.#isResumable) this.#unconfirmed.add(chunk, KEPT_FRAMES);
    if (socket !== this.#socket || socket.readyState !== WebSocket.OPEN) return;
    const waitingMs = msOf(socket.bufferedAmount / (2 * this.#channels));
    if (waitingMs > STALLED_MS + this.#resendAllowanceMs) return this.#abandon('app_stalled');
    try {
      socket.send(chunk.bytes);
    } catch {
      this.#tellError('LIVE_STREAM_SEND_FAILED', translateNow('liveNotice.sendFailed'));
      this.#abandon('app_send_failed');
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
    if (this.#pausedSound.takeResume(this.capturedMs)) return this.#resumeSoon();
    if (this.#isSoundTold) return;
    this.#isSoundTold = true;
    this.#options.onEvent({ type: 'text_paused', sound: true, ...(this.#wasSoundTold && { again: true }) });
    this.#wasSoundTold = true;
  }

  // Lines

  #connect(): void {
    if (this.#isStopped || this.#pause || !this.#stream?.active) return;
    this.#connectFrame = this.#capturedFrames - this.#unsent.frames();
    this.#resendAllowanceMs = 0;
    const address = this.#addressNow();
    this.#url = address;
    const socket = openApiWebSocket(`${address}${address.includes('?') ? '&' : '?'}resume_seq=${this.#lastSeq}`);
    this.#socket = socket;
    this.#connectedAt = Date.now();
    const isCurrent = () => socket === this.#socket;
    socket.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
      const message = readServerMessage(data);
      if (message && isCurrent()) this.#read(socket, message);
    });
    socket.addEventListener('error', () => {
      if (isCurrent() && !this.#hangingUp)
        this.#tellError('LIVE_STREAM_ERROR', translateNow('liveNotice.realtimeLost'));
    });
    socket.addEventListener('close', (closing) => {
      if (isCurrent()) this.#lose(closing);
    });
  }

  #addressNow(): string {
    const { url } = this.#options;
    return typeof url === 'function' ? url() : url;
  }

  /** Doesn't wait for the other side, which may be gone. */
  #abandon(cause: AppCloseCause): void {
    if (this.#socket) this.#lose(closeFor(this.#socket, cause), cause);
  }

  #lose(closing: Closing, ownCause?: AppCloseCause): void {
    const wasReady = this.#isReady;
    this.#socket = undefined;
    this.#isReady = false;
    clearTimeout(this.#stableTimer);
    if (this.#hangingUp) return this.#logClose(`person_${this.#hangingUp}`, closing, wasReady);

    this.#options.onTransmissionPause?.();
    const waitingFrom = Math.min(this.#connectFrame, this.#capturedFrames - this.#unsent.frames());
    this.#gaps.open(wasReady ? this.#unconfirmedFromMs() : msOf(waitingFrom));
    const cause = ownCause ?? closeCauseOf(closing.code, this.#retryAfterMs !== undefined);
    this.#logClose(cause, closing, wasReady);
    if (!this.#stream?.active) {
      if (closing.code !== 1000) this.#options.onEvent({ type: 'close' });
      return;
    }
    if (this.#isResumable) this.#lostAt ??= Date.now();
    this.#retries += 1;
    this.#options.onEvent({ type: 'reconnect_attempt', attempt: this.#retries, cause });
    const delay = this.#retryAfterMs ?? this.#reconnectDelay();
    this.#retryAfterMs = undefined;
    this.#retryTimer = setTimeout(() => {
      this.#retryTimer = undefined;
      this.#connect();
    }, delay);
  }

  /** The server keeps a stream for a while only. */
  #reconnectDelay(): number {
    const delay = pollBackoffDelay(this.#retries);
    const isKept = this.#lostAt !== undefined && Date.now() - this.#lostAt < RESUMABLE_MS;
    return isKept ? Math.min(delay, MOST_WAIT_WHILE_RESUMABLE_MS) : delay;
  }

  #cancelRetry(): void {
    clearTimeout(this.#retryTimer);
    this.#retryTimer = undefined;
  }

  #hangUp(mode: 'stop' | 'pause'): void {
    const socket = this.#socket;
    if (!socket) return;
    this.#socket = undefined;
    this.#isReady = false;
    clearTimeout(this.#stableTimer);
    socket.close();
    this.#logClose(`person_${mode}`, {}, true);
  }

  #endCapture(): void {
    if (this.#isStopped) return;
    this.#gaps.close(this.capturedMs);
    this.#unwatchConnectivity();
    this.#cancelRetry();
    this.#isStopped = true;
    this.#isReady = false;
    this.#pump.stop();
    this.#activity?.stop();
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

  #resumeSoon(): void {
    this.resumeTransmission().catch((failure: unknown) => {
      reportError('capture.resume', failure, { message: translateNow('captureNotice.resumeStreamFailed') });
    });
  }

  #logClose(cause: CloseCause, { code, reason }: Closing, wasReady: boolean): void {
    const detail = [
      `cause=${cause}`,
      `code=${code ?? 'none'}`,
      `reason=${reason || 'none'}`,
      `afterMs=${Date.now() - this.#connectedAt}`,
      `ready=${wasReady}`,
      `retries=${this.#retries}`,
    ].join(' ');
    const message = `Meeting connection closed: ${cause}`;
    if (!cause.startsWith('person_')) return appendErrorLog('live.stream.closed', message, detail);
    const tell = async () => getDesktopBridge()?.pushDiag?.({ message, detail, context: 'meeting', tone: 'info' });
    tell().catch(() => undefined);
  }

  // Messages

  #read(socket: WebSocket, message: UnknownRecord): void {
    const { type, seq } = message;
    if (type === 'ready') return this.#begin(socket, message);
    if (isNumber(seq)) {
      // A stream that goes on repeats what may have been lost.
      if (seq <= this.#lastSeq) return;
      this.#lastSeq = seq;
    }
    const { onEvent } = this.#options;
    const channel = isNumber(message['channel']) ? message['channel'] : undefined;
    switch (type) {
      case 'samples_ack': {
        const received = message['received_samples'];
        if (this.#isResumable && isNumber(received)) this.#unconfirmed.forgetUntil(this.#streamStartFrame + received);
        return;
      }
      case 'reconnect': {
        const received = message['received_samples'];
        this.#retryAfterMs = retryAfterReconnect(message['retry_after_ms']);
        if (this.#isResumable && isNumber(received)) this.#handoverFrame = this.#streamStartFrame + received;
        return;
      }
      case 'transcript':
        return this.#readTranscript(message, channel);
      case 'transcript_translation':
        return onEvent({
          type,
          segmentId: mapSegmentId(message['segment_id']),
          translatedText: textOrNull(message['translated_text']) ?? '',
          translationLanguage: textOrNull(message['translation_language']) ?? undefined,
        });
      case 'speaker_revision': {
        const turnOrder = mapTurnOrder(message['turn_order']);
        const segments = listOf(message['segments']).map(fieldsOf).map(readSegment);
        if (turnOrder !== undefined) onEvent({ type, turnOrder, channel, segments });
        return;
      }
      case 'utterance_end':
        return onEvent({ type, channel });
      case 'error':
        return this.#readError(message);
      default:
    }
  }

  /** The server is ready: it gets what it lacks, then what is said from now on. */
  #begin(socket: WebSocket, message: UnknownRecord): void {
    if (this.#isReady || this.#isStopped || this.#pause) return;
    const received = message['received_samples'];
    const goesOn = this.#isResumable && message['stream_resumed'] === true && isNumber(received);
    const handover = this.#isResumable ? this.#handoverFrame : undefined;
    const wanted = goesOn
      ? this.#streamStartFrame + received
      : (handover ?? this.#capturedFrames - this.#unsent.frames());
    const chunks = unbrokenFrom([...this.#unconfirmed.takeAll(), ...this.#unsent.takeAll()], wanted);
    const first = chunks[0]?.frame ?? this.#capturedFrames;
    this.#handoverFrame = undefined;
    const hole = Math.max(0, first - wanted);
    // A new stream keeps the times right. A server that insists on the old one gets it with its hole.
    if (goesOn && hole > 0 && !this.#hasRefusedHole) {
      this.#hasRefusedHole = true;
      this.#retryAfterMs = 0;
      for (const chunk of chunks) this.#unsent.add(chunk, Infinity);
      return this.#abandon('app_audio_hole');
    }
    this.#hasRefusedHole = false;
    this.#stableTimer = setTimeout(() => {
      this.#retries = 0;
    }, STABLE_MS);

    if (goesOn) {
      // The text of what the server has is still to come.
      this.#gaps.close(this.#gaps.openedAt() ?? 0);
      if (hole > 0) {
        this.#gaps.open(msOf(wanted));
        this.#gaps.close(msOf(first));
        addTimeHole(msOf(received), msOf(hole));
        this.#streamStartFrame += hole;
      }
    } else {
      beginConnectionEpoch();
      this.#coverage.forgetUnfinished();
      this.#lastSeq = 0;
      this.#streamStartFrame = first;
      this.#streamStartMs = msOf(first);
      raiseTimeOffset(this.#timelineBase + this.#streamStartMs);
      const waitedFrom = Math.min(wanted, this.#connectFrame);
      if (first > waitedFrom) this.#gaps.open(msOf(waitedFrom));
      this.#gaps.close(this.#streamStartMs);
    }
    this.#lostAt = undefined;
    this.#retryAfterMs = undefined;
    this.#isResumable = message['resume'] === true;
    this.#isReady = true;
    this.#resendAllowanceMs = this.#isResumable ? msOf(this.#capturedFrames - first) : 0;
    for (const chunk of chunks) this.#send(socket, chunk);
    if (socket === this.#socket) this.#options.onEvent({ type: 'open', ...(goesOn && { resumed: true }) });
  }

  #readTranscript(message: UnknownRecord, channel: number | undefined): void {
    const text = textOrNull(message['text']) ?? '';
    const isFinal = message['is_final'] === true;
    if (text.trim()) {
      this.#activity?.reset();
      this.#pausedSound.allowResume();
      this.#wasSoundTold = false;
      this.#lastTextMs = this.capturedMs;
      const [start, end] = [mapStreamTime(message['start']), mapStreamTime(message['end'])];
      if (end !== undefined) {
        const base = this.#timelineBase;
        this.#coverage.note({ start: (start ?? end) - base, end: end - base }, channel, isFinal);
      }
    }
    const turnOrder = mapTurnOrder(message['turn_order']);
    const translationLanguage = textOrNull(message['translation_language']);
    const sourceLanguage = textOrNull(message['source_language']);
    this.#options.onEvent({
      type: 'transcript',
      ...readSegment(message),
      isFinal,
      speechFinal: message['speech_final'] === true,
      channel,
      turnOrder,
      ...(translationLanguage && {
        translatedText: textOrNull(message['translated_text']) ?? '',
        translationLanguage,
        ...(sourceLanguage && { sourceLanguage }),
      }),
    });
  }

  #readError(message: UnknownRecord): void {
    const code = (textOrNull(message['code']) ?? '').toUpperCase();
    const isPassing = code === 'CAPTURE_UNAVAILABLE';
    // The lease came while the line was being opened: the next one names it.
    const isOldLine = !this.#hangingUp && this.#addressNow() !== this.#url;
    if (isOldLine && !isPassing && code.startsWith('CAPTURE_')) return this.reconnectNow(true);
    this.#tellError(code, textOrNull(message['message']) ?? translateNow('liveNotice.realtimeLost'), isPassing);
    if (isPassing) {
      this.#retryAfterMs = retryAfterOf(message['retry_after_ms']) ?? this.#retryAfterMs;
      this.#abandon('app_capture_unavailable');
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

function readSegment(message: UnknownRecord): LiveTranscriptSegment {
  return {
    text: textOrNull(message['text']) ?? '',
    speaker: mapSpeaker(message['speaker']),
    startMs: mapStreamTime(message['start']),
    endMs: mapStreamTime(message['end'], true),
    segmentId: mapSegmentId(message['segment_id']),
  };
}

function loudestOf(channels: readonly Float32Array[]): Float32Array {
  const [first = new Float32Array(), ...others] = channels;
  return others.reduce((loudest, samples) => (rmsOf(samples) > rmsOf(loudest) ? samples : loudest), first);
}

const msOf = (frames: number) => frames / FRAMES_PER_MS;

function isNumber(value: unknown): value is number {
  return Number.isFinite(value);
}
