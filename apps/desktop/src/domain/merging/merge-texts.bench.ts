/** How long the page stands still while two texts of a note of a million letters are joined. */
import { bench, describe } from 'vitest';
import { mergeTexts } from './merge-texts';

/**
 * The number keeps each line different from the others. With some sixty letters each, 16,000 of
 * them come to about a million.
 */
const lines = Array.from(
  { length: 16_000 },
  (_, index) => `Line ${index} says that the beans and the peas need water today.`,
);
const base = lines.join('\n\n');
/** Ten lines of it, from `start` on. */
const withTen = (start: number, word: string) =>
  lines.map((line, index) => (index % 1_600 === start ? `${line} ${word}` : line)).join('\n\n');
const ours = withTen(3, 'ours');
/**
 * Joined with blanks, not breaks, so that all ten changes of each side fall into one and the same
 * line.
 */
const paragraph = lines.slice(0, 1_600).join(' ');
const inParagraph = (start: number, word: string) =>
  lines
    .slice(0, 1_600)
    .map((line, index) => (index % 160 === start ? `${line} ${word}` : line))
    .join(' ');

const asList = (text: string) => `- ${text.replaceAll('\n\n', '\n- ')}`;

describe('two texts of a million letters are joined', () => {
  bench('ten lines changed on each side', () => void mergeTexts(base, withTen(800, 'theirs'), ours));
  // Theirs changes all 16,000 lines and ours ten, so both meet in just those ten.
  bench('one word was replaced everywhere', () => void mergeTexts(base, base.replaceAll('beans', 'leeks'), ours));
  bench('ten items changed on each side of one list', () => {
    mergeTexts(asList(base), asList(withTen(800, 'theirs')), asList(ours));
  });
  bench('ten changes on each side in a paragraph of 100,000', () => {
    mergeTexts(paragraph, inParagraph(80, 'theirs'), inParagraph(3, 'ours'));
  });
});
