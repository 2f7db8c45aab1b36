/** Says above a note that can only be read why that is. */
import { translateNow } from '@/foundation/i18n/translate';
import { keepTexts } from '../document/control-texts';
import type { LockReason } from '../document/note-head';

const CLASS = 'qv-lock-notice';

export function showLockNotice(root: HTMLElement, reason: LockReason | null): void {
  root.querySelector(`:scope > .${CLASS}`)?.remove();
  if (!reason) return;
  const notice = document.createElement('p');
  notice.className = CLASS;
  notice.role = 'status';
  keepTexts(notice, () => (notice.textContent = translateNow(`editor.locked.${reason}`)));
  root.prepend(notice);
}
