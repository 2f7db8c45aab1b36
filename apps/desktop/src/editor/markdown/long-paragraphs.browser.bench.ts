/** One paragraph of 30,000 characters, made of what costs most: opened, and written after a letter was typed into it. */
import { noteMarkdown } from '@dev/testing/markdown';
import { EditorState } from '@milkdown/kit/prose/state';
import { bench, describe } from 'vitest';

const { parse, write } = await noteMarkdown();
/**
 * `repeat` drops the fraction, so a piece of 26 characters comes 1153 times and gives 29,978.
 */
const repeated = (piece: string, rest = '') => piece.repeat(30_000 / piece.length) + rest;
/**
 * With no time to fill and no warm-up, each benchmark runs three times.
 */
const once = { iterations: 3, time: 0, warmupIterations: 0, warmupTime: 0 };

describe.each([
  ['lines of a log', repeated('[12:30] [info] some words\n')],
  ['links to a definition', repeated('[word] ', '\n\n[word]: address')],
  ['lines of a quote', repeated('> some words\n')],
  ['tags without an end', repeated('<u>word ')],
  ['character codes without an end', repeated('&#x1')],
  ['dollars', repeated('$a')],
  ['tags and highlights', repeated('#tag ==high light== ')],
])('%s', (_name, text) => {
  const document = parse(text);
  bench('open', () => void parse(text), once);
  // Every run starts from the same parsed document, so typed letters don't pile up and parsing
  // isn't counted.
  bench('write', () => void write(EditorState.create({ doc: document }).tr.insertText('x', 3).doc), once);
});
