/** Notes as strangers write them: blocks of every kind in many spellings. The same seed gives the same notes. */
import fc from 'fast-check';

/**
 * The two words inside are still placeholders, numbered later with the rest of the note. The empty
 * lines around them end the HTML block, so that Markdown reads them as a paragraph.
 */
const turn = (second: number) =>
  `<div class="qv-turn" data-quenvarlis-block="turn" data-name="Ana" data-time="${second}" data-start="${second}">\n\n@ @\n\n</div>`;

/** "@" becomes a word that stands nowhere else. */
const block = fc.constantFrom(
  '@ @ @',
  '@ @\n@ @\n@ @',
  'İ@ 🌧 @ İİ',
  'שלום @ עולם @',
  '## @ ##',
  '@\n===',
  '@\n@\n---',
  '---',
  '- @\n- @\n- @',
  '* @\n\n  * @\n    @\n\n* @',
  '1) @\n\n   @\n2) @',
  '- @\n    - @\n    - @',
  '- [ ] @\n  @\n- [x] @',
  '> @\n> @\n>\n> - @',
  '> @\n@',
  '> ```\n> @\n> # @\n> ```\n> @',
  '- ```\n  @\n  ```\n- @',
  '```js\n@\n\n# @\n```',
  '~~~\n```\n@\n~~~',
  '    @\n\n    @',
  '| @ | @ |\n| --- | :-: |\n| @ | @ |\n| @ | @ |',
  '| @ |\n| --- |\n@ @',
  'See [@][ref] and[^1] @',
  '[ref]: /@ "@"',
  '[^1]: @\n\n    @',
  '`@ <b>` @ **@ @** and <u>@ @</u>',
  '<!-- @\n\n@ -->',
  '<div align="center">\n@ @\n</div>',
  '<pre>\n@\n\n# @\n</pre>',
  '<details class="qv-toggle" data-quenvarlis-block="toggle" data-collapsed="false">\n\n@\n\n@\n\n</details>',
  '<div data-qv-collapsed="true" data-qv-fold="1">\n\n## @\n\n</div>\n\n@ @',
  '> [!tip] @\n> @ @',
  `<section class="qv-transcription-block" data-quenvarlis-block="transcription" data-block-id="tx" data-baseline="a">\n\n${turn(3)}\n\n${turn(70)}\n\n</section>`,
  '<section class="qv-transcription-block" data-quenvarlis-block="transcription">\n\n@ @ @\n\n@ @\n\n</section>',
  '[[quenvarlis:note:1|@ \\[@\\]]] @',
);

/**
 * The empty head stands three times among five, so about three notes in five begin without one.
 */
const head = fc.constantFrom(
  '',
  '',
  '',
  '---\ntags: [a]\n---\n',
  '<!--qv-text font=serif size=large spacing=normal-->\n\n',
);

const note = fc
  .record({
    head,
    blocks: fc.array(block, { minLength: 1, maxLength: 8 }),
    gap: fc.constantFrom('\n\n', '\n\n', '\n\n\n', '\r\n\r\n'),
    end: fc.constantFrom('', '\n'),
  })
  .map(({ head: first, blocks, gap, end }) => {
    // Counts anew for each note, so both notes of a pair number their words from w1w.
    let count = 0;
    // The closing "w" keeps one word from being found inside another: w1w is no part of w12w, as
    // w1 would be.
    const text = blocks.join(gap.replace(/\r/g, '')).replace(/@/g, () => `w${(count += 1)}w`) + end;
    const whole = first + text;
    // Comes last, so that the line ends inside the head and the blocks change as well and no note
    // mixes both kinds.
    return gap.startsWith('\r') ? whole.replace(/\n/g, '\r\n') : whole;
  });

export interface MixedNote {
  readonly text: string;
  /** Another one. */
  readonly other: string;
  /** A part of the note: its first word, and how many more. */
  readonly from: number;
  readonly count: number;
}

export function mixedNotes(howMany: number, seed: number): MixedNote[] {
  // The start is drawn from 0 to 40 without regard to the note's length; passageOf brings it into
  // range.
  return fc.sample(fc.record({ text: note, other: note, from: fc.nat(40), count: fc.nat(6) }), {
    numRuns: howMany,
    seed,
  });
}

/** Quotes around such a part. */
export function passageOf(text: string, from: number, count: number) {
  // A note of nothing but "---" has no words. The one empty string keeps the remainder below from
  // dividing by zero, and both quotes are then empty.
  const words = text.match(/w\d+w/g) ?? [''];
  const first = from % words.length;
  // With five words, from 12 and count 6, the passage begins at index 2 and is cut off at index 4:
  // w3w to w5w.
  return { fromText: words[first] ?? '', toText: words[Math.min(words.length - 1, first + count)] ?? '' };
}
