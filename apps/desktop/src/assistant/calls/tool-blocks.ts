/** Keeps calls and their results together. Services refuse a history that has one without the other. */
import type { AgentMessage } from './agent-types';

/** A call with its results is one block, and any other message, too. `keepIncomplete` also keeps calls without all their results. */
export function groupToolBlocks(
  messages: readonly AgentMessage[],
  { keepIncomplete = false }: { readonly keepIncomplete?: boolean } = {},
): readonly (readonly AgentMessage[])[] {
  const blocks: AgentMessage[][] = [];
  const missing = new Set<string>();
  for (const message of messages) {
    if (message.role === 'tool' && missing.delete(message.tool_call_id)) {
      blocks.at(-1)?.push(message);
      continue;
    }
    if (missing.size > 0 && !keepIncomplete) blocks.pop();
    missing.clear();
    for (const { id } of callsOf(message)) if (id !== '') missing.add(id);
    blocks.push([message]);
  }
  if (missing.size > 0 && !keepIncomplete) blocks.pop();
  return blocks;
}

export function callsOf(message: AgentMessage) {
  return message.role === 'assistant' ? (message.tool_calls ?? []) : [];
}

export function dropIncompleteToolBlocks(messages: readonly AgentMessage[]): readonly AgentMessage[] {
  return groupToolBlocks(messages).flat();
}

export function isValidAgentToolProtocol(messages: readonly AgentMessage[]): boolean {
  const pending = new Set<string>();
  for (const message of messages) {
    for (const { id } of callsOf(message)) if (id !== '') pending.add(id);
    if (message.role === 'tool' && !pending.delete(message.tool_call_id)) return false;
  }
  return pending.size === 0;
}
