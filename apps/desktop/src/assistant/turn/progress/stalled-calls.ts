/** Notices a model that makes the same call again and gets the same answer. */
import { canonicalJson } from '@quenvarlis/connector-core/results/canonical-json';
import { resultFingerprint, resultProgressMarker, toolResultCode } from '../../calls/tool-result-reading';

export interface CallRecord {
  readonly action: string;
  readonly argsFingerprint: string;
  readonly resultCode: string;
  readonly observedRevision: string | number | undefined;
  readonly effectKey: string;
}

export function recordCall(tool: string, args: unknown, result: unknown): CallRecord {
  return {
    action: tool,
    argsFingerprint: canonicalJson(args),
    resultCode: toolResultCode(result),
    observedRevision: resultProgressMarker(result),
    effectKey: resultFingerprint(result),
  };
}

type Stall =
  | { readonly stalled: false; /** For the model. */ readonly feedback?: string }
  | { readonly stalled: true; readonly cause: string };

const FEEDBACK =
  'Execution feedback: This identical call has returned the same result twice. Use the information already received to complete the original request. If information is still missing, change the query or use another tool. Do not repeat the unchanged call or count its receipt as a new successful action. Keep the response language requested by the user.';

/** What still runs is asked again and again, and rightly so. */
const RUNNING = /^(?:running|in_progress|started|queued|pending|processing)$/i;

/** `records` are those of the turn in their order; after `window` equal ones it stands still. */
export function detectStalledCalls(records: readonly CallRecord[], window = 3): Stall {
  const last = records.at(-1);
  const before = records.at(-2);
  if (!last || !before || !areEqual(last, before) || RUNNING.test(last.resultCode)) return { stalled: false };
  const isStill = records.length >= window && records.slice(-window).every((record) => areEqual(record, last));
  if (!isStill) return { stalled: false, feedback: FEEDBACK };
  return {
    stalled: true,
    cause: `Repeated ${last.action} returned ${last.resultCode} without an observed state change.`,
  };
}

function areEqual(a: CallRecord, b: CallRecord): boolean {
  return (
    a.action === b.action &&
    a.argsFingerprint === b.argsFingerprint &&
    a.resultCode === b.resultCode &&
    a.observedRevision === b.observedRevision &&
    a.effectKey === b.effectKey
  );
}
