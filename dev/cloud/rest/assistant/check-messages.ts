/** What real services refuse: calls and results that don't belong together. */
import type { SentMessage } from './conversation';

/** Undefined where the messages are right. */
export function faultInMessages(messages: readonly SentMessage[]): string | undefined {
  // Ids stay in here for the whole conversation, while the set below holds just the calls that
  // still wait for a result.
  const used = new Set<string>();
  const open = new Set<string>();
  for (const [index, { role, calls, callId }] of messages.entries()) {
    const at = `messages[${index}]`;
    if (role === 'tool') {
      // Deleting fails for an unknown id and for one that was already answered, so a second result
      // for the same call is refused too. Results may come in any order.
      if (!open.delete(callId)) return `${at}: there is no call "${callId}" right before this result`;
      continue;
    }
    // Any other role ends the run of results, so nothing may be open by then.
    if (open.size > 0) return `${at}: the calls ${[...open].join(', ')} have no result right behind them`;
    for (const { id } of calls) {
      if (id === '' || used.has(id)) return `${at}: the id "${id}" of a call is empty or was used before`;
      used.add(id);
      open.add(id);
    }
  }
  return open.size > 0 ? `The calls ${[...open].join(', ')} have no result` : undefined;
}
