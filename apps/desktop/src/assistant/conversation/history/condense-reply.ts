/** Earlier messages as a model reads them once there is no room for all of them: what a person said whole, and of replies the core. */

/** What the texts below need of a message. */
export interface SaidMessage {
  readonly role: string;
  readonly speaker: string;
  readonly text: string;
  readonly model?: string;
  readonly visible?: boolean;
}

export function speakerLabel({ speaker, role, model }: SaidMessage): string {
  return (speaker || role) + (model ? ` (${model})` : '');
}

/** The messages for the model, one line each, without those that are hidden from the person. */
export function historyTranscript(messages: readonly SaidMessage[]): string {
  const lines = messages.map((message) => {
    const text = message.role === 'user' ? message.text.trim() : condenseReply(message.text);
    return text === '' || message.visible === false ? '' : `${speakerLabel(message)}: ${text}`;
  });
  return lines
    .filter((line) => line !== '')
    .join('\n')
    .trim();
}

/** Sentences that bind what comes later, in the languages that people use here. */
const BINDING =
  /conserva|no (?:cambies|modifiques|borres)|autorizo|hazlo|full access|fecha|nombres? propios?|siempre que|(?:nunca|must|do not|keep|preserve) /i;

/** The sentences that bind, and the last two, which say what came of it. */
export function condenseReply(text: string): string {
  const sentences = text
    .replace(/\s+/g, ' ')
    .trim()
    .split(/(?<=[.!?…])\s/);
  const kept = new Set([...sentences.filter((sentence) => BINDING.test(sentence)), ...sentences.slice(-2)]);
  return [...kept].join(' ');
}
