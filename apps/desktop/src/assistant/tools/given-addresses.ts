/**
 * Knows the web addresses that a turn was given: by the person, or by a tool that read them somewhere. Any other one the model made up
 * itself, and whatever it has read may stand in there, because a mail or a page can ask it to.
 */
import { actionBindingForId } from '@quenvarlis/action-registry';
import { fieldsOf, parseRecord, trimmedText } from '@/domain/unknown-value';
import { SUBAGENT_TOOL_NAME } from '../activity/tool-names';
import type { AgentMessage, AgentToolCall } from '../turn/agent-types';

type Messages = () => readonly AgentMessage[];

/** Those of the turn, and of all that it started. */
const messagesOfTurns = new WeakMap<AbortSignal, readonly Messages[]>();

/** For who runs turns; the signal is the one that the turn's actions get. What a model wrote as a request mustn't be among them. */
export function followTurnMessages(turn: AbortSignal, messages: Messages): void {
  messagesOfTurns.set(turn, [...(messagesOfTurns.get(turn) ?? []), messages]);
}

export function isGivenAddress(turn: AbortSignal | undefined, address: string): boolean {
  const all = ((turn && messagesOfTurns.get(turn)) ?? []).map((messages) => messages());
  const forms = formsOf(address);
  const isNamedByPerson = all.flat().some((message) => message.role === 'user' && holdsAny(message, forms));
  if (isNamedByPerson) return true;
  // What one of them writes down, another one could find.
  const isWritten = all.flat().some((message) => callsNaming(message, forms).some((call) => isWrite(actionOf(call))));
  return !isWritten && all.some((messages) => isFound(messages, forms));
}

/** The first to name it counts: an address that the model wrote itself isn't found when a tool repeats it. */
function isFound(messages: readonly AgentMessage[], forms: readonly string[]): boolean {
  const actions = new Map<string, string | null>();
  for (const message of messages) {
    if (callsNaming(message, forms).length > 0) return false;
    if (message.role === 'assistant') {
      for (const call of message.tool_calls ?? []) actions.set(call.id, actionOf(call));
    }
    if (message.role !== 'tool') continue;
    const actionId = actions.get(message.tool_call_id) ?? null;
    // Code can put an address together, and leave it in a file.
    const isOfCode = actionId?.startsWith('attachments.') && [...actions.values()].includes('code.run');
    const isOfModel = isWrite(actionId) || isOfCode || message.name === SUBAGENT_TOOL_NAME;
    if (!isOfModel && holdsAny(message, forms)) return true;
  }
  return false;
}

function callsNaming(message: AgentMessage, forms: readonly string[]): readonly AgentToolCall[] {
  if (message.role !== 'assistant') return [];
  return (message.tool_calls ?? []).filter(({ function: { arguments: written } }) => {
    const plain = written.replaceAll('\\/', '/');
    return forms.some((form) => plain.includes(form));
  });
}

function actionOf({ function: { arguments: written } }: AgentToolCall): string | null {
  return trimmedText(fieldsOf(parseRecord(written))['actionId']) || null;
}

/** Null is a tool that isn't an action. These only read. */
function isWrite(actionId: string | null): boolean {
  return actionId !== null && actionBindingForId(actionId)?.action.risk !== 'read';
}

function holdsAny(message: AgentMessage, forms: readonly string[]): boolean {
  const text = textOf(message);
  return forms.some((form) => holdsAddress(text, form));
}

function textOf({ content }: AgentMessage): string {
  if (typeof content === 'string') return content;
  return content.map((part) => (part.type === 'text' ? part.text : '')).join('\n');
}

/** As the model wrote it and as a browser does, each without what people leave out. */
function formsOf(address: string): readonly string[] {
  const written = address.trim();
  const forms = URL.canParse(written) ? [written, new URL(written).href] : [written];
  return forms.map((form) => form.replace(/^https?:\/\/(?:www\.)?/i, '').replace(/\/?(?:#.*)?$/, '')).filter(Boolean);
}

const BEGIN = /(?:^|[\s"'<>\\()[\]*_`|:]|\/\/|\bwww\.)$/i;
const END = /^\/?(?:#[^\s"'<>\\]*)?[.,;:!?*_)\]]*(?:$|[\s"'<>\\`|])/;

/** Whether it stands there whole. With a letter more or less it would be another one. */
function holdsAddress(text: string, form: string): boolean {
  for (let at = text.indexOf(form); at !== -1; at = text.indexOf(form, at + 1)) {
    const end = at + form.length;
    if (BEGIN.test(text.slice(Math.max(0, at - 5), at)) && END.test(text.slice(end, end + 200))) return true;
  }
  return false;
}
