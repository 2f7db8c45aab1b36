/** What each operation costs on a note as long as notes get. */
import { longNote } from '@dev/testing/long-note';
import { bench } from 'vitest';
import { combineNotes } from './combine-notes';
import { extractRange } from './extract-range';
import { groupUnderHeading } from './heading-groups';
import { addNoteLinks } from './link-notes';
import { isExactCut } from './note-text-compare';
import { placeIntoTarget } from './place-into-target';

/**
 * The two passages that get quoted stand at the very end, so a search from the start has to cross
 * the long note first.
 */
const text = `${longNote(1_990_000)}\n\nFirst words.\n\nLast words.\n`;
/**
 * With both times at zero, the number of iterations decides how long a run takes: five measured
 * ones after one to warm up.
 */
const once = { iterations: 5, time: 0, warmupIterations: 1, warmupTime: 0 };

bench(
  'taking a part',
  () => {
    // A refusal would return early and pass for a fast result, so it throws. The check of the cut
    // is part of what is measured.
    const range = extractRange(text, { fromText: 'First words.', toText: 'Last words.' });
    if (!range.ok || !isExactCut(text, range.remaining, range.pieces)) throw new Error('It was refused.');
  },
  once,
);
// Empty quotes mean appending, and without leave for duplicates the comparison with the end of the
// note is measured too.
bench('placing a part', () => void placeIntoTarget(text, 'a\n\nb', '', '', { allowDuplicate: false }), once);
bench('grouping a section', () => void groupUnderHeading(text, { at: 0, level: 2 }), once);
bench('adding a link', () => void addNoteLinks(text, [{ id: '1', title: 'Plan' }]), once);
bench('combining', () => void combineNotes([{ title: 'Plan', content: text }]), once);
