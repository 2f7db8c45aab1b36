/**
 * One device of an account records at a time: it holds the account's capture lease. A backend that doesn't answer keeps nobody from
 * recording; the capture begins without a lease and goes on asking for one.
 *
 *   seeking ── refused, or the person leaves the other device alone ──> (no capture)
 *     │  │ no answer in time
 *     │  └──> local ── the backend answers ──┐
 *     │ granted                              │
 *   holding <────────────────────────────────┘
 *     │  ^ the other device lets go, if the capture still waits for that
 *     │ another device takes over
 *   lost
 *
 * From each of them `release` is the end.
 *
 * A window has one lease for all that it records: a dictation beside a meeting is local, sends under the meeting's lease, and keeps that
 * one when the meeting ends first.
 */
import { abortError } from '@quenvarlis/api-client';
import { fieldsOf, isRecord, textOrNull } from '@/domain/unknown-value';
import { type BackendSession, captureBackendMutationSession } from '@/foundation/cloud/backend/backend-client';
import { isCancellation } from '@/foundation/failures/abort';
import { appendErrorLog } from '@/foundation/failures/error-log';
import { reportError } from '@/foundation/failures/report-error';
import { describeError, plainText } from '@/foundation/failures/technical-text';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { translateNow } from '@/recordings/translate';
import { countDictationCapture } from './dictation-start-diagnostics';
import { findLeftLease, forgetLease, rememberLease } from './left-lease';

export type LeasedCapture = 'meeting' | 'dictation';

export interface CaptureLeaseHandle {
  /** Changes while the capture runs; undefined while this window records without a lease. */
  readonly id: string | undefined;
  /**
   * For a line that the server refuses: true while this capture has no lease yet, or another window of this computer has it, so that
   * text comes later. `onLost` follows should it turn out that another device has the lease.
   */
  readonly waitsForLease: () => boolean;
  /** Wins the lease anew where another device may have it, and asks the person before. Rejects as `acquireCaptureLease` does. */
  readonly ensureActive: () => Promise<void>;
  /** The backend gets `result`. Only the first call counts. */
  readonly release: (result?: unknown) => void;
}

export interface CaptureLeaseEvents {
  /** Another device has taken over. Who answers false wants the lease back as soon as that one lets go. */
  readonly onLost?: () => unknown;
  /** The capture has its lease again, or the first one after it had begun without. Lines that are open name none, or an older one. */
  readonly onRegained?: () => void;
  /** True while the person is asked whether this device shall take over. */
  readonly onAsking?: (isShowing: boolean) => void;
  /** Of the start of the capture. */
  readonly signal?: AbortSignal;
}

/** Its message is for the person. */
export class CaptureLeaseDenied extends Error {
  override readonly name = 'CaptureLeaseDenied';
  /** The person left the other device alone. */
  readonly byPerson: boolean;
  /** This capture runs already, without a lease, and another device has it. */
  readonly heldElsewhere: boolean;

  constructor(message: string, { byPerson = false, heldElsewhere = false } = {}) {
    super(message);
    this.byPerson = byPerson;
    this.heldElsewhere = heldElsewhere;
  }
}

const FIRST_ANSWER_MS = 2000;
const BEAT_MS = 30_000;
const TAKEOVER_ANSWER_MS = 60_000;

/** Rejects where the capture may not begin. */
export async function acquireCaptureLease(
  kind: LeasedCapture,
  sessionId: string,
  { onLost, onRegained, onAsking, signal }: CaptureLeaseEvents = {},
): Promise<CaptureLeaseHandle> {
  const session = captureBackendMutationSession();
  const device = session && readDevice();
  if (session) sendPendingReleases(session);
  const limit = answerLimit();
  const diagnostics = leaseDiagnostics(kind);
  const beats = repeating();

  let state: 'seeking' | 'holding' | 'local' | 'released' = 'seeking';
  let leaseId: string | undefined;
  /** The capture for which the backend knows the lease. */
  let leased: LeasedSession = { kind, sessionId };
  /** Another device has it. */
  let isLost = false;
  /** Another window has it. */
  let isHeldHere = false;
  let canSeek = session !== null;
  /** The server doesn't hear this capture, and it isn't known yet why. */
  let isRefused = false;
  let result: unknown;
  let closePrompt = (): void => undefined;

  const isOver = () => state === 'released' || (state === 'seeking' && signal?.aborted === true);
  const giveBack = (id: string | undefined) => {
    if (session && id) releaseLease(session, id, result);
  };

  const acquire = async (isWanted = false): Promise<void> => {
    if (isOver()) throw abortError(CANCELED);
    const about = await device;
    if (!session || !about) {
      canSeek = false;
      beats.stop();
      throw new Error('No session to coordinate the capture');
    }
    const fields = { ...leased, ...about };
    let answer = await callLease(session, 'acquire', fields);
    if (answer.code === ALREADY_ACTIVE && (await giveBackLeftLease(session))) {
      answer = await callLease(session, 'acquire', fields);
    }
    if (answer.code === CONFLICT && (isWanted || state !== 'local') && !isOver()) {
      await askToTakeOver();
      answer = await callLease(session, 'acquire', { ...fields, takeover: true });
      if (answer.leaseId) diagnostics.countOutcome('acquire_conflict_taken');
    }
    if (isOver()) {
      giveBack(answer.leaseId);
      throw abortError(CANCELED);
    }
    isHeldHere = answer.code === ALREADY_ACTIVE;
    if (isHeldHere) {
      diagnostics.countOutcome('acquire_already_active');
      throw new Error(translateNow('captureNotice.alreadyActiveHere'));
    }
    if (!answer.leaseId) {
      diagnostics.countOutcome('acquire_denied');
      const heldElsewhere = state === 'local' && answer.code === CONFLICT;
      throw new CaptureLeaseDenied(translateNow('captureNotice.finishActive'), { heldElsewhere });
    }
    diagnostics.countOutcome();
    leaseId = answer.leaseId;
    pendingReleases.delete(leaseId);
    isLost = false;
    const isLate = state === 'local';
    state = 'holding';
    beats.start(beat);
    if (isLate) onRegained?.();
  };

  const askToTakeOver = async (): Promise<void> => {
    const host = getDesktopBridge();
    if (!host?.requestCapturePrompt) {
      diagnostics.countOutcome('acquire_conflict_unavailable');
      throw new CaptureLeaseDenied(translateNow('captureNotice.takeoverUnavailable'));
    }
    const id = `capture-takeover-${sessionId}`;
    const close = () => cancelCapturePrompt(id);
    let isLate = false;
    const unanswered = setTimeout(() => {
      isLate = true;
      close();
    }, TAKEOVER_ANSWER_MS);
    limit.disarm();
    closePrompt = close;
    signal?.addEventListener('abort', close);
    onAsking?.(true);
    try {
      const answer = await host.requestCapturePrompt({
        id,
        title: translateNow('captureNotice.takeoverTitle'),
        message: translateNow('captureNotice.takeoverMessage'),
        confirmLabel: translateNow('captureNotice.takeoverConfirm'),
      });
      if (isOver()) throw abortError(CANCELED);
      if (isLate) {
        diagnostics.countOutcome('acquire_conflict_unanswered');
        throw new CaptureLeaseDenied(translateNow('captureNotice.takeoverUnanswered'));
      }
      if (answer !== true) {
        diagnostics.countOutcome('acquire_conflict_declined');
        throw new CaptureLeaseDenied(translateNow('captureNotice.takeoverCanceled'), { byPerson: true });
      }
      if (state === 'seeking') limit.arm();
    } finally {
      clearTimeout(unanswered);
      signal?.removeEventListener('abort', close);
      closePrompt = () => undefined;
      onAsking?.(false);
    }
  };

  const beat = async (): Promise<void> => {
    if (!session || state === 'released') return;
    try {
      let answer = await callLease(session, 'heartbeat', { leaseId });
      if (!answer.leaseId && !isOver()) {
        answer = await callLease(session, 'acquire', { ...leased, ...(await device) });
      }
      if (isOver()) return giveBack(answer.leaseId);
      if (!answer.leaseId) return lose();
      leaseId = answer.leaseId;
      if (!isLost) return;
      isLost = false;
      onRegained?.();
    } catch (failure) {
      diagnostics.countOnce('lost_no_answer');
      const message = 'Heartbeat got no response, retrying on the next one';
      appendErrorLog('capture.heartbeat', message, describeError(failure));
    }
  };

  const lose = (): void => {
    diagnostics.countOnce('lost_taken_by_other_device');
    if (isLost) return;
    isLost = true;
    if (onLost?.() === false) return;
    beats.stop();
    const message = translateNow('captureNotice.pausedOtherDevice');
    reportError('capture.heartbeat', new Error('The capture moved to another device.'), { message });
  };

  const seekAgain = async (): Promise<void> => {
    if (state !== 'local') return;
    try {
      await acquire();
    } catch (failure) {
      if (!(failure instanceof CaptureLeaseDenied)) return;
      if ((kind === 'dictation' || isRefused) && failure.heldElsewhere) lose();
      else beats.stop();
    }
  };

  const own: WindowCapture = {
    ownerId: session?.ownerId,
    leaseId: () => (state === 'holding' && !isLost ? leaseId : undefined),
    inherit(id, from, itsResult) {
      if (state !== 'local') return false;
      state = 'holding';
      leaseId = id;
      leased = from;
      result = itsResult;
      isLost = false;
      beats.start(beat);
      return true;
    },
  };
  const beside = () => [...windowCaptures].filter((one) => one !== own && one.ownerId === own.ownerId);

  const release = (given?: unknown) => {
    if (state === 'released') return;
    const held = own.leaseId();
    state = 'released';
    result = given ?? result;
    beats.stop();
    closePrompt();
    windowCaptures.delete(own);
    if (held === undefined || !beside().some((one) => one.inherit(held, leased, result))) giveBack(leaseId);
  };

  windowCaptures.add(own);
  try {
    limit.arm();
    await Promise.race([beats.inTurn(() => acquire()), limit.isLate]);
  } catch (failure) {
    const isAborted = signal?.aborted === true;
    if (isAborted) release();
    if (failure instanceof CaptureLeaseDenied || isCancellation(failure)) {
      windowCaptures.delete(own);
      throw failure;
    }
    if (isAborted) throw abortError(CANCELED);
    state = 'local';
    diagnostics.countOutcome('acquire_local');
    appendErrorLog('capture.lease', 'Recording without a lease, transcribing on stop', describeError(failure));
    if (session) beats.start(seekAgain);
  } finally {
    limit.disarm();
  }
  return {
    get id() {
      return state === 'local'
        ? beside()
            .find((one) => one.leaseId())
            ?.leaseId()
        : leaseId;
    },
    waitsForLease() {
      if (state !== 'local' || !canSeek || isLost) return false;
      if (!isHeldHere) {
        isRefused = true;
        void beats.inTurn(seekAgain);
      }
      return true;
    },
    ensureActive: async () => {
      if (state !== 'local' || isLost) await beats.inTurn(() => acquire(true));
    },
    release,
  };
}

interface LeasedSession {
  readonly kind: LeasedCapture;
  readonly sessionId: string;
}

interface WindowCapture {
  readonly ownerId: string | null | undefined;
  /** Undefined unless it holds one. */
  readonly leaseId: () => string | undefined;
  /** Goes on with the lease of a capture that has ended, and tells the backend its result at the end. False when it has one. */
  readonly inherit: (leaseId: string, leased: LeasedSession, result: unknown) => boolean;
}

/** All that this window records now. */
const windowCaptures = new Set<WindowCapture>();

const CANCELED = 'Capture canceled';
const CONFLICT = 'CAPTURE_CONFLICT';
const ALREADY_ACTIVE = 'CAPTURE_ALREADY_ACTIVE';

/** Fails the wait for the first answer, unless it is disarmed. */
function answerLimit() {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let fail: (failure: Error) => void = () => undefined;
  const isLate = new Promise<never>((_, reject) => {
    fail = reject;
  });
  const disarm = () => clearTimeout(timer);
  const arm = () => {
    disarm();
    const failure = new Error(`No server response in ${FIRST_ANSWER_MS / 1000} s`);
    timer = setTimeout(() => fail(failure), FIRST_ANSWER_MS);
  };
  return { isLate, arm, disarm };
}

/** Calls every thirty seconds, one call after another. One that takes longer is followed at once, so a backend that is back isn't kept waiting. */
function repeating() {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let running: Promise<unknown> = Promise.resolve();
  const inTurn = <Result>(run: () => Promise<Result>): Promise<Result> => {
    const turn = running.then(run);
    running = turn.catch(() => undefined);
    return turn;
  };
  const callAfter = (ms: number, run: () => Promise<void>) => {
    clearTimeout(timer);
    const own = setTimeout(async () => {
      const startedAt = Date.now();
      await inTurn(run);
      if (timer === own) callAfter(Math.max(0, startedAt + BEAT_MS - Date.now()), run);
    }, ms);
    timer = own;
  };
  return {
    inTurn,
    /** In place of what was repeated before. */
    start: (run: () => Promise<void>) => callAfter(BEAT_MS, run),
    stop() {
      clearTimeout(timer);
      timer = undefined;
    },
  };
}

// The host

interface DeviceFields {
  readonly deviceId: string;
  readonly client?: { readonly device: 'computer'; readonly app: string };
}

const APPS = ['windows', 'mac', 'linux'];

async function readDevice(): Promise<DeviceFields | undefined> {
  try {
    const device = await getDesktopBridge()?.analyticsDevice?.();
    if (!isRecord(device)) return undefined;
    const app = APPS.find((name) => name === device['os']);
    return { deviceId: textOrNull(device['installId']) ?? '', ...(app && { client: { device: 'computer', app } }) };
  } catch {
    return undefined;
  }
}

export function cancelCapturePrompt(id: string): void {
  const cancel = async () => getDesktopBridge()?.cancelCapturePrompt?.(id);
  cancel().catch((failure: unknown) => appendErrorLog('capture.prompt', 'A question stayed open', plainText(failure)));
}

/** Counts how a dictation went; meetings aren't counted. Its beginning counts once, by the first outcome. */
function leaseDiagnostics(kind: LeasedCapture) {
  const counted = new Set<string>();
  const countOnce = (value: string, slot = value) => {
    if (kind !== 'dictation' || counted.has(slot)) return;
    counted.add(slot);
    if (value) countDictationCapture(value);
  };
  /** Without a name it went well. */
  return { countOnce, countOutcome: (value = '') => countOnce(value, 'outcome') };
}

// The backend

interface LeaseAnswer {
  readonly leaseId: string | undefined;
  readonly code: unknown;
}

/** Older backends refuse these. */
const OPTIONAL_FIELDS = ['client', 'result'];
const refusedFields = new Set<string>();

async function callLease(
  session: BackendSession,
  name: 'acquire' | 'heartbeat' | 'release',
  fields: Readonly<Record<string, unknown>>,
): Promise<LeaseAnswer> {
  const args = Object.fromEntries(Object.entries(fields).filter(([field]) => !refusedFields.has(field)));
  try {
    const { ok, leaseId, code } = fieldsOf(await session.mutation(`captureLeases:${name}`, args));
    const granted = (ok === true && textOrNull(leaseId)) || undefined;
    if (granted) rememberLease(granted, session.ownerId);
    return { leaseId: granted, code };
  } catch (failure) {
    const refused = OPTIONAL_FIELDS.find(
      (field) =>
        field in args && new RegExp(`\\b(?:extra|unexpected) field \`?${field}\\b`, 'i').test(plainText(failure)),
    );
    if (!refused) throw failure;
    refusedFields.add(refused);
    return callLease(session, name, fields);
  }
}

/** False when no window has left one. */
async function giveBackLeftLease(session: BackendSession): Promise<boolean> {
  const leaseId = await findLeftLease(session.ownerId);
  if (!leaseId) return false;
  await callLease(session, 'release', { leaseId });
  forgetLease(leaseId, session.ownerId);
  return true;
}

/** Until the backend knows that a lease is over, other devices may not record. */
const pendingReleases = new Map<string, { readonly ownerId: string | null; readonly result: unknown }>();

function releaseLease(session: BackendSession, leaseId: string, result: unknown): void {
  const fields = { leaseId, ...(result !== undefined && { result }) };
  callLease(session, 'release', fields).then(
    () => {
      pendingReleases.delete(leaseId);
      forgetLease(leaseId, session.ownerId);
    },
    (failure: unknown) => {
      pendingReleases.set(leaseId, { ownerId: session.ownerId, result });
      reportError('capture.release', failure, { message: translateNow('captureNotice.releaseFailed') });
    },
  );
}

function sendPendingReleases(session: BackendSession): void {
  for (const [leaseId, { ownerId, result }] of pendingReleases) {
    if (ownerId === session.ownerId) releaseLease(session, leaseId, result);
  }
}
