import type { AgentMessage } from './agent-types';

/** The text of a message, without its pictures. */
export function messageText({ content }: Pick<AgentMessage, 'content'>): string {
  if (typeof content === 'string') return content;
  return content.flatMap((part) => (part.type === 'text' ? [part.text] : [])).join('\n\n');
}
