/**
 * Keeps a capture from running on for hours with nobody there, or while the computer sleeps. It never touches the sound: the capture
 * hands in what it can do. From time to time it asks the person:
 *
 *   capturing ── computer sleeps, or screen locks on a dictation ──> paused ── the capture resumes ──> capturing
 *     │ time to ask
 *   asking ── confirmed ──> capturing
 *     │ no answer (a meeting is asked a second time, hours later)
 *   absent: nothing is sent any more ── confirmed ──> capturing
 *     │ a dictation, ten minutes later
 *   limit
 *
 * Where no host can ask, whoever speaks is there: a dictation hears it by itself, and a meeting is told `absent` again and again.
 */
import { formatHoursMinutes } from '@/domain/durations';
import { booleanOr, isRecord, numberFrom } from '@/domain/unknown-value';
import { reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { translateNow } from '@/recordings/translate';
import { cancelCapturePrompt, type LeasedCapture } from './capture-lease';
import { type SpeechWatcher, watchSpeechActivity } from './speech-activity';

export interface CaptureGuardOptions {
  readonly kind: LeasedCapture;
  /** Stops recording and sending. */
  readonly pauseCapture: () => void;
  /** Stops sending; what is said is still recorded. "absent" when nobody answered. */
  readonly pauseTransmission: (reason?: 'absent') => void;
  readonly resumeTransmission: () => Promise<void> | void;
  /** The computer woke up. Undefined where the host doesn't know how long it slept. */
  readonly wake?: (sleptMs: number | undefined) => void;
  /** Stops and saves. Questions offer it where it is given. */
  readonly stop?: () => void;
  /** Nobody answered the first question of a meeting, or could be asked. */
  readonly absent?: () => void;
  /** Nobody was there for too long. */
  readonly limit?: () => void;
}

export interface CapturePowerState {
  readonly suspended: boolean;
  readonly locked: boolean;
  readonly sleptMs: number | undefined;
  /** False where the host can't tell whether the screen is locked. */
  readonly knowsLock: boolean;
  /** A long silence may count as a locked screen. */
  readonly idleFallback: boolean;
}

const TICK_MS = 1000;
const MINUTE = 60_000;
const CHECK_MS = { dictation: 20 * MINUTE, meeting: 180 * MINUTE };
const ANSWER_MS = MINUTE;
const UNATTENDED_MS = 10 * MINUTE;
const UNATTENDED_PAUSED_MS = 30 * MINUTE;

/** A dictation may neither begin nor resume then. */
export function isCaptureBlockedByPower(state: CapturePowerState | undefined): boolean {
  return state !== undefined && (state.suspended || state.locked);
}

export function readPowerState(value: unknown): CapturePowerState | undefined {
  if (!isRecord(value)) return undefined;
  return {
    suspended: booleanOr(value['suspended'], false),
    locked: booleanOr(value['locked'], false),
    sleptMs: numberFrom(value['sleptMs']),
    knowsLock: value['lockDetection'] !== 'unknown',
    idleFallback: booleanOr(value['idleFallback'], false),
  };
}

export class CaptureGuard {
  readonly #options: CaptureGuardOptions;
  readonly #startedAt = Date.now();
  readonly #promptId = `capture-${crypto.randomUUID()}`;
  readonly #timer = setInterval(() => this.#tick(), TICK_MS);
  readonly #unsubscribe: (() => void) | undefined;
  #presentAt = Date.now();
  /** Nobody has answered since then. */
  #unattendedSince: number | undefined;
  #unanswered = 0;
  #isChecking = false;
  /** An answer to an earlier question changes nothing. */
  #checks = 0;
  #isPaused = false;
  #isTransmissionPaused = false;
  #isDisposed = false;
  readonly #canAsk = getDesktopBridge()?.requestCapturePrompt !== undefined;
  #power: CapturePowerState | undefined;
  #stream: MediaStream | undefined;
  #watcher: SpeechWatcher | undefined;
  #isSilent = false;

  constructor(options: CaptureGuardOptions) {
    this.#options = options;
    const host = getDesktopBridge();
    this.#unsubscribe = host?.onCapturePowerState?.((state) => this.#followPower(readPowerState(state)));
    const askPower = async () => this.#followPower(readPowerState(await host?.getCapturePowerState?.()));
    askPower().catch((failure: unknown) => {
      reportError('capture.power', failure, { message: translateNow('captureNotice.powerCheckFailed') });
    });
  }

  resetPresence(): void {
    this.#presentAt = Date.now();
  }

  /** For a dictation whose host can't tell whether the screen is locked or ask the person, and again for each microphone. */
  watchVoice(stream: MediaStream): void {
    this.#watcher?.stop();
    this.#watcher = undefined;
    this.#stream = stream;
    this.#watchVoice();
  }

  /** For the capture, which tells when it pauses and resumes. */
  setCapturePaused(isPaused: boolean): void {
    this.#isPaused = isPaused;
    this.#unattendedSince = isPaused ? Date.now() : undefined;
    this.#isSilent = false;
    this.#watcher?.reset();
    if (isPaused) this.#endCheck();
    if (this.#options.kind === 'dictation') this.resetPresence();
  }

  /** The lease went to another device. Only the person can bring the capture back here. */
  pauseForLease(): void {
    if (this.#isDisposed) return;
    this.#options.pauseTransmission();
    this.#isTransmissionPaused = true;
    if (!this.#isChecking && !this.#isPaused) void this.#check(true);
  }

  dispose(): void {
    if (this.#isDisposed) return;
    this.#isDisposed = true;
    clearInterval(this.#timer);
    this.#watcher?.stop();
    this.#unsubscribe?.();
    this.#endCheck();
  }

  #tick(): void {
    const now = Date.now();
    const { kind, limit } = this.#options;
    const unattendedMs = this.#unattendedSince === undefined ? 0 : now - this.#unattendedSince;
    if (kind === 'dictation' && unattendedMs >= (this.#isPaused ? UNATTENDED_PAUSED_MS : UNATTENDED_MS)) {
      this.dispose();
      limit?.();
      return;
    }
    if (!this.#isPaused && !this.#isChecking && now - this.#presentAt >= CHECK_MS[kind]) void this.#check();
  }

  async #check(isForLease = false): Promise<void> {
    this.#isChecking = true;
    this.#checks += 1;
    const check = this.#checks;
    const isCurrent = () => check === this.#checks && !this.#isDisposed && !this.#isPaused;
    const { kind } = this.#options;
    let nextCheckIn = CHECK_MS[kind];
    try {
      const isDone = !isForLease && (await this.#askWhetherThere(isCurrent));
      if (!isDone && isCurrent()) await this.#waitForReturn(isForLease, isCurrent);
    } catch (failure) {
      const wasUnattended = kind === 'dictation' && this.#unattendedSince !== undefined;
      if (isCurrent()) {
        this.#options.pauseTransmission();
        this.#isTransmissionPaused = true;
        if (kind === 'dictation') {
          this.#unattendedSince ??= Date.now();
          nextCheckIn = MINUTE;
        }
      }
      const message = translateNow('captureNotice.presenceFailed');
      if (!wasUnattended) reportError('capture.presence', failure, { message });
    } finally {
      if (check === this.#checks) {
        this.#presentAt = Date.now() - CHECK_MS[kind] + nextCheckIn;
        this.#isChecking = false;
      }
    }
  }

  /** True when nothing is left to do. */
  async #askWhetherThere(isCurrent: () => boolean): Promise<boolean> {
    const { kind, absent } = this.#options;
    const duration = formatHoursMinutes(Date.now() - this.#startedAt);
    const answer = await this.#ask({
      title: translateNow('captureNotice.presenceTitle'),
      message: translateNow(kind === 'meeting' ? 'captureNotice.presenceMeeting' : 'captureNotice.presenceDictation', {
        duration,
      }),
      confirmLabel: translateNow('captureNotice.presenceConfirm'),
      deadline: Date.now() + ANSWER_MS,
    });
    if (!isCurrent() || (await this.#follow(answer))) return true;
    this.#unanswered += 1;
    if (kind === 'dictation' || (this.#canAsk && this.#unanswered > 1)) return false;
    absent?.();
    return true;
  }

  async #waitForReturn(isForLease: boolean, isCurrent: () => boolean): Promise<void> {
    this.#options.pauseTransmission('absent');
    this.#isTransmissionPaused = true;
    this.#unattendedSince ??= Date.now();
    const title = translateNow('captureNotice.resumeTitle');
    const message = translateNow(isForLease ? 'captureNotice.pausedOtherDevice' : 'captureNotice.resumeMessage');
    const answer = await this.#ask({ title, message, confirmLabel: title, notice: true });
    if (isCurrent()) await this.#follow(answer);
  }

  async #ask(prompt: object): Promise<unknown> {
    const stopLabel = this.#options.stop && translateNow('captureNotice.stopAndSave');
    return getDesktopBridge()?.requestCapturePrompt?.({
      id: this.#promptId,
      ...prompt,
      ...(stopLabel && { stopLabel }),
    });
  }

  /** False when the person neither goes on nor stops. */
  async #follow(answer: unknown): Promise<boolean> {
    if (answer === 'stop') this.#options.stop?.();
    if (answer !== true) return answer === 'stop';
    this.#unanswered = 0;
    this.#unattendedSince = undefined;
    if (!this.#isTransmissionPaused) return true;
    this.#isTransmissionPaused = false;
    await this.#options.resumeTransmission();
    return true;
  }

  #endCheck(): void {
    this.#checks += 1;
    if (this.#isChecking) cancelCapturePrompt(this.#promptId);
    this.#isChecking = false;
  }

  #followPower(state: CapturePowerState | undefined): void {
    if (this.#isDisposed || !state) return;
    const before = this.#power;
    this.#power = state;
    if (before?.suspended && !state.suspended) this.#options.wake?.(state.sleptMs);
    this.#watchVoice();
    if (state.suspended || (state.locked && this.#options.kind === 'dictation')) this.#pauseCapture();
    this.#pauseWhenIdle();
  }

  #watchVoice(): void {
    const { kind } = this.#options;
    const isNeeded = kind === 'dictation' && (!this.#canAsk || this.#power?.knowsLock === false);
    if (this.#watcher || !this.#stream || !isNeeded) return;
    const onVoice = () => {
      this.#isSilent = false;
      if (!this.#canAsk) this.resetPresence();
    };
    const onSilence = () => {
      this.#isSilent = true;
      this.#pauseWhenIdle();
    };
    this.#watcher = watchSpeechActivity(this.#stream, onVoice, onSilence);
  }

  #pauseWhenIdle(): void {
    if (this.#isSilent && this.#power?.knowsLock === false && this.#power.idleFallback) this.#pauseCapture();
  }

  #pauseCapture(): void {
    if (this.#isDisposed || this.#isPaused) return;
    this.#options.pauseCapture();
    this.setCapturePaused(true);
  }
}
