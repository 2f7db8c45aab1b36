/*
 * Makes random edits in a note under review and compares two drawings after each: the one that may
 * have been carried along with the edit, and one made from nothing. Both come from drawReview,
 * which looks up earlier drawings by the identity of the review's state.
 */
import { openNote } from '@dev/testing/editor';
import { propose } from '@/editor/plugins/review/propose';
import type { EditorState } from '@milkdown/kit/prose/state';
import { expect, test } from 'vitest';
import { drawReview } from './assistant-diff-view';
import { REVIEW_KEY, reviewStateOf } from '../review-model';

const LINES = Array.from({ length: 12 }, (_, index) => `Line ${index} has some words that go on and on.`).join('\n\n');
const NOTE = `${LINES}\n\n- item one\n- item two\n\n| a | b |\n| --- | --- |\n| a cell | more |\n`;
const PROPOSED = NOTE.replace('2 has some', '2 had many')
  .replace('Line 4 has', '- Line 4 had')
  .replace('Line 6', 'Another one.\n\nLine 6')
  .replace('10 has some words', '10 had some letters')
  .replace('item two', 'item three');

test('after any edit a review is drawn as it would be anew', async () => {
  let seed = 7;
  // The fixed seed repeats the same edits in each run; it carries on across rounds, so these
  // differ.
  const random = (below: number) => (seed = (seed * 48_271) % 2_147_483_647) % below;
  for (let round = 0; round < 8; round += 1) {
    const { view, close } = await openNote(NOTE);
    // Without a review no preview can replace the note, so the changes are drawn in place.
    propose(view, NOTE, PROPOSED, (set) => ({ ...set, review: null }));
    for (let step = 0; step < 25; step += 1) {
      const { tr, doc } = view.state;
      const block = doc.resolve(random(doc.content.size));
      if (!block.parent.isTextblock) continue;
      if (random(6) === 0) tr.split(block.pos, 1);
      else if (random(4) === 0) tr.delete(block.pos, Math.min(block.pos + 3, block.end()));
      else tr.insertText('x', block.pos);
      view.dispatch(tr);
      expect(drawn(view.state), `round ${round}, step ${step}`).toEqual(drawn(withoutDrawing(view.state)));
    }
    close();
  }
}, 60_000);

function drawn(state: EditorState): string[] {
  const decorations = drawReview(state).find();
  // Widget keys hold a hash of their texts, so other content shows up here too.
  return decorations.map(({ from, to, spec }) => `${from}-${to} ${String(spec['key'])}`).toSorted();
}

/** The same note and review, of which nothing was drawn yet. */
function withoutDrawing(state: EditorState): EditorState {
  // The copied state is a new object, so no earlier drawing is found for it.
  return Object.create(state, { [Reflect.get(REVIEW_KEY, 'key')]: { value: { ...reviewStateOf(state) } } });
}
