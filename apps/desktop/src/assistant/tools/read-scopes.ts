/** The chats in which the assistant has read files of this computer. They stay in this list for good. */
import { textsOf, trimmedText } from '@/domain/unknown-value';
import { accountRecord } from '@/foundation/account/account-record';
import { chatKeyNow } from '../attachments/chat-keys';

/** The latest last. */
const readScopes = accountRecord<readonly string[]>({ key: 'quenvarlis.assistantLocalFilesRead', read: textsOf });

const SCOPES_KEPT = 500;
/** Files were read outside any chat: from then on every chat may hold them. */
const EVERYWHERE = '*';

export const scopeOf = (scope: string | undefined) => chatKeyNow(trimmedText(scope)) || EVERYWHERE;

export function rememberLocalFilesRead(scope: string | undefined): void {
  const read = scopeOf(scope);
  readScopes.set([...readScopes.get().filter((each) => each !== read), read].slice(-SCOPES_KEPT));
}

/** Takes over the new keys of chats. */
export function moveReadScopes(): void {
  const read = readScopes.get();
  const moved = [...new Set(read.map(chatKeyNow))];
  if (moved.some((scope) => !read.includes(scope))) readScopes.set(moved);
}

export function hasReadLocalFiles(scope: string | undefined): boolean {
  const read = readScopes.get();
  const asked = scopeOf(scope);
  return read.includes(asked) || read.includes(EVERYWHERE) || (asked === EVERYWHERE && read.length > 0);
}
