/**
 * Turns whatever went wrong into an answer that a model can act on. It says "nothing was changed" only where that is sure: a
 * call whose answer was lost, or in which the server broke down, may have done its work.
 */
import { ApiError, ApiNetworkError, fieldsOf, parseJson } from '@quenvarlis/api-client';
import { leaksInternalDetail, redactConnectorError } from './internal-details';
import { ToolRefusal } from './tool-refusal';
import { OUTCOME_META_KEY, type ToolOutcome, type ToolResult } from './tool-result';

/** The failure of a tool, whatever was thrown. */
export function connectorErrorResult(failure: unknown): ToolResult {
  if (failure instanceof ToolRefusal) return refusalResult(failure.message);
  if (isNetworkLoss(failure)) return toolErrorResult(CONNECTION_LOST, 'uncertain');
  if (failure instanceof ApiError) return apiErrorResult(failure);
  if (isSignedOut(failure)) return toolErrorResult(SIGNED_OUT);
  const refused = backendErrorData(failure);
  if (refused) return toolErrorResult(backendRefusal(refused));
  const message = messageOf(failure);
  if (/invalid ?cursor|parse cursor/i.test(message)) return toolErrorResult(BAD_CURSOR);
  const said = serverErrorText(message);
  if (said === undefined) return refusalResult(redactConnectorError(message));
  // No address can hold such an id.
  if (failure instanceof URIError || /\bnot found\b|\bnonexistent document\b/i.test(said))
    return toolErrorResult(backendRefusal({ code: 'ENTITY_NOT_FOUND' }));
  return toolErrorResult(failure instanceof TypeError ? `Invalid input: ${said}` : said);
}

/** For what a server said: details that only concern the servers are left out. */
export function toolErrorResult(text: string, outcome?: ToolOutcome): ToolResult {
  const result = refusalResult(leaksInternalDetail(text) ? redactConnectorError(text) : text);
  return outcome ? { ...result, _meta: { [OUTCOME_META_KEY]: outcome } } : result;
}

/** For the connector's own words, which are read as they stand. */
export function refusalResult(text: string): ToolResult {
  return { content: [{ type: 'text', text }], isError: true };
}

/** The same for an answer that tells of more than the failure. What of the call may be repeated, only that answer knows. */
export function failureText(failure: unknown): string {
  if (isNetworkLoss(failure)) return `${LOST}.`;
  return connectorErrorResult(failure).content[0]?.text.split(` ${CALL_AGAIN}`, 1)[0] ?? '';
}

// What a model reads

const CALL_AGAIN = 'Call the tool again with the same request_id:';
const LOST = 'The connection to Quenvarlis was lost before it answered';
const CONNECTION_LOST = `${LOST}, so it is not known whether this was applied. ${CALL_AGAIN} Quenvarlis will not repeat the action.`;
const UNFINISHED = `Quenvarlis could not finish this request right now. Quenvarlis may still be finishing it. ${CALL_AGAIN} it will not repeat the action.`;
const RECONNECT = "Tell the user to reconnect Quenvarlis from this chat's connector settings.";
const SIGNED_OUT = `Quenvarlis could not confirm this connection because its sign-in expired or was revoked. Nothing was changed. ${RECONNECT}`;
const NOT_ALLOWED = `This connection is not allowed to do this, and nothing was changed. ${RECONNECT}`;
const BAD_CURSOR =
  'This cursor does not belong to this list. Use the nextCursor or continueCursor of the page before exactly as it came, or leave cursor out to start at the first page.';
const RESULT_EXPIRED =
  'The text of this transcription is no longer on the server, because it was already delivered. Look for it in the note where it was saved, or transcribe the audio again from the Quenvarlis app.';

function apiErrorResult({ status, code, message }: ApiError): ToolResult {
  const upperCode = code.toUpperCase();
  if (status === 401) return toolErrorResult(SIGNED_OUT);
  if (status === 403) return toolErrorResult(NOT_ALLOWED);
  if (status === 429) return toolErrorResult('Rate limited. Wait and retry.', 'transient');
  if (status === 410 && upperCode === 'TRANSCRIBE_RESULT_EXPIRED') return toolErrorResult(RESULT_EXPIRED);
  const outcome = isUnfinished(status) ? 'uncertain' : undefined;
  const known = PROVIDER_FAILURES.find(([pattern]) => pattern.test(upperCode));
  if (known) return toolErrorResult(known[1], outcome);
  if (outcome) return toolErrorResult(UNFINISHED, outcome);
  return toolErrorResult(`API error ${status}: ${message.replace(/^(?:API error \d+: )+/, '')}`);
}

/** By the codes of the REST API, the first that fits. */
const PROVIDER_FAILURES: readonly (readonly [RegExp, string])[] = [
  [
    /^DIARIZATION_/,
    'Separating speakers is not available right now. Transcribe without separating speakers, or try again later.',
  ],
  [
    /^TRANSCRIBE_URL_(?:YTDLP|EXTRACT|COOKIES)/,
    'Quenvarlis could not get the audio from this link. Use a direct public link to an audio or video file, or transcribe it from the Quenvarlis app.',
  ],
  [
    /^TRANSCRIBE_(?:STT|PROVIDER)/,
    'The transcription failed on the server. Nothing was saved. Try again in a few minutes.',
  ],
  [
    /^(?:TTS|TRANSLATE|AI_EDIT|ASSISTANT)_(?:PROVIDER|UPSTREAM)/,
    'This feature failed on the server. Try again in a few minutes.',
  ],
];

interface BackendRefusal {
  readonly code: string;
  readonly message?: string | undefined;
}

function backendRefusal({ code, message = 'The request was refused.' }: BackendRefusal): string {
  const lock = FLOW_LOCKS.get(code);
  if (lock) return `${code}: ${lock} Nothing was changed. Tell the person in their own language.`;
  return `${code}: ${ENTITY_REFUSALS.get(code) ?? `${message} Nothing was changed.`}`;
}

const FLOW_LOCKS = new Map([
  [
    'FLOW_FOLDER_LOCKED',
    'A flow creates this folder, so its name, place and existence follow the flow. To rename it, rename the flow. Notes and subfolders inside it can be changed freely.',
  ],
  [
    'FLOW_PROJECT_LOCKED',
    'A flow creates this project, so its name, place and existence follow the flow. To rename it, rename the flow.',
  ],
  [
    'FLOW_PROJECT_CARD_TASKS_ONLY',
    "A flow's project only holds the tasks of its cards. Create the task from a card of that flow, or choose another project.",
  ],
  ['FLOW_OWNS_ARCHIVE', 'This went to Trash together with its flow. Restore the flow to get it back.'],
]);

const FIELDS_CHANGED =
  'Others keep changing the fields of this Flow at this moment. Nothing was changed. Call the tool again.';

const ENTITY_REFUSALS = new Map([
  ['PROPERTY_TEMPLATE_CHANGED', FIELDS_CHANGED],
  ['PROPERTY_FIELD_CHANGED', FIELDS_CHANGED],
  [
    'CRM_STAGE_MISSING',
    'The flow has no stage with this id. Nothing was changed. Get the ids of its stages, which are not their names, with quenvarlis_get_flow.',
  ],
  [
    'CRM_TARGET_FLOW_MISSING',
    'There is no flow with this id, or it is in Trash. Nothing was changed. Get the ids of flows with quenvarlis_list_flows_compact.',
  ],
  [
    'NOT_IN_TRASH',
    'This is not in Trash, so it cannot be deleted forever. Nothing was changed. To remove it, use the delete tool, which sends it to Trash.',
  ],
  [
    'ENTITY_NOT_FOUND',
    'Quenvarlis could not find it: it does not exist, was deleted forever or belongs to another account. Nothing was changed. Search or list again to get a current ID.',
  ],
]);

// What kind of failure it is

const LOST_LINE = /fetch failed|failed to fetch|network|socket|ECONN|ETIMEDOUT|EAI_AGAIN|terminated/i;
/**
 * "BackendUnavailableError": something before the backend answered in its place, also after the work was done. "SyntaxError": the
 * answer was cut, or came from somebody else.
 */
const LOST_NAMES = ['ConnectTimeoutError', 'TimeoutError', 'AbortError', 'BackendUnavailableError', 'SyntaxError'];
/** How the backend's client calls an answer that isn't the backend's. */
const FOREIGN_ANSWER = 'Invalid response: ';

/** True when no answer came, so that nobody knows whether the call took effect. */
export function isNetworkLoss(failure: unknown): boolean {
  // The backend refuses a sign-in in the way in which others answer in its place.
  if (isSignedOut(failure)) return false;
  if (failure instanceof ApiNetworkError || LOST_NAMES.includes(String(fieldsOf(failure)['name']))) return true;
  const message = messageOf(failure);
  if (message.includes('timed out after') || message.startsWith(FOREIGN_ANSWER)) return true;
  return failure instanceof TypeError && LOST_LINE.test(message);
}

/** True when a server looked at the call and said no; any other failure may have taken effect. */
export function isDefiniteRejection(failure: unknown): boolean {
  if (isNetworkLoss(failure)) return false;
  if (failure instanceof ApiError) return failure.status > 0 && !isUnfinished(failure.status);
  if (fieldsOf(failure)['data'] !== undefined) return true;
  return /\[Request ID: [^\]]+\]|ArgumentValidationError|^\s*\{\s*"code"\s*:/.test(messageOf(failure));
}

const isUnfinished = (status: number) => status === 408 || status >= 500;

/** The code and message of an application error of the backend. */
export function backendErrorData(failure: unknown): BackendRefusal | undefined {
  const { code, message } = fieldsOf(fieldsOf(failure)['data']);
  if (typeof code !== 'string' || !code) return undefined;
  return { code, message: typeof message === 'string' ? message : undefined };
}

/** The backend answers so before it looks for the function. */
export function isSignedOut(failure: unknown): boolean {
  const message = messageOf(failure);
  return message === 'Not authenticated' || fieldsOf(parseJson(message))['code'] === 'Unauthenticated';
}

/** The server's words about the failure, without its stack; undefined where it kept them to itself. */
export function serverErrorText(message: string): string | undefined {
  const uncaught = /Uncaught (?:Convex)?Error: (.*)/.exec(message)?.[1];
  if (uncaught !== undefined) return uncaught.trim();
  return /\[Request ID:|Server Error/.test(message) ? undefined : message;
}

export function messageOf(failure: unknown): string {
  return failure instanceof Error ? failure.message : String(failure);
}
