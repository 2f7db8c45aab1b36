/*
 * Checks how several notes become one text, by comparing the exact strings, ids or recordings that
 * come back. Each row of the table gives two note bodies and how they must read inside the copy,
 * so a label or an open code block can't leak from one note into the next. The later tests take
 * front matter, the search for lost sections and the choice of recording on their own. No state
 * passes between them.
 */
import { expect, test } from 'vitest';
import {
  combinedAudio,
  combineNotes,
  frontMatterAsYamlBlock,
  holdsSource,
  unverifiedCombinedSources,
} from './combine-notes';

const note = (title: string, content: string) => ({ id: title, title, content });

test.each([
  [
    'footnotes',
    ['a[^1] `[^1]`\n\n[^1]: x', 'b[^1]\n\n[^1]: y'],
    ['a[^1-1] `[^1]`\n\n[^1-1]: x', 'b[^2-1]\n\n[^2-1]: y'],
  ],
  ['a footnote of one note', ['a[^1]\n\n[^1]: x', 'b'], ['a[^1]\n\n[^1]: x', 'b']],
  ['a label that would be taken', ['[^1] [^1-1]', '[^1]'], ['[^1-1-1] [^1-1]', '[^2-1]']],
  [
    'addresses',
    ['[a][r], [r][] and [r]\n\n[r]: /1', '[r](x)\n\n[R]: /2'],
    ['[a][1-r], [r][1-r] and [r][1-r]\n\n[1-r]: /1', '[r](x)\n\n[2-R]: /2'],
  ],
  [
    'addresses of links whose words are code',
    ['[`one`] `[x]`\n\n[`one`]: /1', '[`two`] [`one`]\n\n[`two`]: /2\n[`one`]: /3'],
    ['[`one`][1-`one`] `[x]`\n\n[1-`one`]: /1', '[`two`] [`one`][2-`one`]\n\n[`two`]: /2\n[2-`one`]: /3'],
  ],
  ['byte order marks', ['\uFEFFa', '\uFEFFb'], ['a', 'b']],
  ['code that never ends', ['~~~~\na', 'b'], ['~~~~\na\n~~~~', 'b']],
])('%s stay with their note', (_case, [first = '', second = ''], [one, two]) => {
  // The first title must lose its spaces and line break, and the empty one must fall back to
  // `Untitled`.
  const combined = combineNotes([note(' A\n', first), note('', second)]);
  expect(combined).toBe(`## A\n\n${one}\n\n## Untitled\n\n${two}`);
});

test('front matter is shown, whatever it holds', () => {
  // The longest run inside has four backticks, so the fence gets five.
  expect(frontMatterAsYamlBlock('---\na: "````"\n---\n\n\nb')).toBe('`````yaml\na: "````"\n`````\n\nb');
  expect(frontMatterAsYamlBlock('---\n---\nb')).toBe('```yaml\n\n```\n\nb');
  // Without closing dashes there is no front matter, and the text stays as it is.
  expect(frontMatterAsYamlBlock('---\nb')).toBe('---\nb');
});

test('a copy without one of its sections is known', () => {
  const sources = [note('A', 'one'), note('B', 'two'), note('C', '')];
  const copy = combineNotes(sources);
  expect(unverifiedCombinedSources(copy.replace(/\n\n/g, '\n \n'), sources)).toEqual([]);
  // `note` uses the title as id, so `B` is the id of the source whose text changed.
  expect(unverifiedCombinedSources(copy.replace('two', 'too'), sources)).toEqual(['B']);
  expect(holdsSource('## A\n\nSee [\0\0\0\0\0][1-\0\0\0\0\0] there.', 'See [`one`] there.')).toBe(false);
});

test('only a recording that all share stays', () => {
  const [silent, first, other] = [null, 'a', 'b'].map((audioUrl) => ({ audioUrl, content: '' }));
  const spoken = { audioUrl: null, content: '<section data-quenvarlis-block="transcription">' };
  const audioOf = (...sources: unknown[]) => combinedAudio(sources as Parameters<typeof combinedAudio>[0]);
  expect(audioOf(silent)).toEqual({ audioUrl: null, mixed: false });
  // `spoken` has a transcription but no recording, so it adds no address, and `a` given twice
  // counts once.
  expect(audioOf(silent, first, spoken, first)).toEqual({ audioUrl: 'a', mixed: false });
  expect(audioOf(first, other)).toEqual({ audioUrl: null, mixed: true });
});
