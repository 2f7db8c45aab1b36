/*
 * Checks how taps on a transcript become messages to the app, and how the app's answers become
 * marks in the note. Each test opens a real note made of small sections with three turns each, so
 * indexes into the document run on from one section to the next. A stub stands for the app's
 * bridge and records what is sent. The functions under test remember the section of the last menu
 * and the one being played between calls, so the order of calls within a test matters.
 */
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { type OpenNote, openNote } from '@dev/testing/editor';
import {
  currentTranscriptSection,
  markPlayingTurn,
  toggleTranscriptPlayback,
  transcriptContextFields,
  transcriptSectionOfElement,
} from './transcripts';

/**
 * The blank lines let the text inside the HTML block be read as Markdown paragraphs.
 */
const turn = (text: string, start: number) => `<div class="qv-turn" data-start="${start}">\n\n${text}\n\n</div>`;
const section = (id: string, attributes = '') =>
  `<section class="qv-transcription-block" data-block-id="${id}" ${attributes}>

${[turn('one two', 0), turn('three four', 12.45), turn('five', 25)].join('\n\n')}

</section>`;

const toApp = vi.fn<(message: string) => void>();
vi.stubGlobal('QuenvarEditor', { postMessage: toApp });
/**
 * Messages travel as JSON strings; only their payloads are compared.
 */
const told = () => toApp.mock.calls.map(([message]) => JSON.parse(message).payload);
beforeEach(() => void toApp.mockClear());

async function open(...sections: readonly string[]): Promise<OpenNote> {
  const note = await openNote(sections.join('\n\n'));
  onTestFinished(() => note.close());
  return note;
}
const found = (selector: string, index = 0) => document.querySelectorAll(selector)[index]!;
/**
 * The indexes of all marked turns, counted over the whole document.
 */
const heard = () =>
  [...document.querySelectorAll('.qv-turn')].flatMap((element, index) =>
    element.hasAttribute('data-playing') ? [index] : [],
  );

test('the app is asked to play a turn or a section, and what it plays is marked wherever the section stands', async () => {
  // Section c is unlinked by hand, so the first two taps, both on c, send nothing, and two
  // messages remain for four taps.
  const { view } = await open(section('a'), section('b'), section('c', 'data-unlinked-manual="true"'));
  toggleTranscriptPlayback(view, found('.qv-turn-time', 7));
  toggleTranscriptPlayback(view, found('.qv-transcript-player-toggle', 2));
  toggleTranscriptPlayback(view, found('.qv-turn-time', 4));
  toggleTranscriptPlayback(view, found('.qv-transcript-player-toggle', 1));
  expect(told()).toEqual([
    expect.objectContaining({ type: 'transcriptAudio', blockId: 'b', seconds: 12.45, toggle: false }),
    expect.objectContaining({ type: 'transcriptAudio', blockId: 'b', seconds: 0, toggle: true }),
  ]);

  // This moves section b, which must then be found by its id.
  view.dispatch(view.state.tr.insertText('above', 0));
  // Turns 3 to 5 belong to b. At 12.4 the turn starting at 12.45 is already marked. After -1
  // nothing is playing, so the second 30 marks nothing.
  const marks = [0, 12.4, 30, -1, 30].map((seconds) => {
    markPlayingTurn(seconds);
    return heard();
  });
  expect(marks).toEqual([[3], [4], [5], [], []]);
});

test('a menu learns what can be done with the section that it is about', async () => {
  const note = await open(section('a'), section('b', 'data-baseline="one two three four five" data-bilingual="true"'));
  const { view } = note;
  const fields = () => transcriptContextFields(view.state, transcriptSectionOfElement(view, found('.qv-turn', 4)));
  expect(fields()).toMatchObject({ blockId: 'b', ordinal: 1, bilingual: true, unlinked: false, relink: false });
  const words = found('.qv-turn p', 3);
  const from = view.posAtDOM(words, 0);
  view.dispatch(view.state.tr.delete(from, from + 'one two'.length));
  // The first paragraph is empty now: two closing and two opening positions, of paragraph and
  // turn, lie before the next words, hence the 4.
  view.dispatch(view.state.tr.delete(from + 4, from + 4 + 'three'.length));
  expect(fields()).toMatchObject({ blockId: 'b', relink: true });
  expect(transcriptContextFields(view.state, null)).toMatchObject({ blockId: '', ordinal: -1, relink: false });
});

test('the menu on a copy of a section is about the copy, also after the note changed above it', async () => {
  const { view } = await open(section('a'), section('a'));
  // Called for what it remembers: turn 4 is in the second copy, so that copy becomes the menu's
  // section.
  transcriptContextFields(view.state, transcriptSectionOfElement(view, found('.qv-turn', 4)));
  view.dispatch(view.state.tr.insertText('above', 0));
  // Both copies share an id, so the one nearest to the remembered place wins; the insertion moved
  // it by only a few positions.
  const { pos } = currentTranscriptSection(view.state);
  expect(view.nodeDOM(pos)).toBe(found('.qv-transcription-block', 1));
});
