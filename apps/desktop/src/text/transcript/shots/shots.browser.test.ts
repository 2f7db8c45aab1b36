/*
 * Follows screenshots from the marker in an image's title to their place in a transcript. They are
 * taken out of a note in two ways, from its Markdown text and from a parsed document, and the two
 * differ in what they accept as a shot. What was taken out is then merged with the turns by time.
 * Shots are timed in milliseconds, turns in seconds.
 */
import { noteMarkdown } from '@dev/testing/markdown';
import { Transform } from '@milkdown/kit/prose/transform';
import { expect, test } from 'vitest';
import { extractMeetingShots } from './extract';
import { extractMeetingShotsFromMarkdown } from './extract-markdown';
import { appendMeetingShotMarker, formatMeetingShotMarker, parseMeetingShotMarker } from './marker';
import {
  interleaveShotsByTime,
  shotInsertPosition,
  shotTimesOf,
  transcriptChildTimeline,
  transcriptTurnsText,
  withShotsInterleaved,
} from './timeline';

const { parse, write } = await noteMarkdown();

/**
 * The word "Slide" stands before the marker, so each shot also shows that a title may hold other
 * words.
 */
const shot = (ms: number, name = 'a', recording = 'rec') =>
  `![${name}](${name}.png#w=300 "Slide ${formatMeetingShotMarker(recording, ms)}")`;
const turn = (start: number) => `<div class="qv-turn" data-start="${start}">\n\nfrom ${start}\n\n</div>`;
/**
 * The empty lines between the items let the Markdown inside the HTML tags be parsed as blocks.
 */
const section = (...items: string[]) =>
  ['<section class="qv-transcription-block">', ...items, '</section>'].join('\n\n');

test('a marker is read only where it stands by itself', () => {
  const marker = formatMeetingShotMarker('rec', 1499.5);
  expect(parseMeetingShotMarker(`Title ${marker}`)).toEqual({ recordingId: 'rec', atMs: 1500 });
  expect(appendMeetingShotMarker('New', `Old ${marker} x`)).toBe(`New ${marker}`);
  // In turn: no space before the marker, 14 digits where 12 are allowed, and a space and a colon
  // within the recording's id.
  const others = [
    `x${marker}`,
    `${marker}0000000000`,
    formatMeetingShotMarker('a b', 1),
    formatMeetingShotMarker('a:b', 1),
    null,
  ];
  expect(others.map(parseMeetingShotMarker)).toEqual(others.map(() => null));
  expect([-5, Number.NaN].map((ms) => formatMeetingShotMarker('r', ms))).toEqual(
    Array(2).fill('quenvarlis-meeting-shot:r:0'),
  );
});

/**
 * Only the first two shots can be taken from the text. The inner fence of three backticks doesn't
 * close the outer one of four, four spaces of indent are too many, and the last image has words
 * beside it.
 */
const NOTE = [
  shot(5000),
  '*What we saw*',
  'Text before',
  shot(0, 'b'),
  '*not* a *caption*',
  '````md',
  '```',
  shot(1, 'in-code'),
  '```',
  '````',
  `    ${shot(2, 'in-code-too')}`,
  shot(3, 'other', 'other'),
  `Beside ${shot(9000, 'c')} text`,
].join('\n\n');

test('shots leave a text with their captions and stand between the turns by time', () => {
  const { body, shots } = extractMeetingShotsFromMarkdown(NOTE, 'rec');
  expect(shots).toEqual([
    { atMs: 5000, markdown: `${shot(5000)}\n\n*What we saw*` },
    { atMs: 0, markdown: shot(0, 'b') },
  ]);
  expect(body).toBe(NOTE.replace(`${shot(5000)}\n\n*What we saw*\n\n`, '').replace(`${shot(0, 'b')}\n\n`, ''));
  const turns = [0, 3, 6].map((start) => ({ start, text: `turn ${start}` }));
  const merged = interleaveShotsByTime(
    turns,
    ({ start }) => start * 1000,
    shots,
    ({ atMs, markdown }) => [{ start: atMs / 1000, text: markdown }],
  );
  expect(merged.map(({ text }) => text)).toEqual([shot(0, 'b'), 'turn 0', 'turn 3', shots[0]!.markdown, 'turn 6']);
  // The carriage return is trimmed from the image, and the empty line behind it goes along.
  expect(extractMeetingShotsFromMarkdown(`${shot(1)}\r\n`, 'rec')).toEqual({
    body: '',
    shots: [{ atMs: 1, markdown: shot(1) }],
  });
});

test('shots leave a document and stand in its transcript', () => {
  const change = new Transform(parse(`${NOTE}\n\n- ${shot(7000, 'd')}\n\n${section(turn(0), turn(6))}`));
  const shots = extractMeetingShots(change, 'rec');
  // The order is that of the document, not of time. Here the shot beside words counts too, wrapped
  // in a paragraph of its own.
  expect(shots.map(({ atMs, nodes }) => [atMs, nodes.length])).toEqual([
    [5000, 2],
    [0, 1],
    [9000, 1],
    [7000, 1],
  ]);
  const transcript = change.doc.lastChild!;
  const left = write(change.doc.copy(change.doc.content.cut(0, change.doc.content.size - transcript.nodeSize)));
  expect(left).toMatch(/^Text before\n\n\*not\* a \*caption\*\n\n````md[^]*Beside\n\ntext\n\n-/);
  expect(left).toContain('in-code.png');

  const merged = withShotsInterleaved(transcript, shots);
  expect(merged.children.map((child) => child.textContent || child.firstChild?.attrs['alt'])).toEqual([
    'b',
    'from 0',
    'a',
    'What we saw',
    'from 6',
    'd',
    'c',
  ]);
  expect([shotTimesOf(merged), transcriptTurnsText(merged)]).toEqual([[0, 5000, 7000, 9000], 'from 0 from 6']);
});

test('of several copies the last one goes, or the one nearest to the recording', () => {
  const text = `${shot(1)}\n\none\n\n${shot(1)}`;
  // The last copy has no line behind it, so the empty line before it is removed instead.
  expect(extractMeetingShotsFromMarkdown(text, 'rec').body).toBe(`${shot(1)}\n\none`);
  const change = new Transform(parse(text));
  // Without a recording block the distance is the negated position: the copy at 8 gets -8, which
  // is less than that of the first at 0.
  expect(extractMeetingShots(change, 'rec')).toHaveLength(1);
  expect(change.doc.children.map(({ childCount, textContent }) => [childCount, textContent])).toEqual([
    [1, ''],
    [1, 'one'],
  ]);
});

test('a note of nothing but shots is empty without them', () => {
  const change = new Transform(parse(`${shot(1, 'a')}\n\n${shot(2, 'b')}\n\n> ${shot(3, 'c')}\n>\n> ${shot(4, 'd')}`));
  expect(extractMeetingShots(change, 'rec')).toHaveLength(4);
  // Whether a shot's paragraph may go is decided while the others still stand. Only this check
  // tells that the document is valid with all of them gone.
  change.doc.check();
  expect(change.doc.textBetween(0, change.doc.content.size, '', (leaf) => leaf.type.name)).toBe('');
});

test('new content finds its place by time, and a shot out of order misleads nobody', () => {
  const transcript = parse(section(turn(2), shot(9000), turn(4), shot(5000), 'text', turn(8))).firstChild!;
  // The shot at 9000 stands before a turn at 4000, so it gets no time.
  expect(transcriptChildTimeline(transcript).map((entry) => entry && `${entry.kind} ${entry.ms}`)).toEqual([
    'turn 2000',
    null,
    'turn 4000',
    'shot 5000',
    null,
    'turn 8000',
  ]);
  const childAt = (ms: number) => {
    // The section is taken to stand at 0, where its content begins at 1; within the node itself it
    // begins at 0.
    const position = shotInsertPosition(transcript, 0, ms);
    return transcript.resolve(position - 1).index();
  };
  // At 3000 the misplaced shot is passed over for the turn at index 2; at 9000 nothing later
  // follows, which gives the end, 6.
  expect([0, 2000, 3000, 5000, 5001, 8000, 9000].map(childAt)).toEqual([0, 0, 2, 5, 5, 5, 6]);
});
