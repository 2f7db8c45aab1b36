/** Transcripts of a long meeting against their text as it is now: hardly edited, and rewritten in other words. */
import { bench } from 'vitest';
import { linkDistance } from './link-distance';
import { advanceUntil } from '../resumable';

const baseline = Array.from({ length: 50_000 }, (_, index) => `word${(index * 7919) % 3001}`);
const edited = baseline.with(500, 'other').with(49_000, 'other');
const rewritten = baseline.map((word, index) => (index % 4 === 1 ? `new${index}` : word));

bench('50,000 words, two of them edited', () => {
  advanceUntil(linkDistance(baseline, edited, 20_000), Infinity);
});

bench('50,000 words, a quarter of them rewritten', () => {
  advanceUntil(linkDistance(baseline, rewritten, 20_000), Infinity);
});
