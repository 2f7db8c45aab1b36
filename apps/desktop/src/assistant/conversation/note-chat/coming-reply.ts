/** A reply while it comes in, wherever its conversation is kept. */
import type { TurnRecord } from '../turn-record/turn-record';
import { ASSISTANT_FAILURE_NOTICE_PROVIDER, type AssistantMessage, createAssistantMessage } from './assistant-state';

export interface ComingReply {
  readonly messageId: string;
  /** Everything that has come so far, and what the turn has done for it. */
  tell(text: string, turn?: TurnRecord): void;
  /** Lets the other devices know of it as far as it has come. What comes later takes the place of that. */
  share(): void;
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

/** The notice in place of a reply that never came. What the turn did stays with it. */
export function failureNotice(message: string, { actions }: Pick<TurnRecord, 'actions'>) {
  const writesVerified = actions.filter(({ receipt }) => receipt?.verified).length;
  const writesPending = actions.filter(({ phase }) => phase === 'awaiting').length;
  const failure = { detail: message, notice: true, writesVerified, writesPending };
  return { text: message, provider: ASSISTANT_FAILURE_NOTICE_PROVIDER, failure };
}
