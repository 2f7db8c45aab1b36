/**
 * Takes a part out of a note's text, letter by letter. Who asks only names it: between two quotes, or between two times of a
 * transcript. What can't be taken without changing the rest, or itself, is refused.
 */
import { splitNoteHead, withoutFenceAtStart } from './note-head';
import { markupMap, type TextSpan } from './note-markup';
import { oldHtmlIn } from './old-html';
import {
  crossesMarkup,
  faultOfCut,
  FRONT_MATTER,
  GOES_ON,
  indentOf,
  isGapAbove,
  lineBelow,
  locateQuotes,
  overlaps,
  type RangeRefusal,
  refuse,
  widenedToLines,
} from './quoted-ranges';
import { sectionStartTag, transcriptionSections, type TranscriptionSectionSpan } from './transcript-sections';

/**
 * Either two quotes or at least one time. When both quotes are given, the times aren't looked at.
 */
export interface RangeRequest {
  readonly from?: string | undefined;
  readonly to?: string | undefined;
  readonly fromText?: string | undefined;
  readonly toText?: string | undefined;
}

/**
 * For turns, extracted is a new transcription section around them, while pieces holds each turn as
 * it stood in the note. For a quoted passage outside a transcript both are the same text.
 */
export interface ExtractedRange {
  readonly ok: true;
  readonly extracted: string;
  readonly remaining: string;
  /** What was taken, as it stood. */
  readonly pieces: readonly string[];
}

/**
 * Quotes that are blank after trimming count as not given. A single quote is refused even when
 * times are there, so that a half-filled request doesn't take something else.
 */
export function extractRange(text: string, request: RangeRequest): ExtractedRange | RangeRefusal {
  const [opening = '', closing = ''] = [request.fromText?.trim(), request.toText?.trim()];
  if (opening && closing) return unlessRestReadOtherwise(text, extractQuoted(text, opening, closing));
  if (opening || closing) return refuse('no_selection', 'Give both fromText and toText.');
  const [from, to] = [parseTurnTime(request.from), parseTurnTime(request.to)];
  if (Number.isNaN(from) || Number.isNaN(to)) {
    return refuse('bad_time', 'Times must look like 1:55:20, 12:05 or a number of seconds.');
  }
  if (from === null && to === null) {
    return refuse('no_selection', 'Give from and/or to times, or fromText and toText.');
  }
  // A missing time leaves that side open: without from everything up to the end is taken, and
  // without to everything after the start.
  return unlessRestReadOtherwise(text, extractTurns(text, from ?? -Infinity, to ?? Infinity));
}

/** Refuses a range without which the rest of the note would be read otherwise. */
function unlessRestReadOtherwise(text: string, range: ExtractedRange | RangeRefusal): ExtractedRange | RangeRefusal {
  if (!range.ok) return range;
  // Cutting the first paragraph can bring a dividing line to the top, where it would be read as
  // front matter. The head has to come out the same before and after.
  if (splitNoteHead(range.remaining).head !== splitNoteHead(text).head) return crossesMarkup(FRONT_MATTER);
  if (oldHtmlIn(range.remaining) === oldHtmlIn(text)) return range;
  return refuse(
    'legacy_html',
    'Without that passage the HTML at the start of the note would be read otherwise. Open and edit the note in the app first.',
  );
}

/** A time in seconds; null for an empty value, and NaN for one that is no time. */
export function parseTurnTime(value: unknown): number | null {
  // A value that is neither string nor number counts as empty and gives null, not NaN.
  const written = typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';
  const time = written.replace(/^\((.*)\)$/s, '$1').trim();
  if (!time) return null;
  if (/^\d+(?:\.\d+)?$/.test(time)) return Number(time);
  if (!/^\d+(?::\d+){1,2}$/.test(time)) return Number.NaN;
  // Each group multiplies what came before by 60: 1:02:03 goes 1, 62, 3723. Groups aren't limited
  // to 59, so 1:90 is 150 seconds.
  return time.split(':').reduce((seconds, group) => seconds * 60 + Number(group), 0);
}

// Turns of a transcript

function extractTurns(text: string, from: number, to: number): ExtractedRange | RangeRefusal {
  // Goes through the sections in order and collects three things: new sections for the copy, the
  // bare turns, and the text that stays. A range that spans several transcriptions therefore gives
  // one extracted section for each of them.
  const extracted: string[] = [];
  const pieces: string[] = [];
  const rest: string[] = [];
  let end = 0;
  for (const section of transcriptionSections(text)) {
    const taken = turnsBetween(section, from, to);
    if (taken.length === 0) continue;
    const turns = taken.map((turn) => text.slice(turn.start, turn.end));
    pieces.push(...turns);
    extracted.push(sectionWith(section.open, turns.join('\n\n'), true));
    rest.push(text.slice(end, section.start));
    const kept = withoutRanges(text, section, taken);
    // With the whole section gone, a line indented by four or more could become part of a list
    // item or paragraph above it, so the cut is refused.
    if (!kept && indentOf(lineBelow(text, section.end).line) >= 4) return crossesMarkup(GOES_ON);
    if (kept) rest.push(kept);
    // Marks how far the note has been dealt with. A section that vanished takes the gap below it
    // along, otherwise two gaps would meet.
    end = kept ? section.end : endOfGap(text, section.end);
  }
  if (pieces.length === 0) return refuse('nothing_selected', 'No speaker turn starts inside that time range.');
  return { ok: true, extracted: extracted.join('\n\n'), remaining: rest.join('') + text.slice(end), pieces };
}

/** Those that begin between the two times, and the one that somebody is speaking at the first. */
function turnsBetween({ turns }: TranscriptionSectionSpan, from: number, to: number) {
  // Turns without a readable time are left out before the neighbours are compared, so they are
  // never taken and don't hide the next start.
  const timed = turns.filter(({ startSecond }) => Number.isFinite(startSecond));
  return timed.filter(({ startSecond }, index) => {
    // With from at 725, a turn at 700 counts if the next starts at 730, but not if it starts at
    // 725. The last timed turn has no next and must itself start at or after from.
    return startSecond < to && (startSecond >= from || (timed[index + 1]?.startSecond ?? -Infinity) > from);
  });
}

function sectionWith(open: string, body: string, isNew: boolean): string {
  return `${sectionStartTag(open, body, isNew)}\n\n${body}\n\n</section>`;
}

/** The section without these parts of its body; empty when nothing else was in it. */
function withoutRanges(text: string, section: TranscriptionSectionSpan, ranges: readonly TextSpan[]): string {
  // The ranges arrive as places in the whole note and are shifted to places in the body, which is
  // what gets cut. The start tag is then written anew for the body that is left.
  const { bodyStart, bodyEnd, open } = section;
  const within = ranges.map(({ start, end }) => ({ start: start - bodyStart, end: end - bodyStart }));
  const body = removeRanges(text.slice(bodyStart, bodyEnd), within);
  return body.trim() ? sectionStartTag(open, body, false) + body + text.slice(bodyEnd, section.end) : '';
}

/** A range of whole lines takes the gap below it along, as long as that doesn't join what stands above and below. */
export function removeRanges(text: string, ranges: readonly TextSpan[]): string {
  // Ranges have to be in ascending order without overlap, since each one continues where the last
  // ended.
  const kept: string[] = [];
  let end = 0;
  for (const range of ranges) {
    kept.push(text.slice(end, range.start));
    // In a, blank, b, blank, c, cutting b takes its line break and the blank line, leaving a,
    // blank, c. In a, b, blank, c it takes just the line break, so the blank line still parts a
    // from c. A range that starts inside a line takes nothing extra.
    const startsLine = range.start === 0 || text[range.start - 1] === '\n';
    const isBelowGap = range.start === 0 || isGapAbove(text, range.start);
    if (!startsLine) end = range.end;
    else end = isBelowGap ? endOfGap(text, range.end) : range.end + lineBreakAt(text, range.end);
  }
  return kept.join('') + text.slice(end);
}

/**
 * Length of the line break at this place: 2 for a carriage return with line feed, 1 for a line
 * feed, 0 where there is none.
 */
const lineBreakAt = (text: string, place: number) => /^\r?\n/.exec(text.slice(place, place + 2))?.[0].length ?? 0;

/**
 * Skips at most two line breaks, the end of the line and one blank line; further blank lines stay.
 */
function endOfGap(text: string, place: number): number {
  const next = place + lineBreakAt(text, place);
  return next + lineBreakAt(text, next);
}

// A passage between two quotes

function extractQuoted(text: string, opening: string, closing: string): ExtractedRange | RangeRefusal {
  const markup = markupMap(text);
  const quoted = locateQuotes(text, markup.tags, opening, closing);
  // Only a refusal has the field ok; a found passage is a bare span.
  if ('ok' in quoted) return quoted;
  // Looked up before the span is widened to lines, because a transcript has rules of its own and
  // widening could reach its tags.
  const section = transcriptionSections(text, markup.tags).find((one) => overlaps(one, quoted));
  if (section) return extractFromTranscript(text, section, quoted);

  const range = widenedToLines(text, markup, quoted);
  const fault = faultOfCut(text, markup, range);
  if (fault) return fault;
  const extracted = withoutFenceAtStart(text.slice(range.start, range.end)).trimEnd();
  const { head } = splitNoteHead(text);
  // The cut is made in the whole text, so that the gap above the range is seen, and the head is
  // then sliced off. This counts on the range lying behind the head.
  const rest = removeRanges(text, [range]).slice(head.length);
  // Behind front matter the rest can't be mistaken for it. Without front matter the rest opens the
  // note, so a fence at its start has to be defused.
  const remaining = head + (head.includes('---') ? rest : withoutFenceAtStart(rest));
  return { ok: true, extracted, remaining, pieces: [extracted] };
}

function extractFromTranscript(
  text: string,
  section: TranscriptionSectionSpan,
  { start, end }: TextSpan,
): ExtractedRange | RangeRefusal {
  // Words cut out of a turn would lose their speaker and time, so a section with turns gives up
  // whole turns only.
  if (section.turns.length > 0) {
    return refuse(
      'inside_speaker_turns',
      'That passage is inside a transcription with speakers. Use from and to times instead.',
    );
  }
  const passage = text.slice(start, end);
  // A passage with a tag in it, or one that reaches over the body's edges, could leave half an
  // element on either side.
  if (start < section.bodyStart || end > section.bodyEnd || passage.includes('<')) {
    return crossesMarkup('Quote plain text inside the transcription, without crossing its edges.');
  }
  const kept = withoutRanges(text, section, [{ start, end }]);
  if (!kept && indentOf(lineBelow(text, section.end).line) >= 4) return crossesMarkup(GOES_ON);
  const rest = text.slice(kept ? section.end : endOfGap(text, section.end));
  const remaining = text.slice(0, section.start) + kept + rest;
  return { ok: true, extracted: sectionWith(section.open, passage, true), remaining, pieces: [passage] };
}
