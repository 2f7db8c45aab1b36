/**
 * Knows the web addresses that a turn was given: by the person, or by a tool that read them somewhere. Any other one the model made up
 * itself, and whatever it has read may stand in there, because a mail or a page can ask it to.
 */
import { actionBindingForId } from '@quenvarlis/action-registry';
import { fieldsOf, parseRecord, trimmedText } from '@/domain/unknown-value';
import type { AgentMessage, AgentToolCall } from '../turn/agent-types';

const messagesOfTurns = new WeakMap<AbortSignal, () => readonly AgentMessage[]>();

/** For who runs turns; the signal is the one that the turn's actions get. */
export function followTurnMessages(turn: AbortSignal, messages: () => readonly AgentMessage[]): void {
  messagesOfTurns.set(turn, messages);
}

/** The first to name it counts: an address that the model wrote itself isn't given when a tool repeats it. */
export function isGivenAddress(turn: AbortSignal | undefined, address: string): boolean {
  const messages = (turn && messagesOfTurns.get(turn)?.()) ?? [];
  const forms = formsOf(address);
  const calls = new Map<string, string | null>();
  let hasRunCode = false;
  for (const message of messages) {
    if (message.role === 'assistant') {
      for (const call of message.tool_calls ?? []) {
        const args = call.function.arguments.replaceAll('\\/', '/');
        if (forms.some((form) => args.includes(form))) return false;
        const actionId = actionOf(call);
        calls.set(call.id, actionId);
        hasRunCode ||= actionId === 'code.run';
      }
      continue;
    }
    const actionId = message.role === 'tool' ? (calls.get(message.tool_call_id) ?? null) : null;
    // Code can put an address together, and leave it in a file.
    const mayBeItsOwn = isWrite(actionId) || (hasRunCode && actionId?.startsWith('attachments.'));
    if (!mayBeItsOwn && forms.some((form) => holdsAddress(textOf(message), form))) return true;
  }
  return false;
}

function actionOf({ function: { arguments: written } }: AgentToolCall): string | null {
  return trimmedText(fieldsOf(parseRecord(written))['actionId']) || null;
}

/** Null is a tool that isn't an action. These only read. */
function isWrite(actionId: string | null): boolean {
  return actionId !== null && actionBindingForId(actionId)?.action.risk !== 'read';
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
