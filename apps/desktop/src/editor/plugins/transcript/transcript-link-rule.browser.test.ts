/*
 * Runs the link rule in an open editor and compares two things after each step: the verdict that
 * the rule gives now and the `linked` attribute stored in the note. The section is the note's
 * first block in every test, so its position is 0. Deletions by key count as the person's edits,
 * while dispatched transactions stand in for other sources or for larger cuts.
 */
import { expect, test, vi } from 'vitest';
import { openNote, type OpenNote, phoneKeyboard } from '@dev/testing/editor';
import { EXTERNAL_SYNC_META } from '@/domain/transaction-meta';
import { setAttributes } from '@/text/note-schema/note-types';
import { isTranscriptBlockLinked, linkedTranscriptContent, restoreTranscriptLink } from './transcript-link-rule';

/**
 * The baseline is what was heard, and `text` what the turn holds now; they are the same unless a
 * test passes both.
 */
const transcript = (baseline: string, text = baseline) =>
  `<section class="qv-transcription-block" data-quenvarlis-block="transcription" data-block-id="tx" data-baseline="${baseline}">

<div class="qv-turn" data-quenvarlis-block="turn">

${text}

</div>

</section>
`;

/** What the section at the note's start says, and what is stored of it. */
const verdicts = ({ view: { state } }: OpenNote) => ({
  linked: isTranscriptBlockLinked(state, 0, state.doc.child(0)),
  stored: state.doc.child(0).attrs['linked'],
});
const BOTH = (linked: boolean) => ({ linked, stored: linked });

async function erase(note: OpenNote, words: string): Promise<void> {
  note.select(words);
  await note.press('Delete');
}

// Four erased words leave six of ten, which still counts as linked; the fifth leaves five and ends
// the link.
test('the link ends with the fifth of ten words, and comes back with the text of just before', async () => {
  const note = await openNote(`${transcript('one two three four five six seven eight nine ten')}\nAfter\n`);
  for (const word of ['one ', 'three ', 'five ', 'seven ']) await erase(note, word);
  expect(verdicts(note)).toEqual(BOTH(true));
  const linked = note.text();
  await erase(note, 'nine ');
  expect(verdicts(note)).toEqual(BOTH(false));
  expect(note.text()).toContain('data-linked="false"');

  expect(restoreTranscriptLink(note.view, 0)).toBe(true);
  expect(verdicts(note)).toEqual(BOTH(true));
  expect(note.text()).toBe(linked);
  // The first undo takes back the restoring, the second the deletion of "nine". The stored verdict
  // is no step of its own, as it stays out of the history.
  await note.press('Control+z');
  expect(verdicts(note)).toEqual(BOTH(false));
  await note.press('Control+z');
  expect(verdicts(note)).toEqual(BOTH(true));
  expect(note.text()).toBe(linked);
  await note.press('Control+y');
  expect(verdicts(note)).toEqual(BOTH(false));
  note.close();
});

// The baseline has over 100,000 characters, far above the 30,000 up to which an edit is measured
// at once. The kept 7,200 of 12,000 words are the same share as six of ten; the "x" composed after
// `word7199` alters one more.
test('a long section gets its verdict in a pause, never while a word is composed', async () => {
  const words = Array.from({ length: 12_000 }, (_, index) => `word${index}`);
  const [kept, lost] = [words.slice(0, 7200).join(' '), words.slice(7200).join(' ')];
  const note = await openNote(transcript(words.join(' '), `${kept}\n\n${lost}`));
  // The first measurement may outlast its 5 ms and finish later. Until then there is no linked
  // text to restore.
  await vi.waitFor(() => expect(linkedTranscriptContent(note.view.state, 0)).not.toBeNull());
  note.select('word7199', 'after');
  await phoneKeyboard.show('x');
  const { doc, tr } = note.view.state;
  // The second paragraph
  const end = doc.child(0).nodeSize - 3;
  // `end` lies before the closing boundaries of paragraph, turn and section, hence the 3. The
  // second paragraph is emptied but stays.
  note.view.dispatch(tr.delete(end - lost.length, end));
  // A fixed wait, because the test is that nothing changes in this time.
  await new Promise((resolve) => setTimeout(resolve, 600));
  expect(note.view.composing).toBe(true);
  expect(verdicts(note)).toEqual(BOTH(true));

  await phoneKeyboard.take('x');
  await vi.waitFor(() => expect(verdicts(note)).toEqual(BOTH(false)));
  restoreTranscriptLink(note.view, 0);
  expect(note.text()).toContain(lost);
  note.close();
});

test('what another device did to the text is stored with the next edit only', async () => {
  const note = await openNote(`${transcript('one two three')}\nAfter\n`);
  const { state } = note.view;
  // The text starts at 3, after the openings of section, turn and paragraph. Removing 3 to 11
  // takes "one two " and leaves one word of three.
  note.view.dispatch(state.tr.delete(3, 11).setMeta(EXTERNAL_SYNC_META, true));
  expect(verdicts(note)).toEqual({ linked: false, stored: true });
  note.select('After', 'after');
  // Typing outside the section is enough: any edit of the person stores the verdicts that are
  // known.
  await note.type('!');
  expect(verdicts(note)).toEqual(BOTH(false));

  const { tr } = note.view.state;
  note.view.dispatch(setAttributes(tr, 0, 'transcription_block', { unlinkedManual: true, linked: false }));
  // The rule leaves out sections unlinked by hand, so no linked text is known for this one.
  expect(restoreTranscriptLink(note.view, 0)).toBe(false);
  expect(verdicts(note)).toEqual(BOTH(false));
  note.close();
});
