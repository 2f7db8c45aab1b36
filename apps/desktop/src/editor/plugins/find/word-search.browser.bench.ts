/** What finding costs in a note of 500,000 characters with 130,000 matches. A screen has 16 ms for each picture. */
import { openNote } from '@dev/testing/editor';
import { bench, describe } from 'vitest';
import { changeFind, openFind, setFindQuery } from './find-state';

/**
 * Four sentences of 51 characters make 204 for each paragraph, and 2,450 paragraphs make 499,800.
 */
const line = `${'Here she sees three green trees, or we were there. '.repeat(4)}\n\n`;
const { view } = await openNote(line.repeat(2_450));
const middle = view.state.doc.content.size / 2;

function typeLetter(): void {
  view.dispatch(view.state.tr.insertText('x', middle));
  // Asking for the box forces the layout, so its cost is measured too.
  view.dom.getBoundingClientRect();
}

/**
 * With no minimum time, the 50 iterations decide how long a run lasts.
 */
const options = { iterations: 50, time: 0 };

describe('a letter that is typed', () => {
  bench('while nothing is looked for', typeLetter, { ...options, setup: () => changeFind(view, { kind: 'close' }) });
  bench('among the matches', typeLetter, {
    ...options,
    setup: () => {
      // `setQuery` alone leaves the bar closed, and then the first letter would drop the matches
      // instead of updating them.
      openFind(view);
      setFindQuery(view, 'e');
    },
  });
});

describe('the first matches', () => {
  bench(
    'of one letter',
    () => {
      setFindQuery(view, 'e');
      view.dom.getBoundingClientRect();
    },
    options,
  );
});
