/**
 * Keeps a write that names its request from being done twice. The backend holds an entry for each action and request:
 *
 *   (none) ── begin ──▶ pending ── complete ──▶ completed, with its result or without a result that is too large
 *                          └────── fail ──────▶ failed, with the reason
 *
 * An entry stays pending when its run was cut off. Nobody knows then what became of the write.
 */
import { type BackendCaller, fieldsOf, isRecord, parseJson, sha256Hex } from '@quenvarlis/api-client';
import { canonicalJson } from './results/canonical-json';
import { isDefiniteRejection, isNetworkLoss, isSignedOut, messageOf } from './results/connector-errors';
import { supportReference } from './results/internal-details';
import { ToolRefusal } from './results/tool-refusal';
import { OUTCOME_META_KEY, preserveWriteReceipt, type ToolResult } from './results/tool-result';

interface WriteRun {
  readonly actionId: string;
  /** The checked input without its request. */
  readonly input: object;
  readonly handlerBackend: string;
}

export interface LedgeredRun extends WriteRun {
  readonly requestId: string;
}

/**
 * Runs the write, or answers with what is known of an earlier run. `findLanded` looks whether an earlier one is there whose end nobody
 * knows, and gives what it would have answered.
 */
export async function runOnce(
  { mutation }: Pick<BackendCaller, 'mutation'>,
  run: LedgeredRun,
  dispatch: () => Promise<ToolResult>,
  findLanded: () => Promise<ToolResult | undefined> = async () => undefined,
): Promise<ToolResult> {
  const { actionId, requestId } = run;
  const entry = { actionId, requestId, inputHash: await actionInputHash(run.input) };
  const fail = (errorCode: string) => settle(mutation('actionExecutions:fail', { ...entry, errorCode }));

  const begun = await mutation('actionExecutions:begin', entry).catch(async (failure: unknown) => {
    // The entry may be there although its answer was lost, and would refuse every repeated call.
    if (!isDefiniteRejection(failure)) await fail('not_dispatched');
    if (isNetworkLoss(failure) || isSignedOut(failure)) throw failure;
    // "Nothing was changed" would be untrue where an earlier call did it.
    throw new ToolRefusal(`${NOT_LOOKED_UP} ${supportReference(messageOf(failure))}`, { cause: failure });
  });
  const known = earlierOutcome(run, fieldsOf(begun));
  // Beside a run that is still under way the backend may refuse a second one.
  const hasEnded = ['completed', 'failed'].includes(String(fieldsOf(begun)['state']));
  const isRunAgain = known && hasEnded && isUnknown(known) && MADE_ONCE.has(actionId);
  if (known && !isRunAgain) return (isUnknown(known) && (await findLanded())) || known;

  let result: ToolResult;
  try {
    result = await dispatch();
  } catch (failure) {
    await fail(known ? UNKNOWN : 'exception');
    throw failure;
  }
  if (known && result.isError) {
    // What is refused now may have been made by the earlier run.
    await fail(UNKNOWN);
    return known;
  }
  const outcome = dispatchOutcome(run, result);
  if (outcome === 'complete') {
    await settle(mutation('actionExecutions:complete', { ...entry, resultJson: JSON.stringify(result) }));
  } else {
    await fail(outcome === 'uncertain' ? UNKNOWN : 'dispatch_error');
  }
  return result;
}

const NOT_LOOKED_UP =
  'Quenvarlis could not look up this request_id, so this call did nothing. Call the tool again with the same request_id.';

export function actionInputHash(input: object): Promise<string> {
  return sha256Hex(canonicalJson(input));
}

/** The write is done or not, whether or not the ledger hears of it. */
async function settle(recording: Promise<unknown>): Promise<void> {
  await recording.catch(() => undefined);
}

const UNKNOWN = 'unknown_outcome';

/** These tools settle a repeated request by themselves, so they run again where the ledger doesn't know the outcome. */
const RECONCILED = new Set(['notes.combine', 'flow_cards.duplicate', 'voice.synthesize']);

export function reconcilesByRequestId(actionId: string): boolean {
  return RECONCILED.has(actionId);
}

/** The backend gives back what the same request made before, so these run again to learn what became of it. */
const MADE_ONCE = new Set([
  'notes.create',
  'notes.create_linked_to_card',
  'tasks.create',
  'folders.create',
  'flows.create',
  'flow_cards.create',
]);

export function handsOnRequestId(actionId: string): boolean {
  return MADE_ONCE.has(actionId) || reconcilesByRequestId(actionId);
}

const ENDS_IN_NOTE = new Set(['voice.transcribe_url', 'voice.transcribe_attachment', 'reader.import_url']);

/** Whether the action leaves something in the workspace that a second run would make twice. */
function staysInWorkspace({ actionId, handlerBackend, input }: WriteRun): boolean {
  return handlerBackend === 'backend' || (ENDS_IN_NOTE.has(actionId) && fieldsOf(input)['save'] !== false);
}

/** Whether a write that failed may be there all the same. Then it is only to be repeated as the same request. */
export function mayHaveLanded(run: WriteRun, result: ToolResult): boolean {
  return result.isError === true && (preserveWriteReceipt(result) || dispatchOutcome(run, result) === 'uncertain');
}

function dispatchOutcome(run: WriteRun, result: ToolResult) {
  if (result._meta?.[OUTCOME_META_KEY] === 'uncertain' && staysInWorkspace(run)) return 'uncertain';
  if (reconcilesByRequestId(run.actionId) && isUnknown(result)) return 'uncertain';
  return !result.isError || preserveWriteReceipt(result) ? 'complete' : 'fail';
}

function isUnknown({ structuredContent }: ToolResult): boolean {
  return fieldsOf(structuredContent?.data)['code'] === UNKNOWN;
}

// Earlier runs

const CONFLICT =
  'The request_id was already used for this action with different input. Nothing was done: use a new request_id for another write.';
const PENDING =
  'Keep this operation. It is still in progress or its result is not confirmed yet. Read the current state before continuing, and do not repeat the write with a new request_id.';
const RESULT_NOT_KEPT =
  'Read the current state to verify this operation. It finished, but whether it applied is not confirmed because its result was too large to keep in the receipt. Do not repeat the write with a new request_id.';

/** The answer that an earlier run of this request gives; undefined when the action is to run now. */
function earlierOutcome(run: LedgeredRun, begun: Readonly<Record<string, unknown>>): ToolResult | undefined {
  const { state, resultJson, errorCode } = begun;
  const kept = state === 'replay' ? parseStoredToolResult(String(resultJson)) : undefined;
  if (shouldRedispatch(run, state, kept)) return undefined;
  const unknown = { code: UNKNOWN, applied: null, persisted: null, verified: false, retry: 'same_operation_only' };
  const unknownResult = (text: string) => ledgerErrorResult(text, { ...unknown, requestId: run.requestId });
  if (state === 'conflict') return ledgerErrorResult(CONFLICT);
  if (state === 'pending' || (state === 'failed' && errorCode === UNKNOWN)) return unknownResult(PENDING);
  if (state === 'completed') return unknownResult(RESULT_NOT_KEPT);
  if (state !== 'failed') return kept;
  const reason = typeof errorCode === 'string' && errorCode ? ` (${errorCode})` : '';
  return ledgerErrorResult(`This request previously failed${reason}. Use a new request_id to try again.`);
}

/** Whether the tool is to settle the repeated request itself. */
function shouldRedispatch({ actionId, requestId }: LedgeredRun, state: unknown, kept?: ToolResult): boolean {
  if (!reconcilesByRequestId(actionId)) return false;
  const isSpeech = actionId === 'voice.synthesize';
  // The speech service is never sent a shorter one, so it would take a repeated request for a new one.
  if (isSpeech && requestId.length < 8) return false;
  if (state === 'replay') return kept !== undefined && isUnknown(kept);
  return state === 'pending' || state === 'failed' || (state === 'completed' && isSpeech);
}

function parseStoredToolResult(text: string): ToolResult {
  const result = parseJson(text);
  const isResult = (value: unknown): value is ToolResult => isRecord(value) && Array.isArray(value['content']);
  return isResult(result) ? result : { content: [{ type: 'text', text }] };
}

function ledgerErrorResult(message: string, data?: object): ToolResult {
  const refusal: ToolResult = { content: [{ type: 'text', text: message }], isError: true };
  return data ? { ...refusal, structuredContent: { data: { ...data, status: 'error', message } } } : refusal;
}
