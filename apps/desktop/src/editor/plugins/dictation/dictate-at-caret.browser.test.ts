import { afterEach, expect, test, vi } from 'vitest';
import { type OpenNote, openNote, settled } from '@dev/testing/editor';
import { useDictationStore } from '@/recordings/dictation/take/dictation-store';
import type { DictationOptions } from '@/recordings/dictation/take/take';
import { rememberDocumentIdAlias } from '@/workspace/notes/document-id-alias';
import { withEntityLock } from '@/workspace/open-editors/entity-locks';
import { noteTarget } from '@/workspace/open-editors/open-editors';
import { isAutocompleteBlocked } from '../autocomplete/autocomplete-blockers';
import { dictateAtCaret } from './dictate-at-caret';
import { isRevealing } from './dictation-reveal';

/** Takes that have no sound: each test says their texts. */
let takes: DictationOptions[] = [];
useDictationStore.setState({
  start: async (options = {}) => {
    takes.push(options);
    return 'take';
  },
});
afterEach(() => void (takes = []));

function dictateInto({ view }: OpenNote) {
  const onNoteClosed = vi.fn();
  const ended = dictateAtCaret(view, { documentId: 'garden', onNoteClosed });
  return { onNoteClosed, ended };
}

test('the words come where the person began to speak, while they write elsewhere', async () => {
  const note = await openNote('Water\n\nBread');
  note.select('Water', 'after');
  const first = dictateInto(note);
  expect(takes[0]?.prompt).toContain('Text before cursor:\nWater\n\nText after cursor:\nBread');
  note.select('Bread', 'before');
  const second = dictateInto(note);
  await note.type('White ');
  takes[1]?.onEnd?.('Buy');
  takes[0]?.onEnd?.('the beds in the evening');
  await Promise.all([first.ended, second.ended]);
  expect(note.text().trim()).toBe('Water the beds in the evening\n\nBuy White Bread');
  await vi.waitFor(() => expect(isRevealing(note.view.state)).toBe(false));
  note.handle.undo();
  expect(note.text().trim()).toBe('Water\n\nBuy White Bread');
  note.close();
});

test.each([
  ['behind a word', 'Water'],
  ['in an empty line', ''],
])('two texts that are spoken %s stand as they were spoken, whichever comes first', async (_, line) => {
  for (const isInOrder of [true, false]) {
    const note = await openNote(line);
    note.select(line, 'after');
    const said = [dictateInto(note), dictateInto(note)];
    const [first, second] = takes.splice(0);
    const texts = [() => first?.onEnd?.('one two'), () => second?.onEnd?.('three four')];
    for (const come of isInOrder ? texts : texts.toReversed()) {
      come();
      await settled();
    }
    await Promise.all(said.map(({ ended }) => ended));
    expect(note.text().trim()).toBe(`${line} one two three four`.trim());
    note.close();
  }
});

test('words that are there while the assistant changes the note come once it has done so', async () => {
  const note = await openNote('Water');
  note.select('Water', 'after');
  const { ended } = dictateInto(note);
  let isChanged = () => {};
  const changing = withEntityLock([noteTarget('garden')], () => new Promise<void>((done) => (isChanged = done)));
  takes[0]?.onEnd?.('the beds');
  await settled();
  expect(note.text().trim()).toBe('Water');
  isChanged();
  await Promise.all([changing, ended]);
  expect(note.text().trim()).toBe('Water the beds');
  note.close();
});

test('a text for a note that was closed, and moved, isn’t lost, and no suggestion comes while somebody speaks', async () => {
  const note = await openNote('Water');
  const { onNoteClosed, ended } = dictateInto(note);
  useDictationStore.setState({ status: 'recording' });
  expect(isAutocompleteBlocked(note.view.state)).toBe(true);
  useDictationStore.setState({ status: 'done' });
  expect(isAutocompleteBlocked(note.view.state)).toBe(false);
  note.close();
  rememberDocumentIdAlias('garden', 'vault:garden');
  takes[0]?.onEnd?.('the beds');
  await ended;
  expect(onNoteClosed).toHaveBeenCalledWith('the beds', 'vault:garden');
});
