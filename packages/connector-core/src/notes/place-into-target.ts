/** Puts a part of one note into another: at its end, or in place of a passage. The rest of that note stays as it is. */
import { gapOf } from './line-breaks';
import { splitNoteHead } from './note-head';
import { isInside, markupMap, type NoteMarkup, type TextSpan } from './note-markup';
import { oldHtmlIn } from './old-html';
import {
  crossesMarkup,
  endsLine,
  faultOfCut,
  isGapAbove,
  locateQuotes,
  overlaps,
  type RangeRefusal,
  refuse,
  widenedToLines,
} from './quoted-ranges';
import { labelsOf, sharedLabel } from './reference-labels';
import { transcriptionSections } from './transcript-sections';

/**
 * The whole new text of the target, not yet stored. The caller does the writing.
 */
export interface PlacedPart {
  readonly ok: true;
  readonly content: string;
  /** What stood in its place; null at the end of the note. */
  readonly replaced: string | null;
  /**
   * Set when the note ends with the part already; the content is then the target unchanged.
   */
  readonly alreadyPresent?: true;
}

interface PlaceOptions {
  /** Appends the part once more, where the note ends with it already. */
  readonly allowDuplicate: boolean;
}

/**
 * Picks between appending and replacing by whether quotes were given, and refuses before any text
 * is built if labels clash. Whatever is built passes through unlessReadOtherwise before it goes
 * out.
 */
export function placeIntoTarget(
  target: string,
  part: string,
  targetFromText: string | undefined,
  targetToText: string | undefined,
  { allowDuplicate }: PlaceOptions,
): PlacedPart | RangeRefusal {
  // Quotes of nothing but blanks count as not given, so they lead to appending and not to a search
  // for an empty passage.
  const [opening = '', closing = ''] = [targetFromText?.trim(), targetToText?.trim()];
  const isAppended = !opening && !closing;
  // This comes before the test for shared labels: a part that was appended earlier has left its
  // labels in the target, and a repeated call would be refused for them instead of being
  // recognised.
  if (isAppended && !allowDuplicate && endsWithPart(target, part)) {
    return { ok: true, content: target, replaced: null, alreadyPresent: true };
  }
  const markup = markupMap(target);
  const label = sharedLabel(labelsOf(target, markup), labelsOf(part, markupMap(part)));
  if (label) {
    return refuse('shared_label', `Both notes have ${label}, so in one note it would lead to the wrong place.`);
  }
  if (isAppended) return unlessReadOtherwise(target, appended(target, part, markup));
  // Exactly one of the two quotes was given here, which settles neither a passage nor the end.
  if (!opening || !closing) {
    return refuse('no_selection', 'Give both targetFromText and targetToText, or neither to append.');
  }
  const quoted = locateQuotes(target, markup.tags, opening, closing);
  // A refusal has the field `ok` and a span has not, which tells them apart. The prefix says which
  // of the two notes the quotes failed in.
  if ('ok' in quoted) return { ...quoted, message: `Target note: ${quoted.message}` };
  return unlessReadOtherwise(target, replaced(target, part, markup, quoted));
}

/** A part can change how the beginning of a note is read, wherever it stands. */
function unlessReadOtherwise(target: string, placed: PlacedPart | RangeRefusal): PlacedPart | RangeRefusal {
  if (!placed.ok) return placed;
  // A dividing line ends front matter that began with one.
  if (splitNoteHead(placed.content).head.trim() !== splitNoteHead(target).head.trim()) {
    return crossesMarkup('The target note begins with a dividing line, which the part would turn into front matter.');
  }
  // A target of blanks has no reading to protect, so it may take a part of any kind. Otherwise the
  // answer of oldHtmlIn must stay the same, and going from 'none' to 'start' is refused as well as
  // the reverse.
  if (target.trim() && oldHtmlIn(placed.content) !== oldHtmlIn(target)) {
    return refuse('legacy_html', 'The target note is saved in the old HTML format. Open and edit it in the app first.');
  }
  return placed;
}

/** Whether the part is the last block of the note, or all of it. */
function endsWithPart(target: string, part: string): boolean {
  // Blanks at the end are ignored on both sides. With the part 'b', the note 'a\n\nb' matches at
  // 3, below a gap; in 'ab' the match at 1 has none, so it is just the end of a word.
  const [whole, last] = [target.trimEnd(), part.trimEnd()];
  const start = whole.length - last.length;
  return whole !== '' && whole.endsWith(last) && (start === 0 || isGapAbove(whole, start));
}

function appended(target: string, part: string, { openCode }: NoteMarkup): PlacedPart | RangeRefusal {
  if (openCode) {
    return refuse(
      'unsafe_content',
      'The target note ends inside an unclosed code block, so the part would be read as code.',
    );
  }
  // Blanks at the end of both give way to one gap in the style of the target. A blank target
  // becomes the part alone, with no empty lines above it.
  const [above, added] = [target.trimEnd(), part.trimEnd()];
  return { ok: true, content: above ? above + gapOf(target) + added : added, replaced: null };
}

/**
 * Finds parts of a single line that are blocks nonetheless. '- milk' and '# Plan' match, while
 * '-5' and '#plan' don't, because a blank must follow the mark.
 */
const BLOCK_START =
  /^\s*(?:<(?:section|div|p|h[1-6]|ul|ol|li|blockquote|pre|table|figure|hr|details)[\s/>]|#{1,6}\s|>|(?:[*+-]|\d{1,9}[.)])\s)/i;

const PIECE_OF_LINK = 'There the part would be read as a piece of a link. Replace the whole link, or other words.';

function replaced(target: string, part: string, markup: NoteMarkup, quoted: TextSpan): PlacedPart | RangeRefusal {
  // Tested on the passage as quoted, before it is widened to lines, and for any overlap, not only
  // for a passage that lies wholly inside.
  if (transcriptionSections(target, markup.tags).some((section) => overlaps(section, quoted))) {
    return refuse(
      'target_inside_transcription',
      'The passage to replace touches a transcription in the target note. Quote text outside it.',
    );
  }
  // A block needs lines of its own, so its range grows to whole lines where widenedToLines allows
  // it. Words within a line replace just the words quoted.
  const isBlock = part.includes('\n') || BLOCK_START.test(part);
  const range = isBlock ? widenedToLines(target, markup, quoted) : quoted;
  const fault = faultOfCut(target, markup, range);
  if (fault) return { ...fault, message: fault.message.replace('The quotes', 'The target quotes') };
  const [before, after] = [target.slice(0, range.start), target.slice(range.end)];
  const replacedText = target.slice(range.start, range.end);
  if (!isBlock) {
    const content = before + part + after;
    // Links are looked for in the finished text, since words from both notes may form one
    // together. Both edges of the part are tested: where it begins and where the old text goes on.
    const { links } = markupMap(content);
    const joinsLink = isInside(links, before.length) || isInside(links, before.length + part.length);
    return joinsLink ? crossesMarkup(PIECE_OF_LINK) : { ok: true, content, replaced: replacedText };
  }
  // Widening may still leave other words on the first or last line. A block put there would run
  // into them, so it is refused.
  if (!/(?:^|\n)$/.test(before) || !endsLine(target, range.end)) {
    return refuse(
      'target_partial_lines',
      'The part is a block, so quote the passage to replace from the start of its first line to the end of its last line.',
    );
  }
  // Half of a gap is one line break in the style of the target: '\r\n\r\n' gives '\r\n'.
  const lineBreak = gapOf(target).slice(0, gapOf(target).length / 2);
  // The text above ends with a line break already, so one more makes the blank line that parts two
  // blocks. Below, '\nnext' becomes '\n\nnext', while '\n\nnext' stays. At the very start or end
  // of the note nothing is added.
  const above = before && !isGapAbove(target, range.start) ? before + lineBreak : before;
  const below = after && !/^\r?\n[ \t]*(?:\r?\n|$)/.test(after) ? lineBreak + after : after;
  return { ok: true, content: above + part + below, replaced: replacedText };
}
