/** Links and footnotes whose address or text stands elsewhere in the note: `[text][label]`, `[^1]`. Apart, they are mere signs. */
import { linesOutside, type NoteMarkup, type TextSpan } from './note-markup';

const LABEL = /\[((?:\\.|[^\\[\]]){1,999})\]/g;
const DEFINITION = /^[ \t>]*(?:(?:[*+-]|\d{1,9}[.)])[ \t]+)*(\[(?:\\.|[^\\[\]]){1,999}\]):/;

export interface FoundLabel {
  readonly key: string;
  readonly written: string;
  readonly place: number;
  readonly isDefinition: boolean;
}

export function labelsOf(text: string, { blocks }: Pick<NoteMarkup, 'blocks'>): FoundLabel[] {
  const code = blocks.filter(({ kind }) => kind === 'code');
  return linesOutside(text, code).flatMap(({ line, start }) => {
    if (!line.includes('[')) return [];
    const definition = DEFINITION.exec(line);
    const defined = definition ? definition[0].length - 1 - (definition[1]?.length ?? 0) : -1;
    return Array.from(line.matchAll(LABEL), ({ index, 0: written }) => ({
      key: labelKey(written),
      written,
      place: start + index,
      isDefinition: index === defined,
    }));
  });
}

/** The key for comparing labels. Some letters become alike only when they are made small first. */
export function labelKey(written: string): string {
  return written.replace(/\s+/g, ' ').toLowerCase().toUpperCase();
}

/** A label that is named on one side of the range's borders and defined on the other. */
export function crossingLabel(text: string, markup: NoteMarkup, { start, end }: TextSpan): string | null {
  const labels = labelsOf(text, markup);
  const isWithin = ({ place }: FoundLabel) => start <= place && place < end;
  const definedAt = new Map<string, boolean>();
  for (const label of labels) {
    // Of two definitions the first one counts.
    if (label.isDefinition && !definedAt.has(label.key)) definedAt.set(label.key, isWithin(label));
  }
  const crossing = labels.find((label) => {
    return (definedAt.get(label.key) ?? isWithin(label)) !== isWithin(label) || isCutAddress(text, label, start, end);
  });
  return crossing?.written ?? null;
}

/** Whether a border lies in the line that says where a link leads. */
function isCutAddress(text: string, { isDefinition, key, place }: FoundLabel, start: number, end: number): boolean {
  if (!isDefinition || key.startsWith('[^')) return false;
  const feed = text.indexOf('\n', place);
  const lineEnd = (feed < 0 ? text : text.slice(0, feed)).trimEnd().length;
  return (place < start && start < lineEnd) || (place < end && end < lineEnd);
}

/** A label that one of two texts defines and the other one has, too. Together, it would lead somewhere else than before. */
export function sharedLabel(first: readonly FoundLabel[], second: readonly FoundLabel[]): string | null {
  const definedIn = (labels: readonly FoundLabel[]) =>
    new Set(labels.filter(({ isDefinition }) => isDefinition).map(({ key }) => key));
  const [ofFirst, ofSecond] = [definedIn(first), definedIn(second)];
  const shared = second.find(({ key }) => ofFirst.has(key)) ?? first.find(({ key }) => ofSecond.has(key));
  return shared?.written ?? null;
}
