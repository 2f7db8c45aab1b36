/**
 * Sends a dictation, or one run of a meeting, to the service that writes at once and keeps nothing: with a line goes whatever it had
 * not yet finished.
 *
 *   connecting <────────────────────────────────────┐
 *     │ open                                        │ after a while
 *   sending ── the line breaks ──> waiting ─────────┘
 *     │  │  └─ nobody speaks, or another device records ──> paused ── resumed ──> connecting
 *     │  └─ finish: the last sound is sent ──> finishing ── the last text is there, or takes too long ──> over
 *     │ the service refuses for good, or the sound fails
 *   over
 *
 * A dictation ends with what fails. A meeting is `resilient`: it is recorded on without text, and told which stretches lack theirs.
 */
import { backoffDelay, pollBackoffDelay } from '@/domain/backoff';
import type { UnknownRecord } from '@/domain/unknown-value';
import { plainText } from '@/foundation/failures/technical-text';
import { resampleByAveraging } from '@/recordings/audio/pcm-capture';
import { VOICE_MODEL_RATE } from '@/recordings/audio/speech/voice-model';
import { translateNow } from '@/recordings/translate';
import { type AudioGaps, createAudioGaps, type OnAudioGap } from './audio-gaps';
import { createLastText, type FinishResult } from './last-text';
import { createLiveLine, type LiveLine, type OpenLine } from './live-line';
import { type Closing, closingFor, type TransmissionPause } from './live-protocol';
import {
  STOP,
  endSound,
  errorOf,
  logRealtime,
  REALTIME_SAMPLE_RATE,
  type RealtimeTranscript,
  transcriptOf,
} from './realtime-protocol';
import { createSentRun, resumeByItself } from './sent-run';
import { createSoundQueue } from './sound-queue';

export type RealtimeStreamEvent =
  | { readonly type: 'open' | 'utterance_end' }
  /** No other line follows. */
  | { readonly type: 'close' }
  | RealtimeTranscript
  /** `transient`: the stream goes on. */
  | { readonly type: 'error'; readonly message: string; readonly code: string; readonly transient?: true }
  | { readonly type: 'reconnect_attempt'; readonly attempt: number }
  | { readonly type: 'text_paused'; readonly sound: false };

export interface RealtimeStreamOptions {
  /** Read for each line, so that a renewed token goes with the next one. */
  readonly url: string | (() => string);
  readonly onEvent: (event: RealtimeStreamEvent) => void;
  /** Gets a new token, once a run. */
  readonly refreshToken?: () => Promise<unknown>;
  /** Pauses in long silences. */
  readonly safeguards?: boolean;
  /** Text may be missing from here on: what was recorded has to be kept. */
  readonly onTransmissionPause?: () => void;
  /** For a meeting. */
  readonly onAudioGap?: OnAudioGap;
}

const BLOCK_SAMPLES = 2048;
const MOST_QUEUED = 10 * REALTIME_SAMPLE_RATE;
const PRE_ROLL = 2 * REALTIME_SAMPLE_RATE;
/** Fifteen seconds of messages. */
const STALLED_BYTES = 960_000;
/** A final text may lag so far behind the voice. */
const TEXT_LAG_MS = 3000;

export class RealtimeStreamClient {
  readonly resilient: boolean;
  readonly #options: RealtimeStreamOptions;

  // The run
  readonly #run = createSentRun();
  /** The service refused for good; a meeting is recorded on. */
  #hasGivenUp = false;
  #startedAt = 0;

  // Sound, in samples
  readonly #queue = createSoundQueue();
  #captured = 0;
  #firstFrameDelayMs: number | undefined;
  #connectionDelayMs: number | undefined;

  // The line
  readonly #line: LiveLine;
  #hasRenewed = false;
  #pause: TransmissionPause | undefined;
  /** False where the service could have confirmed that it wrote everything down, and didn't. */
  #closing: Promise<boolean> | undefined;

  // Text
  readonly #gaps: AudioGaps;
  #connectCapturedMs = 0;
  #connectionCapturedMs = 0;
  #lastFinalCapturedMs = 0;
  readonly #lastText = createLastText((result) => this.#end(result));
  #finish: Promise<FinishResult> | undefined;

  constructor(options: RealtimeStreamOptions) {
    this.#options = options;
    this.resilient = options.onAudioGap !== undefined;
    const run = { capturedMs: () => msOf(this.#captured), pumpStartedAt: this.#run.startedAt };
    this.#gaps = createAudioGaps(run, options.onAudioGap);
    this.#line = createLiveLine({
      url: options.url,
      stableMs: 0,
      isWanted: () => !this.#hasGivenUp && !this.#pause && this.#run.isLive(),
      onConnect: () => this.#noteConnect(),
      onOpen: () => this.#begin(),
      onMessage: (message) => this.#read(message),
      onError: () => {
        if (this.#pause || (this.#run.isOver() && !this.#lastText.isAwaited())) return;
        this.#log('Realtime text lost its connection', 'warning');
        this.#lastText.settle('incomplete');
      },
      onLost: (closing, line) => this.#lose(closing, line),
    });
  }

  start(stream: MediaStream): void {
    this.#startedAt = performance.now();
    if (this.#options.safeguards) {
      const onVoice = () => {
        if (this.#pause === 'silence') resumeByItself(this);
      };
      this.#run.watchSpeech(onVoice, () => void (this.#pause ?? this.pauseTransmission('silence')));
    }
    if (this.resilient) this.#run.watchNetwork(this.#line.reconnectNow);
    if (!stream.active) return;
    try {
      this.#run.start({
        stream,
        bufferSize: BLOCK_SAMPLES,
        targetSampleRate: REALTIME_SAMPLE_RATE,
        onChunk: (samples) => this.#take(samples),
      });
      this.#line.connect();
    } catch {
      this.#fail('REALTIME_AUDIO_CAPTURE_FAILED');
    }
  }

  /** The capture goes on. */
  async pauseTransmission(kind: TransmissionPause = 'presence'): Promise<void> {
    if (this.#run.isOver() || this.#hasGivenUp) return;
    if (this.#pause) {
      if (kind === 'presence') {
        this.#pause = kind;
        this.#gaps.open(msOf(this.#captured));
      }
      await this.#closing;
      return;
    }
    const textEndedAt = this.#textUntilMs;
    this.#pause = kind;
    this.#line.stopWaiting();
    this.#options.onTransmissionPause?.();
    if (kind === 'silence' && this.resilient) this.#options.onEvent({ type: 'text_paused', sound: false });
    // Whoever doesn't speak needs no text. All others are recorded on without one.
    const pausedAt = msOf(this.#captured);
    if (kind === 'silence') this.#gaps.close(pausedAt);
    else this.#gaps.open(textEndedAt);
    this.#closing = this.#closeForPause().finally(() => {
      this.#closing = undefined;
    });
    const isConfirmed = await this.#closing;
    if (isConfirmed || this.#run.isOver() || kind !== 'silence') return;
    this.#gaps.open(textEndedAt);
    if (this.#pause === kind) this.#gaps.close(pausedAt);
  }

  async resumeTransmission(): Promise<void> {
    const lifted = this.#pause;
    await this.#closing;
    // Another reason may have come meanwhile.
    if (!lifted || this.#pause !== lifted || this.#run.isOver()) return;
    this.#pause = undefined;
    this.#run.noteSpeech();
    this.#line.connect();
  }

  /** Ends the capture and waits for the last text. */
  finish(): Promise<FinishResult> {
    this.#finish ??= this.#endWithText();
    return this.#finish;
  }

  /** Without waiting for text. */
  stop(): void {
    if (this.#lastText.isAwaited()) return this.#lastText.settle('canceled');
    this.#endCapture();
    this.#queue.clear();
    const socket = this.#line.letGo();
    if (socket) void endSound(socket, this.#logFailure);
  }

  /** The network is back. After a sleep (`woke`) an open line may be dead without knowing it. */
  reconnectNow(woke = false): void {
    this.#line.reconnectNow(woke);
  }

  /** The delays count from the start, and are undefined until there is one. */
  getAudioDiagnostics() {
    return {
      capturedMs: Math.round(msOf(this.#captured)),
      socketAcceptedMs: Math.round(msOf(this.#queue.sent())),
      queuedMs: Math.round(msOf(this.#queue.waiting())),
      firstFrameDelayMs: this.#firstFrameDelayMs,
      connectionDelayMs: this.#connectionDelayMs,
    };
  }

  // Sound

  #take(samples: Float32Array): void {
    if (this.#run.isOver()) return;
    this.#firstFrameDelayMs ??= Math.round(performance.now() - this.#startedAt);
    this.#captured += samples.length;
    this.#run.hear(resampleByAveraging(samples, REALTIME_SAMPLE_RATE, VOICE_MODEL_RATE));
    if (this.#hasGivenUp) return;
    if (this.#pause || (this.resilient && this.#line.now()?.kind !== 'ready')) {
      this.#queue.shorten(PRE_ROLL - samples.length);
    }
    if (this.#queue.waiting() + samples.length > MOST_QUEUED) return this.#fail('REALTIME_AUDIO_BUFFER_FULL');
    this.#queue.add(samples);
    this.#flush();
  }

  /** True when nothing is left to send. */
  #flush(): boolean {
    const line = this.#line.now();
    if (line?.kind !== 'ready' || line.socket.readyState !== WebSocket.OPEN) return false;
    const { socket } = line;
    if (this.resilient && socket.bufferedAmount > STALLED_BYTES) {
      this.#line.abandon(closingFor('app_stalled'));
      return false;
    }
    try {
      this.#queue.sendOver(socket);
      return true;
    } catch {
      if (this.resilient) this.#line.abandon({});
      else this.#fail('REALTIME_CONNECTION_ERROR');
      return false;
    }
  }

  // Lines

  #noteConnect(): void {
    this.#connectCapturedMs = this.#waitingFromMs;
    this.#lastText.beginLine();
    const tries = this.#line.tries();
    this.#log('Realtime text is connecting', 'info', tries > 0 ? `retry=${tries}` : '');
  }

  #begin(): void {
    this.#line.beReady();
    this.#connectionDelayMs ??= Math.round(performance.now() - this.#startedAt);
    this.#connectionCapturedMs = this.#waitingFromMs;
    // What didn't fit into the queue meanwhile gets no text.
    if (this.#connectionCapturedMs > this.#connectCapturedMs) this.#gaps.open(this.#connectCapturedMs);
    this.#gaps.close(this.#connectionCapturedMs);
    this.#log('Realtime text is connected', 'success');
    if (!this.#flush()) return;
    if (this.#lastText.isAwaited()) this.#sendEnd();
    else this.#options.onEvent({ type: 'open' });
  }

  #lose({ code }: Closing, { kind }: OpenLine): void {
    if (this.#lastText.isAwaited()) return this.#lastText.noteLost(code);
    if (this.#pause) return;
    // The service closes so when it won't have this run any more.
    if (code === 1008 && this.resilient) this.#hasGivenUp = true;
    else if (code === 1008) this.#endCapture();

    this.#options.onTransmissionPause?.();
    const waitingFrom = Math.min(this.#connectCapturedMs, this.#waitingFromMs);
    this.#gaps.open(kind === 'ready' ? this.#textUntilMs : waitingFrom);
    const closeCode = `close_code=${code ?? 'unknown'}`;
    if (this.#hasGivenUp) {
      this.#queue.clear();
      this.#log('The recording continues without realtime text', 'warning', closeCode);
      return this.#options.onEvent({ type: 'close' });
    }
    if (!this.#run.isLive()) {
      this.#endCapture();
      this.#queue.clear();
      this.#log('Realtime text has ended', 'info', closeCode);
      return this.#options.onEvent({ type: 'close' });
    }
    const { attempt, waitMs } = this.#line.tryAgain(this.resilient ? pollBackoffDelay : backoffDelay);
    this.#log('Realtime text will connect again', 'warning', `${closeCode}\nretry=${attempt}\ndelay_ms=${waitMs}`);
    this.#options.onEvent({ type: 'reconnect_attempt', attempt });
  }

  async #closeForPause(): Promise<boolean> {
    const socket = this.#line.end('pause');
    if (!socket) return true;
    const isWhole = await this.#lastText.isWholeAfter(endSound(socket, this.#logFailure));
    this.#line.letGo();
    return isWhole;
  }

  #endCapture(): void {
    if (this.#run.isOver()) return;
    this.#gaps.close(msOf(this.#captured));
    this.#line.stopWaiting();
    this.#run.end();
  }

  /** The run is over, because its sound can't be delivered. */
  #fail(code: string): void {
    this.#endCapture();
    this.#queue.clear();
    this.#lastText.settle('incomplete');
    this.#line.letGo()?.close();
    this.#log(translateNow('liveNotice.textFailed'), 'error', `code=${code}`, true);
    this.#options.onEvent({ type: 'error', code, message: 'Realtime audio delivery failed' });
  }

  // Messages

  #read(message: UnknownRecord): void {
    const { type } = message;
    if (type === 'ready' && message['finalization'] === 'translation-close-v1') {
      this.#lastText.expectConfirmation();
    } else if (type === 'finalized') {
      this.#lastText.confirm();
    } else if (type === 'transcript') {
      this.#readTranscript(message);
    } else if (type === 'utterance_end') {
      this.#options.onEvent({ type });
      this.#lastText.noteText();
    } else if (type === 'error') {
      this.#readError(message);
    }
  }

  #readTranscript(message: UnknownRecord): void {
    const event = transcriptOf(message);
    const { isFinal } = event;
    const hasWords = [event.text, event.sourceText, event.translatedText].some((part) => part?.trim());
    if (hasWords) this.#run.noteSpeech();
    if (hasWords && isFinal) this.#lastFinalCapturedMs = msOf(this.#captured);
    this.#options.onEvent(event);
    this.#lastText.noteText(hasWords ? event : undefined);
  }

  #readError(message: UnknownRecord): void {
    const { code, said, kind } = errorOf(message);
    const isFinishing = this.#lastText.isAwaited();
    // The lease came while the line was being opened: the next one names it.
    const isOldLine = !isFinishing && this.#line.isOutdated();
    if (isOldLine && code.startsWith('CAPTURE_')) return this.reconnectNow(true);
    const detail = `code=${code || 'unknown'}\nmessage=${said ?? 'realtime error'}`;
    this.#log(translateNow('liveNotice.textFailed'), 'error', detail, true);
    const hasNewToken = kind === 'token' && !isFinishing && (this.#renewToken() || isOldLine);
    const isFatal = kind === 'fatal' || (kind === 'token' && !hasNewToken);
    const goesOn = kind !== 'refusal' && !isFinishing && !isFatal;
    this.#options.onEvent({
      type: 'error',
      message: said ?? 'Realtime error',
      code,
      ...(goesOn && { transient: true }),
    });
    if (kind === 'refusal') void this.pauseTransmission();
    if (isFinishing) this.#lastText.settle('incomplete');
    else if (hasNewToken) this.#line.abandon({ code: 4002, reason: 'auth' });
    else if (isFatal) {
      if (this.resilient) this.#hasGivenUp = true;
      else this.#endCapture();
      this.#line.abandon({});
    }
  }

  /** False where that can't be done, or was done before. */
  #renewToken(): boolean {
    const { refreshToken } = this.#options;
    if (!refreshToken || this.#hasRenewed) return false;
    this.#hasRenewed = true;
    const tellFailure = (failure: unknown) =>
      this.#log('The session could not be renewed', 'warning', plainText(failure));
    this.#line.awaitToken(refreshToken().catch(tellFailure));
    return true;
  }

  // The end of a dictation

  async #endWithText(): Promise<FinishResult> {
    this.#endCapture();
    const socket = this.#line.now()?.socket;
    if (!socket || socket.readyState > WebSocket.OPEN) {
      this.#tellEndWithoutText();
      this.#line.letGo();
      this.#queue.clear();
      return 'incomplete';
    }
    const result = this.#lastText.wait();
    if (this.#flush()) this.#sendEnd();
    return result;
  }

  #sendEnd(): void {
    try {
      this.#line.now()?.socket.send(STOP);
      this.#lastText.noteSent();
    } catch {
      this.#lastText.settle('incomplete');
    }
  }

  #end(result: FinishResult): void {
    if (result === 'timeout') this.#log('Realtime finalization timed out', 'warning');
    if (result !== 'complete' && result !== 'drained') this.#tellEndWithoutText();
    this.#queue.clear();
    this.#line.letGo()?.close();
  }

  /** What was told already isn't told again. */
  #tellEndWithoutText(): void {
    this.#gaps.open(this.#textUntilMs);
    this.#gaps.close(msOf(this.#captured));
  }

  /** Where the sound begins that waits for a line. */
  get #waitingFromMs(): number {
    return msOf(this.#captured - this.#queue.waiting());
  }

  /** After that text may be missing. */
  get #textUntilMs(): number {
    return Math.max(this.#connectionCapturedMs, this.#lastFinalCapturedMs - TEXT_LAG_MS);
  }

  readonly #logFailure = (message: string, failure: unknown) => this.#log(message, 'error', plainText(failure), true);

  #log(message: string, tone: 'info' | 'success' | 'warning' | 'error', detail = '', notify = false): void {
    logRealtime(message, tone, this.#line.address(), detail, notify);
  }
}

const msOf = (samples: number) => (samples * 1000) / REALTIME_SAMPLE_RATE;
