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
import { type UnknownRecord, textOrNull } from '@/domain/unknown-value';
import { openApiWebSocket } from '@/foundation/cloud/api/api-websocket';
import { abortableDelay } from '@/foundation/failures/abort';
import { reportError } from '@/foundation/failures/report-error';
import { plainText } from '@/foundation/failures/technical-text';
import { createPcmCapture, resampleByAveraging } from '@/recordings/audio/pcm-capture';
import { VOICE_MODEL_RATE } from '@/recordings/audio/speech/voice-model';
import { SpeechActivityWindow } from '@/recordings/capture/speech-activity';
import { translateNow } from '@/recordings/translate';
import { type AudioGaps, createAudioGaps, type OnAudioGap } from './audio-gaps';
import { watchConnectivity } from './connectivity-watch';
import { readServerMessage, type TransmissionPause } from './live-protocol';
import { audioMessage, logRealtime, REALTIME_SAMPLE_RATE } from './realtime-protocol';

export type RealtimeStreamEvent =
  | { readonly type: 'open' | 'utterance_end' }
  /** No other line follows. */
  | { readonly type: 'close' }
  | {
      readonly type: 'transcript';
      readonly text: string;
      readonly isFinal: boolean;
      readonly speechFinal: boolean;
      /** Where the service translates. */
      readonly sourceText?: string;
      readonly translatedText?: string;
    }
  /** `transient`: the stream goes on. */
  | { readonly type: 'error'; readonly message: string; readonly code: string; readonly transient?: true }
  | { readonly type: 'reconnect_attempt'; readonly attempt: number }
  | { readonly type: 'text_paused'; readonly sound: false };

/**
 * Whether all text has come: "drained" where the service can't confirm it but nothing was left open. "incomplete" and "timeout" mean
 * that words may be missing.
 */
export type FinishResult = 'complete' | 'drained' | 'incomplete' | 'timeout' | 'canceled';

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

export interface RealtimeAudioDiagnostics {
  readonly capturedMs: number;
  readonly socketAcceptedMs: number;
  readonly queuedMs: number;
  /** Since the start; undefined until there was one. */
  readonly firstFrameDelayMs: number | undefined;
  readonly connectionDelayMs: number | undefined;
}

/** Whether meetings use this stream, by the build's setting; otherwise they use the other one. */
export function isRealtimeStreamEnabled(): boolean {
  return import.meta.env.VITE_REALTIME_STREAM === 'true';
}

const BLOCK_SAMPLES = 2048;
const MOST_QUEUED = 10 * REALTIME_SAMPLE_RATE;
const PRE_ROLL = 2 * REALTIME_SAMPLE_RATE;
/** Fifteen seconds of messages. */
const STALLED_BYTES = 960_000;
const LAST_WORDS_MS = 1200;
const RENEWAL_MS = 10_000;
const FINISH_MS = 5000;
const CONFIRMED_FINISH_MS = 10_000;
const SHORTEST_DRAIN_MS = 300;
/** A final text may lag so far behind the voice. */
const TEXT_LAG_MS = 3000;

const FATAL_CODES = new Set([
  'FEATURE_DISABLED',
  'AUTH_REQUIRED',
  'AUTH_INVALID',
  'CONFIG_MISSING',
  'OPENAI_QUOTA_EXCEEDED',
  'OPENAI_RATE_LIMITED',
  'OPENAI_REALTIME_ERROR',
]);

interface Finishing {
  readonly socket: WebSocket;
  readonly resolve: (result: FinishResult) => void;
  timer: ReturnType<typeof setTimeout>;
  drainTimer?: ReturnType<typeof setTimeout>;
  startedAt: number;
}

export class RealtimeStreamClient {
  readonly resilient: boolean;
  readonly #options: RealtimeStreamOptions;

  // The run
  #stream: MediaStream | undefined;
  #isStopped = false;
  /** The service refused for good; a meeting is recorded on. */
  #hasGivenUp = false;
  readonly #pump = createPcmCapture();
  #pumpStartedAt = 0;
  #startedAt = 0;
  #activity: SpeechActivityWindow | undefined;
  #unwatchConnectivity = (): void => undefined;

  // Sound, in samples
  #queue: { readonly samples: number; readonly payload: string }[] = [];
  #queued = 0;
  #captured = 0;
  #sent = 0;
  #firstFrameDelayMs: number | undefined;
  #connectionDelayMs: number | undefined;

  // The line
  #socket: WebSocket | undefined;
  #isReady = false;
  #url = '';
  #retries = 0;
  #retryTimer: ReturnType<typeof setTimeout> | undefined;
  #renewal: Promise<unknown> | undefined;
  #hasRenewed = false;
  #pause: TransmissionPause | undefined;
  /** False where the service could have confirmed that it wrote everything down, and didn't. */
  #closing: Promise<boolean> | undefined;

  // Text
  readonly #gaps: AudioGaps;
  #connectCapturedMs = 0;
  #connectionCapturedMs = 0;
  #lastFinalCapturedMs = 0;
  #hasFinal = false;
  #hasInterim = false;
  #confirmsFinish = false;
  #isFinalized = false;
  #finish: Promise<FinishResult> | undefined;
  #finishing: Finishing | undefined;

  constructor(options: RealtimeStreamOptions) {
    this.#options = options;
    this.resilient = options.onAudioGap !== undefined;
    const run = { capturedMs: () => msOf(this.#captured), pumpStartedAt: () => this.#pumpStartedAt };
    this.#gaps = createAudioGaps(run, options.onAudioGap);
  }

  start(stream: MediaStream): void {
    this.#stream = stream;
    this.#startedAt = performance.now();
    if (this.#options.safeguards) this.#activity = this.#watchSpeech();
    if (this.resilient) this.#unwatchConnectivity = watchConnectivity((woke) => this.reconnectNow(woke));
    if (!stream.active) return;
    this.#pumpStartedAt = performance.now();
    try {
      this.#pump.start({
        stream,
        bufferSize: BLOCK_SAMPLES,
        targetSampleRate: REALTIME_SAMPLE_RATE,
        onChunk: (samples) => this.#take(samples),
      });
      this.#connect();
    } catch {
      this.#fail('REALTIME_AUDIO_CAPTURE_FAILED');
    }
  }

  /** The capture goes on. */
  async pauseTransmission(kind: TransmissionPause = 'presence'): Promise<void> {
    if (this.#isStopped || this.#hasGivenUp) return;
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
    this.#isReady = false;
    this.#cancelRetry();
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
    if (isConfirmed || this.#isStopped || kind !== 'silence') return;
    this.#gaps.open(textEndedAt);
    if (this.#pause === kind) this.#gaps.close(pausedAt);
  }

  async resumeTransmission(): Promise<void> {
    const lifted = this.#pause;
    await this.#closing;
    // Another reason may have come meanwhile.
    if (!lifted || this.#pause !== lifted || this.#isStopped) return;
    this.#pause = undefined;
    this.#activity?.reset();
    this.#connect();
  }

  /** Ends the capture and waits for the last text. */
  finish(): Promise<FinishResult> {
    this.#finish ??= this.#endWithText();
    return this.#finish;
  }

  /** Without waiting for text. */
  stop(): void {
    if (this.#finishing) return this.#settle('canceled');
    this.#endCapture();
    this.#clearQueue();
    const socket = this.#socket;
    this.#socket = undefined;
    this.#isReady = false;
    if (socket) void this.#sayStop(socket);
    this.#stream = undefined;
  }

  /** The network is back. After a sleep (`woke`) an open line may be dead without knowing it. */
  reconnectNow(woke = false): void {
    if (this.#isStopped || this.#hasGivenUp || this.#pause || this.#renewal || !this.#stream?.active) return;
    if (this.#socket?.readyState === WebSocket.OPEN) {
      if (woke) this.#abandon(4000, 'wake');
    } else if (this.#retryTimer !== undefined) {
      this.#cancelRetry();
      this.#connect();
    }
  }

  getAudioDiagnostics(): RealtimeAudioDiagnostics {
    return {
      capturedMs: Math.round(msOf(this.#captured)),
      socketAcceptedMs: Math.round(msOf(this.#sent)),
      queuedMs: Math.round(msOf(this.#queued)),
      firstFrameDelayMs: this.#firstFrameDelayMs,
      connectionDelayMs: this.#connectionDelayMs,
    };
  }

  // Sound

  #take(samples: Float32Array): void {
    if (this.#isStopped) return;
    this.#firstFrameDelayMs ??= Math.round(performance.now() - this.#startedAt);
    this.#captured += samples.length;
    this.#activity?.push(resampleByAveraging(samples, REALTIME_SAMPLE_RATE, VOICE_MODEL_RATE));
    if (this.#hasGivenUp) return;
    if (this.#pause || (this.resilient && !this.#isReady)) {
      while (this.#queue.length > 0 && this.#queued + samples.length > PRE_ROLL) {
        this.#queued -= this.#queue.shift()?.samples ?? 0;
      }
    }
    if (this.#queued + samples.length > MOST_QUEUED) return this.#fail('REALTIME_AUDIO_BUFFER_FULL');
    this.#queue.push({ samples: samples.length, payload: audioMessage(samples) });
    this.#queued += samples.length;
    this.#flush();
  }

  /** True when nothing is left to send. */
  #flush(): boolean {
    const socket = this.#socket;
    if (this.#pause || !this.#isReady || socket?.readyState !== WebSocket.OPEN) return false;
    if (this.resilient && socket.bufferedAmount > STALLED_BYTES) {
      this.#abandon(4001, 'stalled');
      return false;
    }
    try {
      for (let next = this.#queue[0]; next; next = this.#queue[0]) {
        socket.send(next.payload);
        this.#queue.shift();
        this.#queued -= next.samples;
        this.#sent += next.samples;
      }
      return true;
    } catch {
      if (this.resilient) this.#abandon();
      else this.#fail('REALTIME_CONNECTION_ERROR');
      return false;
    }
  }

  #clearQueue(): void {
    this.#queue = [];
    this.#queued = 0;
  }

  #watchSpeech(): SpeechActivityWindow {
    const resume = () => {
      if (this.#pause !== 'silence') return;
      this.resumeTransmission().catch((failure: unknown) => {
        reportError('capture.resume', failure, { message: translateNow('captureNotice.resumeStreamFailed') });
      });
    };
    return new SpeechActivityWindow(resume, () => void (this.#pause || this.pauseTransmission('silence')));
  }

  // Lines

  #connect(): void {
    if (this.#isStopped || this.#hasGivenUp || this.#pause || !this.#stream?.active) return;
    this.#url = this.#addressNow();
    this.#connectCapturedMs = msOf(this.#captured - this.#queued);
    this.#log('Realtime text is connecting', 'info', this.#retries > 0 ? `retry=${this.#retries}` : '');
    const socket = openApiWebSocket(this.#url);
    this.#socket = socket;
    this.#confirmsFinish = false;
    const isCurrent = () => socket === this.#socket;
    socket.addEventListener('open', () => {
      if (isCurrent()) this.#begin(socket);
    });
    socket.addEventListener('message', ({ data }: MessageEvent<unknown>) => {
      const message = readServerMessage(data);
      if (message && isCurrent()) this.#read(message);
    });
    socket.addEventListener('error', () => {
      if (!isCurrent() || this.#pause || (this.#isStopped && !this.#finishing)) return;
      this.#log('Realtime text lost its connection', 'warning');
      this.#settle('incomplete');
    });
    socket.addEventListener('close', ({ code }) => {
      if (isCurrent()) this.#lose(code);
    });
  }

  #addressNow(): string {
    const { url } = this.#options;
    return typeof url === 'function' ? url() : url;
  }

  #begin(socket: WebSocket): void {
    this.#retries = 0;
    this.#isReady = true;
    this.#connectionDelayMs ??= Math.round(performance.now() - this.#startedAt);
    this.#connectionCapturedMs = msOf(this.#captured - this.#queued);
    // What didn't fit into the queue meanwhile gets no text.
    if (this.#connectionCapturedMs > this.#connectCapturedMs) this.#gaps.open(this.#connectCapturedMs);
    this.#gaps.close(this.#connectionCapturedMs);
    this.#log('Realtime text is connected', 'success');
    if (!this.#flush()) return;
    if (this.#finishing?.socket === socket) this.#sendFinish(this.#finishing);
    else this.#options.onEvent({ type: 'open' });
  }

  /** Doesn't wait for the other side, which may be gone. */
  #abandon(code?: number, reason?: string): void {
    this.#socket?.close(code, reason);
    if (this.#socket) this.#lose(code);
  }

  #lose(code: number | undefined): void {
    if (this.#finishing) {
      const isWhole = !this.#confirmsFinish && code === 1000 && !this.#hasInterim;
      return this.#settle(isWhole ? 'complete' : 'incomplete');
    }
    const wasReady = this.#isReady;
    this.#isReady = false;
    this.#socket = undefined;
    if (this.#pause) return;
    // The service closes so when it won't have this run any more.
    if (code === 1008 && this.resilient) this.#hasGivenUp = true;
    else if (code === 1008) this.#endCapture();

    this.#options.onTransmissionPause?.();
    this.#gaps.open(
      wasReady ? this.#textUntilMs : Math.min(this.#connectCapturedMs, msOf(this.#captured - this.#queued)),
    );
    const closeCode = `close_code=${code ?? 'unknown'}`;
    if (this.#hasGivenUp) {
      this.#clearQueue();
      this.#log('The recording continues without realtime text', 'warning', closeCode);
      return this.#options.onEvent({ type: 'close' });
    }
    if (this.#isStopped || !this.#stream?.active) {
      this.#endCapture();
      this.#clearQueue();
      this.#log('Realtime text has ended', 'info', closeCode);
      return this.#options.onEvent({ type: 'close' });
    }
    this.#retries += 1;
    const delay = this.resilient ? pollBackoffDelay(this.#retries) : backoffDelay(this.#retries);
    this.#log('Realtime text will connect again', 'warning', `${closeCode}\nretry=${this.#retries}\ndelay_ms=${delay}`);
    const timer = setTimeout(async () => {
      await this.#renewal;
      if (this.#retryTimer !== timer) return;
      this.#retryTimer = undefined;
      this.#connect();
    }, delay);
    this.#retryTimer = timer;
    this.#options.onEvent({ type: 'reconnect_attempt', attempt: this.#retries });
  }

  #cancelRetry(): void {
    clearTimeout(this.#retryTimer);
    this.#retryTimer = undefined;
  }

  async #closeForPause(): Promise<boolean> {
    const socket = this.#socket;
    if (!socket) return true;
    this.#isFinalized = false;
    await this.#sayStop(socket);
    if (this.#socket === socket) this.#socket = undefined;
    return this.#isFinalized || !this.#confirmsFinish;
  }

  /** The last words get a moment to come back as text. */
  async #sayStop(socket: WebSocket): Promise<void> {
    if (socket.readyState === WebSocket.OPEN) {
      try {
        socket.send(STOP);
      } catch (failure) {
        this.#log(translateNow('captureNotice.closeStreamFailed'), 'error', plainText(failure), true);
      }
      await abortableDelay(undefined, LAST_WORDS_MS);
    }
    try {
      socket.close();
    } catch (failure) {
      this.#log(translateNow('captureNotice.closeConnectionFailed'), 'error', plainText(failure), true);
    }
  }

  #endCapture(): void {
    if (this.#isStopped) return;
    this.#gaps.close(msOf(this.#captured));
    this.#unwatchConnectivity();
    this.#cancelRetry();
    this.#isStopped = true;
    this.#activity?.stop();
    this.#pump.stop();
  }

  /** The run is over, because its sound can't be delivered. */
  #fail(code: string): void {
    this.#endCapture();
    this.#clearQueue();
    this.#settle('incomplete');
    const socket = this.#socket;
    this.#socket = undefined;
    this.#isReady = false;
    socket?.close();
    this.#log(translateNow('liveNotice.textFailed'), 'error', `code=${code}`, true);
    this.#options.onEvent({ type: 'error', code, message: 'Realtime audio delivery failed' });
  }

  // Messages

  #read(message: UnknownRecord): void {
    const { type } = message;
    const finishing = this.#finishing;
    if (type === 'ready' && message['finalization'] === 'translation-close-v1') {
      this.#confirmsFinish = true;
      if (finishing) {
        clearTimeout(finishing.drainTimer);
        this.#limitFinish(finishing, finishing.startedAt + CONFIRMED_FINISH_MS - performance.now());
      }
    } else if (type === 'finalized' && this.#confirmsFinish) {
      this.#isFinalized = true;
      this.#settle(this.#hasInterim ? 'incomplete' : 'complete');
    } else if (type === 'transcript') {
      this.#readTranscript(message);
    } else if (type === 'utterance_end') {
      this.#options.onEvent({ type });
      this.#armDrain();
    } else if (type === 'error') {
      this.#readError(message);
    }
  }

  #readTranscript(message: UnknownRecord): void {
    const text = textOrNull(message['text']) ?? '';
    const sourceText = textOrNull(message['source_text']);
    const translatedText = textOrNull(message['translated_text']);
    const isFinal = message['is_final'] === true;
    if ([text, sourceText, translatedText].some((part) => part?.trim())) {
      this.#activity?.reset();
      this.#hasInterim = !isFinal;
      if (isFinal) {
        this.#hasFinal = true;
        this.#lastFinalCapturedMs = msOf(this.#captured);
      }
    }
    this.#options.onEvent({
      type: 'transcript',
      text,
      isFinal,
      speechFinal: message['speech_final'] === true,
      ...(sourceText !== null && { sourceText }),
      ...(translatedText !== null && { translatedText }),
    });
    this.#armDrain();
  }

  #readError(message: UnknownRecord): void {
    const code = (textOrNull(message['code']) ?? '').toUpperCase();
    // The lease came while the line was being opened: the next one names it.
    const isOldLine = !this.#finishing && this.#addressNow() !== this.#url;
    if (isOldLine && code.startsWith('CAPTURE_')) return this.reconnectNow(true);
    const said = textOrNull(message['message']);
    const detail = `code=${code || 'unknown'}\nmessage=${said ?? 'realtime error'}`;
    this.#log(translateNow('liveNotice.textFailed'), 'error', detail, true);
    const isRefusal = code.startsWith('CAPTURE_') || code === 'DICTATION_LIMIT';
    const isFinishing = this.#finishing !== undefined;
    const isAuth = !isRefusal && !isFinishing && (code === 'AUTH_REQUIRED' || code === 'AUTH_INVALID');
    const renew = isAuth && !this.#hasRenewed ? this.#options.refreshToken : undefined;
    const hasNewToken = isAuth && (renew !== undefined || this.#addressNow() !== this.#url);
    const isFatal = !hasNewToken && FATAL_CODES.has(code);
    if (renew) this.#renewToken(renew);
    const goesOn = !isRefusal && !isFinishing && !isFatal;
    this.#options.onEvent({
      type: 'error',
      message: said ?? 'Realtime error',
      code,
      ...(goesOn && { transient: true }),
    });
    if (isRefusal) void this.pauseTransmission();
    if (isFinishing) this.#settle('incomplete');
    else if (hasNewToken) this.#abandon(4002, 'auth');
    else if (isFatal) {
      if (this.resilient) this.#hasGivenUp = true;
      else this.#endCapture();
      this.#abandon();
    }
  }

  #renewToken(renew: () => Promise<unknown>): void {
    this.#hasRenewed = true;
    const renewal = Promise.race([renew(), abortableDelay(undefined, RENEWAL_MS)])
      .catch((failure: unknown) => this.#log('The session could not be renewed', 'warning', plainText(failure)))
      .finally(() => {
        this.#renewal = undefined;
      });
    this.#renewal = renewal;
  }

  // The end of a dictation

  async #endWithText(): Promise<FinishResult> {
    this.#endCapture();
    const socket = this.#socket;
    if (!socket || socket.readyState > WebSocket.OPEN) {
      this.#tellEndWithoutText();
      this.#socket = undefined;
      this.#stream = undefined;
      this.#clearQueue();
      return 'incomplete';
    }
    return new Promise((resolve) => {
      const startedAt = performance.now();
      const finishing = { socket, resolve, startedAt, timer: setTimeout(() => undefined) };
      this.#finishing = finishing;
      this.#limitFinish(finishing, this.#confirmsFinish ? CONFIRMED_FINISH_MS : FINISH_MS);
      if (this.#flush()) this.#sendFinish(finishing);
    });
  }

  #limitFinish(finishing: Finishing, ms: number): void {
    clearTimeout(finishing.timer);
    finishing.timer = setTimeout(
      () => {
        this.#log('Realtime finalization timed out', 'warning');
        this.#settle('timeout');
      },
      Math.max(0, ms),
    );
  }

  #sendFinish(finishing: Finishing): void {
    try {
      finishing.socket.send(STOP);
      finishing.startedAt = performance.now();
      this.#armDrain();
    } catch {
      this.#settle('incomplete');
    }
  }

  /** A service that can't confirm the end is done once it has been quiet for a moment. */
  #armDrain(): void {
    const finishing = this.#finishing;
    if (!finishing || this.#confirmsFinish) return;
    clearTimeout(finishing.drainTimer);
    if (!this.#hasFinal || this.#hasInterim) return;
    const rest = finishing.startedAt + LAST_WORDS_MS - performance.now();
    finishing.drainTimer = setTimeout(() => this.#settle('drained'), Math.max(SHORTEST_DRAIN_MS, rest));
  }

  #settle(result: FinishResult): void {
    const finishing = this.#finishing;
    if (!finishing) return;
    this.#finishing = undefined;
    clearTimeout(finishing.timer);
    clearTimeout(finishing.drainTimer);
    if (result !== 'complete' && result !== 'drained') this.#tellEndWithoutText();
    this.#clearQueue();
    this.#isReady = false;
    this.#socket = undefined;
    this.#stream = undefined;
    finishing.socket.close();
    finishing.resolve(result);
  }

  /** What was told already isn't told again. */
  #tellEndWithoutText(): void {
    this.#gaps.open(this.#textUntilMs);
    this.#gaps.close(msOf(this.#captured));
  }

  /** After that text may be missing. */
  get #textUntilMs(): number {
    return Math.max(this.#connectionCapturedMs, this.#lastFinalCapturedMs - TEXT_LAG_MS);
  }

  #log(message: string, tone: 'info' | 'success' | 'warning' | 'error', detail = '', notify = false): void {
    logRealtime(message, tone, this.#url, detail, notify);
  }
}

const STOP = JSON.stringify({ type: 'stop' });
const msOf = (samples: number) => (samples * 1000) / REALTIME_SAMPLE_RATE;
