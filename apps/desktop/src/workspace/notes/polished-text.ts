/** Looks at what an editorial pass gave back before it takes the place of a note's text: headings may come, but nothing may go. */
import { wholeCharacters } from '@/domain/whole-characters';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { lostText } from '@/text/note-text/lost-text';
import { translateNow } from '@/workspace/translate';

const LONGEST_QUOTE = 80;

/** Whether the new text says all that the old one did. Where it doesn't, the person is told what would be gone. */
export function isPolishedTextWhole(text: string, polished: string): boolean {
  const lost = lostText(text, polished)?.replace(/\s+/g, ' ');
  if (lost === undefined) return true;
  const passage = lost.length > LONGEST_QUOTE ? `${wholeCharacters(lost.slice(0, LONGEST_QUOTE)).trimEnd()}…` : lost;
  const message = translateNow('notes.polishedTextLacks', { passage });
  useNotificationsStore.getState().push({ message, context: 'notes.editorialPass' }, 'warning');
  return false;
}
