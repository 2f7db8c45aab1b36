/** A meeting of some hours, in which every twentieth word was corrected. */
import { bench } from 'vitest';
import { alignSpeakerWords, wordTokens } from './speaker-alignment';

/** Few words come again and again, and many only once, as in speech. */
const heard = Array.from({ length: 40_000 }, (_, index) => {
  const chance = Math.abs(Math.sin(index * 12.9898) * 43_758.5453) % 1;
  return `word${Math.floor(20_000 ** chance)}`;
});
const corrected = heard.map((word, index) => (index % 20 === 7 ? `Corrected${index}` : word));

bench('align 40,000 words with a corrected text', () => {
  alignSpeakerWords(wordTokens(corrected.join(' ')), wordTokens(heard.join(' ')));
});
