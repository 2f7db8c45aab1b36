/** The pictures that the model sees as they are. Reading the text in them would tell it less. */

/** By chat. */
const shown = new Map<string, ReadonlySet<string>>();

/** Notes which pictures the model sees in this turn of the chat, in place of those of the turn before. */
export function registerVisualInput(chatKey: string, attachmentIds: readonly string[]): void {
  shown.set(chatKey, new Set(attachmentIds));
}

/** Whether the model sees this picture in the chat; without a chat, in any. */
export function isImageInVisualInput(chatKey: string | undefined, id: string): boolean {
  const chats = chatKey === undefined ? [...shown.values()] : [shown.get(chatKey)];
  return chats.some((ids) => ids?.has(id));
}
