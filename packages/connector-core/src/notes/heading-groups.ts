/**
 * Makes a section of a note fold as one block: the headings inside it go below its title. Only the signs of headings change, and
 * the wrapper in which a folded heading is saved.
 */
import { foldWrapperAbove, type HeadingLine, headingTextKey, noteHeadings } from './note-headings';
import { oldHtmlIn } from './old-html';

/** What models are told about folds. */
export const HEADING_FOLD_RULE = [
  'HEADINGS AND FOLDS IN QUENVARLIS: every heading can be folded with its chevron. A fold hides the blocks below the heading up to the next heading of the same or a higher level (# is the highest).',
  'A folded heading is saved wrapped in <div data-qv-collapsed="true" data-qv-fold="N">…</div>, where N counts the hidden blocks. That wrapper is the saved fold state of the app, not content: never search the note, other notes or the workspace for it, never copy it by hand, and leave it in place.',
  'To make a section fold as one block under its title, every heading inside it must sit at least one level below that title. When the person wants a section to look like the earlier ones, copy the heading levels the earlier sections use.',
  "How Quenvarlis works is never in the person's notes. If something about the app is not explained here, read Quenvarlis's manual with the action app_guide.read instead of searching for it.",
].join(' ');

/**
 * The title is found by heading, by at, or by both, in which case at picks among equal texts.
 */
export interface GroupRequest {
  /** The text of the title. */
  readonly heading?: string | undefined;
  /** Its place, where the text isn't enough. */
  readonly at?: number | undefined;
  /** The text of the first heading behind the section. */
  readonly until?: string | undefined;
  /**
   * New level of the title, kept between 1 and 5. Anything that is not an integer leaves the
   * title's level as it is.
   */
  readonly level?: number | undefined;
  /** Leaves the title folded. */
  readonly collapse?: boolean | undefined;
}

/**
 * Returned, not thrown, so that the caller can choose again from the candidates.
 */
export interface GroupRefusal {
  readonly ok: false;
  readonly code: string;
  readonly error: string;
  /** Headings that may be meant, as they can be passed back. */
  readonly candidates?: readonly string[];
}

export interface GroupedText {
  readonly ok: true;
  readonly text: string;
  readonly title: string;
  readonly level: number;
  /** How many headings inside the section changed. */
  readonly moved: number;
  /** The texts of the first and the last of them. */
  readonly span: readonly string[];
  /**
   * False unless folding was asked for in this call and was possible, even where the title had
   * been folded before.
   */
  readonly collapsed: boolean;
  readonly note?: string;
}

/**
 * Finds the title and the end of the section, works out one shift for all headings inside, and
 * gathers the changed lines in a map. The text is put together once at the end, so line numbers
 * from noteHeadings stay valid throughout.
 */
export function groupUnderHeading(text: string, request: GroupRequest): GroupedText | GroupRefusal {
  const headings = noteHeadings(text);
  const lines = text.split('\n');
  const title = findTitle(headings, request);
  if (typeof title !== 'number') return title;
  const end = findEnd(headings, lines, title, request.until);
  if (typeof end !== 'number') return end;

  const { level: asked, collapse = false } = request;
  const own = headings[title];
  if (!own) throw new Error('The title is one of the headings.');
  // 5 is the limit because headings inside must sit at least one level lower, and 6 is the last
  // there is.
  const level = Number.isInteger(asked) ? Math.min(5, Math.max(1, Number(asked))) : own.level;
  const inner = headings.slice(title + 1, end);
  // The start value 7 lies below every real level, so a section without headings inside gets no
  // shift.
  const highest = inner.reduce((least, heading) => Math.min(least, heading.level), 7);
  // The highest heading inside lands just below the title and the others keep their distance. With
  // a title at 2 and headings at 2 and 3, the shift is 1 and they become 3 and 4.
  const shift = highest <= level ? level + 1 - highest : 0;
  // Levels stop at 6, so deep headings may end up side by side. One that is at 6 already isn't
  // counted as moved.
  const moved = inner.filter((heading) => Math.min(6, heading.level + shift) !== heading.level);

  // Maps a line's index to the lines that replace it; an empty list removes the line.
  const changed = new Map<number, readonly string[]>();
  for (const heading of moved) setLevel(changed, lines, heading, Math.min(6, heading.level + shift));
  if (own.level !== level) setLevel(changed, lines, own, level);

  const wrapper = foldWrapperAbove(lines, own.line);
  if (wrapper >= 0 && changed.size > 0) {
    // The saved number counts hidden blocks for the old levels and may no longer fit, so it is
    // dropped while the folded state stays.
    changed.set(wrapper, [(lines[wrapper] ?? '').replace(/\s+data-qv-fold=(?:"[^"]*"|'[^']*')/i, '')]);
  }
  // A fold reaches to the next heading of the same or a higher level. If the one behind the
  // section is lower than the title, folding would hide it as well. At the end of the note the 0
  // makes this false.
  const isOpenEnded = (headings[end]?.level ?? 0) > level;
  const collapsed = collapse && !isOpenEnded;
  // Has to come after the levels are set, because wrapTitle picks up the rewritten title from the
  // map. A title that has its wrapper already isn't wrapped again.
  if (collapsed && wrapper < 0) wrapTitle(changed, lines, own);

  const grouped = changed.size === 0 ? text : lines.flatMap((line, index) => changed.get(index) ?? [line]).join('\n');
  if (oldHtmlIn(grouped) !== oldHtmlIn(text)) {
    return refuse('legacy_html', 'This note begins in the old HTML format. Open and edit it in the app first.');
  }
  const texts = moved.map((heading) => heading.text);
  return {
    ok: true,
    text: grouped,
    title: own.text,
    level,
    moved: moved.length,
    span: texts.length > 2 ? [...texts.slice(0, 1), ...texts.slice(-1)] : texts,
    collapsed,
    ...(collapse && isOpenEnded && { note: LEFT_OPEN }),
  };
}

const LEFT_OPEN =
  'The heading after the section sits below the title level, so a fold would hide it too. The title was left open.';

const refuse = (code: string, error: string, candidates?: readonly HeadingLine[]): GroupRefusal => ({
  ok: false,
  code,
  error,
  ...(candidates && { candidates: candidates.map(headingCandidate) }),
});

/**
 * The number after @ is the heading's character offset, the value that at expects.
 */
function headingCandidate({ start, level, text }: HeadingLine): string {
  return `@${start} ${'#'.repeat(level)} ${text}`;
}

/**
 * Up to three headings before the index, the one at it and two behind it.
 */
const around = (headings: readonly HeadingLine[], index: number) => headings.slice(Math.max(0, index - 3), index + 3);

function findTitle(headings: readonly HeadingLine[], { heading, at }: GroupRequest): number | GroupRefusal {
  // NaN and infinite offsets count as not given.
  const place = Number.isFinite(at) ? at : undefined;
  if (heading?.trim()) {
    const key = headingTextKey(heading);
    const matches = headings.filter(({ text }) => headingTextKey(text) === key);
    if (matches.length > 1 && place === undefined) {
      const error = 'That heading text appears more than once. Pass at with its character offset.';
      return refuse('heading_ambiguous', error, matches);
    }
    // Without a place every distance is 0. That is reached with one match at most, as several were
    // refused above.
    const distance = ({ start }: HeadingLine) => Math.abs(start - (place ?? start));
    const [nearest] = matches.toSorted((a, b) => distance(a) - distance(b));
    if (nearest) return headings.indexOf(nearest);
    const error = 'No heading matches. Search the note to find its text or offset.';
    // Capped at 40, so that a long note doesn't flood the answer.
    return refuse('heading_not_found', error, headings.slice(0, 40));
  }
  if (place === undefined) return refuse('heading_required', 'Pass heading (its text) or at (its character offset).');
  return findTitleAt(headings, place);
}

function findTitleAt(headings: readonly HeadingLine[], at: number): number | GroupRefusal {
  // Finds the first heading behind the offset; the one before it is the last that starts at or
  // before it. When none is behind, that is the last heading of the note.
  const next = headings.findIndex(({ start }) => start > at);
  const index = (next < 0 ? headings.length : next) - 1;
  const heading = headings[index];
  // Any offset within the heading's own line is accepted, not just its start. One in the text
  // below belongs to no title.
  if (heading && at <= heading.lineEnd) return index;
  const error =
    'No heading starts at that offset. Offsets move after an edit: pass heading with the title text, or search the note again.';
  return refuse('at_not_on_heading', error, around(headings, index + 1));
}

/** The first heading behind the section; behind the last one when the section runs to the end of the note. */
function findEnd(
  headings: readonly HeadingLine[],
  lines: readonly string[],
  title: number,
  until: string | undefined,
): number | GroupRefusal {
  const level = headings[title]?.level ?? 1;
  const isAfter = (index: number) => index > title;
  if (until?.trim()) {
    const key = headingTextKey(until);
    const end = headings.findIndex(({ text }, index) => isAfter(index) && headingTextKey(text) === key);
    return end >= 0 ? end : refuse('until_not_found', 'No heading after the title matches until.');
  }
  // Without until, the section takes in all headings up to the end of the note, including those on
  // the title's level. A folded one of the same or a higher level suggests a section of its own,
  // so the caller has to name the end.
  const folded = headings.findIndex(
    (heading, index) => isAfter(index) && heading.level <= level && foldWrapperAbove(lines, heading.line) >= 0,
  );
  const swallowed = headings[folded];
  if (!swallowed) return headings.length;
  const error = `The section would swallow the folded heading "${swallowed.text}". Pass until with the first heading after the section.`;
  return refuse('until_required', error, around(headings, folded));
}

type ChangedLines = Map<number, readonly string[]>;

/** An underlined heading has no sign for a lower level, so it is written with number signs. */
function setLevel(changed: ChangedLines, lines: readonly string[], heading: HeadingLine, level: number): void {
  const { line, lastLine, text } = heading;
  const signs = '#'.repeat(level);
  const written = lines[line] ?? '';
  // A heading with number signs is on one line, so just its first run of signs is exchanged and
  // everything else on the line stays.
  if (line === lastLine) {
    changed.set(line, [written.replace(/#+/, signs)]);
    return;
  }
  // A number sign at the end of the text would be read as the closing mark of the heading and
  // vanish, so it is escaped. The carriage return is kept for notes with such line ends.
  changed.set(line, [`${signs} ${text.replace(/#$/, '\\#')}${written.endsWith('\r') ? '\r' : ''}`]);
  // The other lines, with the underline among them, are now part of the first and are removed.
  for (let next = line + 1; next <= lastLine; next += 1) changed.set(next, []);
}

/** Writes a heading as the editor saves a folded one. */
function wrapTitle(changed: ChangedLines, lines: readonly string[], { line, lastLine }: HeadingLine): void {
  const end = (lines[line] ?? '').endsWith('\r') ? '\r' : '';
  // Takes each line as already changed, or as it stands in the note. An underlined title whose
  // level stays the same keeps both of its lines.
  const title = Array.from({ length: lastLine - line + 1 }, (_, index) => line + index).flatMap(
    (index) => changed.get(index) ?? [lines[index] ?? ''],
  );
  const isText = (index: number) => (lines[index] ?? '').trim() !== '';
  // Inside the wrapper the title has a blank line on both sides, without which Markdown would read
  // it as raw HTML. Outside, one is added only where text touches the wrapper, so gaps don't grow.
  changed.set(line, [
    ...(isText(line - 1) ? [end] : []),
    `<div data-qv-collapsed="true">${end}`,
    end,
    ...title.map((one) => (end && !one.endsWith(end) ? one + end : one)),
    end,
    `</div>${lastLine + 1 < lines.length ? end : ''}`,
    ...(isText(lastLine + 1) ? [end] : []),
  ]);
  // The whole title now sits in the entry of its first line; without this, its underline would be
  // written a second time.
  for (let next = line + 1; next <= lastLine; next += 1) changed.set(next, []);
}
