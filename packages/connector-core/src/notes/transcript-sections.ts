/** Transcripts as they stand in a note's text: sections with the turns of their speakers. */
import { attributeOf } from '@quenvarlis/api-client';
import { decodeAttributeEntities, escapeBlockAttribute } from './attribute-text';
import { markupMap, type MarkupTag, type TextSpan } from './note-markup';

export interface TranscriptionSectionSpan extends TextSpan {
  /** Its start tag. */
  readonly open: string;
  readonly bodyStart: number;
  /** Where the end tag begins. */
  readonly bodyEnd: number;
  readonly turns: readonly TurnSpan[];
}

export interface TurnSpan extends TextSpan {
  /** From the beginning of the recording; NaN where the turn doesn't say. */
  readonly startSecond: number;
}

export function transcriptionSections(text: string, tags = markupMap(text).tags): TranscriptionSectionSpan[] {
  const endTags = endTagsOf(tags);
  const isKind = (tag: MarkupTag, kind: string) =>
    attributeOf(text.slice(tag.start, tag.end), 'data-quenvarlis-block')?.toLowerCase() === kind;
  const sections: TranscriptionSectionSpan[] = [];
  for (let at = 0; at < tags.length; at += 1) {
    const tag = tags[at];
    const last = endTags.get(at) ?? -1;
    const endTag = tags[last];
    if (tag?.name !== 'section' || !endTag || !isKind(tag, 'transcription')) continue;
    const turns: TurnSpan[] = [];
    for (let inner = at + 1; inner < last; inner += 1) {
      const turn = tags[inner];
      const turnEnd = endTags.get(inner) ?? Infinity;
      if (turn?.name !== 'div' || turnEnd > last || !isKind(turn, 'turn')) continue;
      const written = attributeOf(text.slice(turn.start, turn.end), 'data-start')?.trim();
      const end = tags[turnEnd]?.end ?? turn.end;
      turns.push({ start: turn.start, end, startSecond: written ? Number(written) : Number.NaN });
      inner = turnEnd;
    }
    const open = text.slice(tag.start, tag.end);
    sections.push({ start: tag.start, end: endTag.end, open, bodyStart: tag.end, bodyEnd: endTag.start, turns });
    at = last;
  }
  return sections;
}

/** The end tags of sections and divisions by their start tags, as places in the list. */
function endTagsOf(tags: readonly MarkupTag[]): ReadonlyMap<number, number> {
  const endTags = new Map<number, number>();
  const open = new Map<string, number[]>([
    ['section', []],
    ['div', []],
  ]);
  for (const [at, { name, closing }] of tags.entries()) {
    const starts = open.get(name);
    const start = closing ? starts?.pop() : undefined;
    if (start !== undefined) endTags.set(start, at);
    else if (!closing) starts?.push(at);
  }
  return endTags;
}

/**
 * The start tag for a section that holds another text than before. The baseline is what later edits are measured against; a new
 * section gets its id when somebody opens the note.
 */
export function sectionStartTag(open: string, body: string, isNew: boolean): string {
  const tag = isNew ? open.replace(/(?<!\s)\s+data-block-id=(?:"[^"]*"|'[^']*')/i, '') : open;
  return tag.replace(/(\sdata-baseline=)(?:"[^"]*"|'[^']*')/i, (_written, name: string) => {
    return `${name}"${escapeBlockAttribute(plainText(body))}"`;
  });
}

function plainText(body: string): string {
  const words = body.replace(/<[^<>"']*(?:(?:"[^"]*"|'[^']*')[^<>"']*)*>/g, ' ');
  return decodeAttributeEntities(words).replace(/\s+/g, ' ').trim();
}
