/** The largest texts that are still compared sentence by sentence, and line by line. */
import { bench } from 'vitest';
import { diffWords } from './text-diff';

const text = (count: number, place: string, end: string) =>
  Array.from({ length: count }, (_, index) => `The ${place} number ${index % 7} is ${place}${index}.${end}`).join('');

bench('compare 2,000 sentences with 2,000 others', () => {
  diffWords(text(2000, 'lake', ' '), text(2000, 'hill', ' '));
});

bench('compare 500 lines with 499 in other words', () => {
  diffWords(text(500, 'lake', '\n'), text(499, 'hill', '\n'));
});
