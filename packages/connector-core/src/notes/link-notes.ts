/** Adds links to other notes to a note's text, under its heading for links or at its end. What is linked already stays as it is. */
import { noteWikiLinkTargets } from '@quenvarlis/api-client';
import { gapOf, withoutLineBreaksAtEnd } from './line-breaks';
import { foldWrapperAbove, type HeadingLine, noteHeadings } from './note-headings';
import { entityWikiTarget, entityWikiToken, parseEntityWikiTarget } from './note-links';
import { markupMap } from './note-markup';
import { oldHtmlIn } from './old-html';

export interface LinkedNote {
  readonly id: string;
  readonly title: string;
}

export interface LinkedText {
  readonly ok: true;
  readonly text: string;
  readonly added: readonly LinkedNote[];
  readonly already: readonly LinkedNote[];
  /** The heading under which the links went; null for the end of the note. */
  readonly underHeading: string | null;
}

export interface LinkRefusal {
  readonly ok: false;
  readonly code: string;
  readonly error: string;
}

/**
 * Refusals come first, then the wanted notes are split into new and already linked, and only then
 * is a place looked for. With nothing new, the text comes back unchanged, line breaks included.
 */
export function addNoteLinks(text: string, wanted: readonly LinkedNote[]): LinkedText | LinkRefusal {
  if (oldHtmlIn(text) === 'all') {
    const error = 'This note is saved in the old HTML format. Open it in the app and add the link with [[.';
    return { ok: false, code: 'legacy_html', error };
  }
  const markup = markupMap(text);
  if (markup.openCode) {
    const error = 'The note ends inside an unclosed code block, so a link added at the end would be read as code.';
    return { ok: false, code: 'unsafe_content', error };
  }
  // Read from the text with its code blanked, so a link that is only shown as code doesn't count
  // as one.
  const targets = noteWikiLinkTargets(markup.withoutCode);
  // Keyed by id, so a note wanted twice is written once; the map also keeps the order in which
  // notes were asked for.
  const added = new Map<string, LinkedNote>();
  const already: LinkedNote[] = [];
  for (const note of wanted) {
    // A title with signs of HTML hides its link from the list of targets.
    const token = `[[${entityWikiTarget({ entityType: 'note', entityId: note.id })}`;
    // The bar closes the id: without it, a link to note 10 would pass for one to note 1.
    const isThere = isLinkedTo(targets, note) || markup.withoutCode.includes(`${token}|`);
    if (isThere || added.has(note.id)) already.push(note);
    else added.set(note.id, note);
  }
  if (added.size === 0) return { ok: true, text, added: [], already, underHeading: null };

  const headings = noteHeadings(text, markup);
  const section = headings.find((heading) => LINKS_HEADING.test(plainHeading(heading)));
  const place = section ? endOfSection(text, headings, section) : text.length;
  const gap = gapOf(text);
  // Line breaks before the place are dropped because the join puts exactly one gap there: "a\n"
  // becomes "a", then the gap, then the link. If nothing is left, no gap is written at the start.
  const before = withoutLineBreaksAtEnd(text.slice(0, place));
  // Blanks and line breaks in a title shrink to one blank, as a link has to stay within its line.
  const tokens = Array.from(added.values(), ({ id, title }) =>
    entityWikiToken({ entityType: 'note', entityId: id }, title.replace(/\s+/g, ' ')),
  );
  const rest = text.slice(place);
  return {
    ok: true,
    text:
      [...(before ? [before] : []), ...tokens, ...(rest ? [rest] : [])].join(gap) +
      (rest ? '' : gap.slice(gap.length / 2)),
    added: [...added.values()],
    already,
    underHeading: section ? plainHeading(section) : null,
  };
}

const LINKS_HEADING = /^(?:v[íi]nculos|enlaces|links)$/i;

const plainHeading = ({ text }: HeadingLine) => text.replace(/[*_`]/g, '').trim();

/** Before the next heading that isn't below this one, and before the wrapper in which that one is folded. */
function endOfSection(text: string, headings: readonly HeadingLine[], section: HeadingLine): number {
  // Deeper headings belong to the section, so links go below them too; only one of the same or a
  // higher level ends it.
  const next = headings.find(({ start, level }) => start > section.start && level <= section.level);
  if (!next) return text.length;
  // The text before the heading ends with a line feed, so the last part is empty and its index is
  // the heading's own line number.
  const above = text.slice(0, next.start).split('\n');
  const wrapper = foldWrapperAbove(above, above.length - 1);
  if (wrapper < 0) return next.start;
  // Goes back by each line from the wrapper on, plus its line feed. With "# Links", an empty line,
  // the wrapper of 30 signs and another empty line, the heading starts at 41, and 41 - 31 - 1
  // gives 9, where the wrapper begins.
  return next.start - above.slice(wrapper, -1).reduce((length, line) => length + line.length + 1, 0);
}

export function isLinkedTo(targets: readonly string[], { id, title }: LinkedNote): boolean {
  const key = noteTitleKey(title);
  return targets.some((target) => {
    const entity = parseEntityWikiTarget(target);
    // A target with an id is judged by the id alone, even if the titles agree. An empty title
    // matches nothing.
    return entity ? entity.entityType === 'note' && entity.entityId === id : key !== '' && noteTitleKey(target) === key;
  });
}

export function noteTitleKey(title: string): string {
  // NFC makes an accented letter equal whether it is saved as one sign or as a letter with a
  // combining accent.
  return title.normalize('NFC').trim().toLowerCase();
}
