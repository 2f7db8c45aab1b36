/** Lets all windows of this browser know which replies still come in. A window that ends, however it does, holds none any more. */
import { holdLock } from '@/foundation/storage/held-lock';

/** Pages that weren't loaded over a secure connection have none. */
const locks = () => navigator.locks as LockManager | undefined;

/** `id` is that of the reply, its request or its chat. Gives the function that ends it. */
export function holdReplyLock(id: string): () => void {
  return holdLock(nameOf(id), { mode: 'shared' });
}

export async function isReplyLocked(id: string): Promise<boolean> {
  return (await locks()?.query())?.held?.some(({ name }) => name === nameOf(id)) ?? false;
}

/** Resolves once no window holds it. */
export async function replyUnlocked(id: string): Promise<void> {
  await locks()?.request(nameOf(id), () => undefined);
}

const nameOf = (id: string) => `quenvarlis-chat-reply:${id}`;
