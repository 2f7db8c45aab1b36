/** People who type in one note at the same time, each over a slow line: nobody's sentence is cut, and no word is lost or doubled. */
import { expect, test } from 'vitest';
import { randomFrom } from '@dev/testing/random';
import { mergeTexts } from './merge-texts';

interface Writer {
  readonly letter: string;
  text: string;
  /** The text of the server out of which the present one grew. */
  base: string;
  /** On its way to the server, with the text of the server out of which it grew. */
  sent: { readonly text: string; readonly base: string } | null;
  count: number;
}

const PLACES: Readonly<Record<string, readonly [text: string, before: (letter: string) => string]>> = {
  'an empty note': ['', () => ''],
  'the end of a line': ['The beans need water.', () => 'water.'],
  'two paragraphs': ['Here a.\n\nThere b.\n\nAnd c.', (letter) => `${letter}.`],
  'two cells': ['| a. | b. | c. |\n| - | - | - |\n| 1 | 2 | 3 |', (letter) => `${letter}.`],
  'items of a list': ['- Here a.\n- There b.\n- And c.', (letter) => `${letter}.`],
  'lines of code': ['```\na.\nb.\nc.\n```', (letter) => `${letter}.`],
};

/** Behind their last word, or where they begin. */
function typed({ letter, text, count }: Writer, before: string, key: string): string {
  const last = `${letter}${count}${letter}`;
  const at = count === 0 ? text.indexOf(before) + before.length : text.indexOf(last) + last.length;
  return text.slice(0, at) + key + text.slice(at);
}

test.each(Object.entries(PLACES))('three type in %s', (_, [start, beforeOf]) => {
  for (let seed = 1; seed <= 40; seed += 1) {
    const random = randomFrom(seed);
    let server = start;
    const writers = ['a', 'b', 'c'].map((letter): Writer => ({
      letter,
      text: start,
      base: start,
      sent: null,
      count: 0,
    }));
    const join = (base: string, theirs: string, ours: string) => {
      const joined = mergeTexts(base, theirs, ours);
      if (joined === null)
        throw new Error(`Seed ${seed}: not joined\n${JSON.stringify([base, theirs, ours], null, 1)}`);
      return joined;
    };
    const step = (writer: Writer, isTyping: boolean) => {
      if (isTyping && random(3) > 0) {
        const word = `${writer.letter}${writer.count + 1}${writer.letter}`;
        writer.text = typed(writer, beforeOf(writer.letter), writer.text === '' ? word : ` ${word}`);
        writer.count += 1;
      } else if (writer.sent) {
        const { text, base } = writer.sent;
        server = join(base, server, text);
        // What was typed meanwhile stands on the text that was sent.
        writer.text = join(text, server, writer.text);
        writer.base = server;
        writer.sent = null;
      } else if (writer.text !== writer.base || server !== writer.base) {
        writer.sent = { text: writer.text, base: writer.base };
      }
    };
    for (let round = 0; round < 60; round += 1) for (const writer of writers) step(writer, round < 30);
    for (const { letter, text, count } of writers) {
      expect(text, `seed ${seed}`).toBe(server);
      const words = server.match(new RegExp(`${letter}\\d+${letter}`, 'g'));
      expect(words, `seed ${seed}\n${server}`).toEqual(
        Array.from({ length: count }, (__, index) => `${letter}${index + 1}${letter}`),
      );
    }
    const cut = writers.filter(({ letter, count }) => {
      const [first, last] = [server.indexOf(`${letter}1${letter}`), server.indexOf(`${letter}${count}${letter}`)];
      return new RegExp(`[^${letter}\\d\\s][\\d]`).test(server.slice(first, last));
    });
    expect(cut, `seed ${seed}\n${server}`).toEqual([]);
  }
});
