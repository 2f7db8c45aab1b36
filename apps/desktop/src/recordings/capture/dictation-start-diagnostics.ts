/**
 * Counts why dictations don't begin, for those who build the app. Only words from fixed lists leave this module, nothing of what a
 * person said, wrote or owns, and counting never disturbs a dictation.
 */
import { causeChain, fieldsOf, textOrNull } from '@/domain/unknown-value';
import { appendErrorLog } from '@/foundation/failures/error-log';
import { logText } from '@/foundation/failures/technical-text';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { captureIssueOf } from '@/recordings/audio/capture-start-failure';
import { microphoneAccess } from '@/recordings/audio/microphone-access';

/**
 * Nobody waits for the count. The async wrapper turns even a synchronous throw of the bridge into
 * a rejection, so that it ends in the log and not in the caller. Without a bridge, or with one
 * that lacks the method, nothing is counted or logged.
 */
function recordDictationCounter(name: string, value: string): void {
  const count = async () => getDesktopBridge()?.countDictationDiagnostic?.(name, value);
  count().catch(logUncounted);
}

function logUncounted(failure: unknown): void {
  appendErrorLog('usage-stats', 'A dictation diagnostic could not be counted', logText(failure));
}

/**
 * Outcomes of the lease, such as `acquire_denied`, share this counter with the server's refusals
 * below.
 */
export function countDictationCapture(value: string): void {
  recordDictationCounter('dictation_capture', value);
}

/**
 * A code that isn't listed is counted as `rejected_other`, so the server's own text never becomes
 * a counter value.
 */
const REJECTIONS: ReadonlyMap<unknown, string> = new Map([
  ['CAPTURE_REVOKED', 'rejected_capture_revoked'],
  ['CAPTURE_CONFLICT', 'rejected_capture_conflict'],
  ['CAPTURE_ALREADY_ACTIVE', 'rejected_capture_already_active'],
  ['CAPTURE_UNAVAILABLE', 'rejected_capture_unavailable'],
]);

/** Counts a take that the server refused because of who records where; other failures are none of its business. */
export function countCaptureRejection(error: unknown): void {
  const { status, code } = fieldsOf(error);
  // Status 423 is enough without a code, and a `CAPTURE_` code is enough with any status. A 409
  // without such a code isn't counted.
  if (status !== 423 && !textOrNull(code)?.startsWith('CAPTURE_')) return;
  countDictationCapture(REJECTIONS.get(code) ?? 'rejected_other');
  // One refusal adds two values to the same counter: 409 with `CAPTURE_CONFLICT` gives
  // `rejected_capture_conflict` and `rejected_status_409`.
  countDictationCapture(`rejected_status_${status === 423 || status === 409 ? status : 'other'}`);
}

interface StartFailure {
  readonly surface: 'widget' | 'note' | 'assistant' | 'guide';
  /** Where the start stood, unless the error itself knows. */
  readonly step: string;
  readonly error: unknown;
  /**
   * Null and `default` both count as no choice.
   */
  readonly deviceId: string | null;
  readonly elapsedMs: number;
  /**
   * Falls back to `elapsedMs` when left out.
   */
  readonly stepElapsedMs?: number;
}

/**
 * Spelled with underscores, because hyphens are replaced before the lookup.
 */
const STEPS: ReadonlySet<string> = new Set(['lease', 'backup', 'microphone', 'recorder', 'first_audio']);
const STEPS_WITH_SOUND: ReadonlySet<string> = new Set(['microphone', 'recorder', 'first_audio']);
/**
 * For these the time of the step itself is counted, for all others the time of the whole start.
 */
const OWN_PHASE: ReadonlySet<string> = new Set(['lease', 'microphone']);

/**
 * The first three counters are sent before anything is awaited, so a slow or failing look at the
 * microphones can't cost them.
 */
export async function countDictationStartFailure(event: StartFailure): Promise<void> {
  const { surface, error, deviceId, elapsedMs, stepElapsedMs = elapsedMs } = event;
  const { byPerson, step: ownStep } = fieldsOf(error);
  // Declining to take over from another device is a decision, not a failed start.
  if (byPerson === true) return;
  try {
    const named = (textOrNull(ownStep) ?? event.step).replaceAll('-', '_');
    // The step may come from the error itself, so an unknown name is reduced to `other` before it
    // goes into a counter. A `first-audio` failure in the widget with the issue `noAudio` gives
    // `widget_first_audio_no_audio`.
    const step = STEPS.has(named) ? named : 'other';
    const issue = captureIssueOf(error).replace('noAudio', 'no_audio');
    recordDictationCounter('dictation_start_failed', `${surface}_${step}_${issue}`);
    recordDictationCounter('dictation_mic_error', microphoneErrorClass(error));
    // A microphone step that fails after 700 ms of a 4000 ms start gives
    // `microphone_failed_500_1500`; a recorder step in that start gives `total_failed_3000_8000`.
    const [phase, elapsed] = OWN_PHASE.has(step) ? [step, stepElapsedMs] : ['total', elapsedMs];
    recordDictationCounter('dictation_start_time', `${phase}_failed_${bucketOf(elapsed)}`);
    if (!STEPS_WITH_SOUND.has(step)) return;
    recordDictationCounter('dictation_mic_access', await accessTo(error));
    for (const value of await inputSummary(deviceId)) recordDictationCounter('dictation_mic_inputs', value);
  } catch (failure) {
    logUncounted(failure);
  }
}

function bucketOf(ms: number): string {
  // Negated so that NaN lands here too, instead of falling through to the last bucket. Lower
  // bounds are inclusive: 500 is `500_1500`, and 8000 is `gt8000`.
  if (!(ms >= 500)) return 'lt500';
  if (ms < 1500) return '500_1500';
  if (ms < 3000) return '1500_3000';
  return ms < 8000 ? '3000_8000' : 'gt8000';
}

/**
 * Holds names of browser errors as well as whole messages such as `MIC_ENDED`; both are looked up
 * here.
 */
const ERROR_CLASSES: ReadonlyMap<unknown, string> = new Map([
  ['NotAllowedError', 'not_allowed'],
  ['PermissionDeniedError', 'not_allowed'],
  ['NotFoundError', 'not_found'],
  ['DevicesNotFoundError', 'not_found'],
  ['NotReadableError', 'not_readable'],
  ['TrackStartError', 'not_readable'],
  ['OverconstrainedError', 'overconstrained'],
  ['AbortError', 'abort'],
  ['SecurityError', 'security'],
  ['InvalidStateError', 'invalid_state'],
  ['TypeError', 'type'],
  ['TimeoutError', 'timeout'],
  ['MIC_ENDED', 'mic_ended'],
  ['MIC_DEVICE_BUSY', 'mic_busy_here'],
  ['MIC_DEVICE_UNAVAILABLE', 'mic_unavailable'],
]);

/** "none" where no microphone had a part in it. */
function microphoneErrorClass(error: unknown): string {
  // What the privacy setting is blamed for has the browser's own error behind it.
  const links = causeChain(error)
    .map(fieldsOf)
    .filter(({ privacyBlocked }) => privacyBlocked !== true);
  // The first link that is known decides, and its name goes before its message. A plain `Error`
  // with the message `MIC_ENDED` is found by the message, which has to match exactly.
  for (const { name, message } of links) {
    const known = ERROR_CLASSES.get(name) ?? ERROR_CLASSES.get(message);
    if (known) return known;
  }
  // A `CaptureStartError` is only a wrapper here: alone it gives `none`, but with an unlisted
  // named error in its chain it gives `other`.
  const isOther = links.some(({ name }) => typeof name === 'string' && name !== 'CaptureStartError');
  return isOther ? 'other' : 'none';
}

/**
 * What the error noted about access goes first, since asking now may give a different answer than
 * at the moment of failure.
 */
async function accessTo(error: unknown): Promise<string> {
  const known = causeChain(error).map((link) => textOrNull(fieldsOf(link)['micAccess']));
  return known.find(Boolean) ?? microphoneAccess('dictation.mic-access');
}

async function inputSummary(chosen: string | null): Promise<readonly string[]> {
  try {
    const devices = await navigator.mediaDevices.enumerateDevices();
    const inputs = devices.filter(({ kind }) => kind === 'audioinput');
    // The browser can list one microphone again under the ids `default` and `communications`.
    // Leaving these out, a single device listed three times still gives `count_1`.
    const count = inputs.filter(({ deviceId }) => !isRole(deviceId)).length;
    const isThere = inputs.some(({ deviceId }) => deviceId === chosen);
    // One value for each question: how many microphones, whether a default is listed, and whether
    // the chosen one is there. Neither ids nor labels are passed on.
    return [
      `count_${count < 2 ? count : count < 4 ? '2_3' : '4plus'}`,
      inputs.some(({ deviceId }) => isRole(deviceId)) ? 'default_yes' : 'default_no',
      !chosen || chosen === 'default' ? 'chosen_none' : isThere ? 'chosen_yes' : 'chosen_no',
    ];
  } catch (failure) {
    appendErrorLog('dictation.mic-inputs', 'The microphones could not be listed', logText(failure));
    // Stands in place of all three values, so a failed listing isn't mistaken for `count_0`.
    return ['unread'];
  }
}

const isRole = (deviceId: string) => deviceId === 'default' || deviceId === 'communications';
