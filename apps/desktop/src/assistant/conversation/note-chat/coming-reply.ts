/** A reply while it comes in, wherever its conversation is kept. */
import { type AssistantMessage, createAssistantMessage } from './assistant-state';

export interface ComingReply {
  readonly messageId: string;
  /** Everything that has come so far. */
  tell(text: string): void;
  /** Once. Without a text the reply stays as far as it has come, and one that never had any leaves nothing. */
  end(ending: ReplyEnding): void;
}

type ReplyEnding = Partial<
  Pick<AssistantMessage, 'text' | 'provider' | 'model' | 'files' | 'turn' | 'incomplete' | 'failure'>
>;

/** The message that it becomes; nothing for a reply without a text. */
export function endedReply(
  id: string,
  speaker: string,
  { text = '', provider = 'internal', incomplete, ...fields }: ReplyEnding,
): AssistantMessage | undefined {
  if (text.trim() === '') return undefined;
  const reason = incomplete?.reason;
  const message = createAssistantMessage({ role: 'assistant', speaker, provider, text, incomplete: reason, ...fields });
  return { ...message, id };
}
