/** What a letter costs in a note of 100,000 characters while 300 changes are on review. A screen has 16 ms for each picture. */
import { openNote } from '@dev/testing/editor';
import { longNote } from '@dev/testing/long-note';
import { propose } from '@/editor/plugins/review/propose';
import { bench, describe } from 'vitest';
import { clearReview } from './landing/apply-review';

const { view, text } = await openNote(longNote(100_000));
const middle = view.state.doc.content.size / 2;

function typeLetter(): void {
  view.dispatch(view.state.tr.insertText('x', middle));
  view.dom.getBoundingClientRect();
}

function review(): void {
  let changes = 0;
  const original = text();
  propose(
    view,
    original,
    original.replace(/boats|chairs|bridge/g, (word) => (++changes > 300 ? word : `${word} there`)),
  );
}

const options = { iterations: 50, time: 0 };

describe('a letter that is typed', () => {
  bench('without a review', typeLetter, { ...options, setup: () => clearReview(view, { explicit: false }) });
  bench('beside 300 changes', typeLetter, { ...options, setup: review });
});
