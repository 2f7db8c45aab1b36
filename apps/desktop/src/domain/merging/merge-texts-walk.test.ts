/** People who type in one note at the same time, each over a slow line: nobody's sentence is cut, and no word is lost or doubled. */
import { expect, test } from 'vitest';
import { randomFrom } from '@dev/testing/random';
import { mergeTexts } from './merge-texts';

interface Writer {
  readonly name: string;
  /** Still to be typed. */
  readonly words: string[];
  written: string;
  text: string;
  /** The text of the server out of which the present one grew. */
  base: string;
  /** On its way to the server, with the text of the server out of which it grew. */
  sent: { readonly text: string; readonly base: string } | null;
}

const PLACES: Readonly<Record<string, readonly [text: string, before: (name: string) => string]>> = {
  'an empty note': ['', () => ''],
  'the end of a line': ['The beans need water.', () => 'water.'],
  'two paragraphs': ['Here a.\n\nThere b.\n\nAnd c.', (name) => `${name}.`],
  'two cells': ['| a. | b. | c. |\n| - | - | - |\n| 1 | 2 | 3 |', (name) => `${name}.`],
  'items of a list': ['- Here a.\n- There b.\n- And c.', (name) => `${name}.`],
  'lines of code': ['```\na.\nb.\nc.\n```', (name) => `${name}.`],
};

/** The second ones have much in common, as people's words do. */
const WORDS: readonly ((name: string) => string)[] = [
  (name) => Array.from({ length: 25 }, (_, index) => `${name}${index + 1}${name}`).join(' '),
  (name) =>
    ({
      a: 'Ana says that the soil for the beds will come in the morning. We have to clear the way to the garden for it.',
      b: 'Ben has to go to the dentist in the morning. He will be back for the lunch that we have in the garden.',
      c: 'Who has the key to the shed? It was on the shelf in the hall, and the tools that we need are in there.',
    })[name] ?? '',
];

function type(writer: Writer, before: string): void {
  const { text, words, written } = writer;
  const word = words.shift();
  if (word === undefined) return;
  const place = written === '' ? text.indexOf(before) + before.length : text.indexOf(written) + written.length;
  const key = text === '' ? word : ` ${word}`;
  writer.text = text.slice(0, place) + key + text.slice(place);
  writer.written = `${written} ${word}`.trim();
}

test.each(
  Object.entries(PLACES).flatMap(([name, place]) => WORDS.map((wordsOf, kind) => ({ name, place, wordsOf, kind }))),
)('three type in $name (words $kind)', ({ place: [start, beforeOf], wordsOf }) => {
  for (let seed = 1; seed <= 40; seed += 1) {
    const random = randomFrom(seed);
    let server = start;
    const writers = ['a', 'b', 'c'].map((name): Writer => ({
      name,
      words: wordsOf(name).split(' '),
      written: '',
      text: start,
      base: start,
      sent: null,
    }));
    const join = (base: string, theirs: string, ours: string) => {
      const joined = mergeTexts(base, theirs, ours);
      const texts = JSON.stringify([base, theirs, ours, joined], null, 1);
      if (joined === null) throw new Error(`Seed ${seed}: not joined\n${texts}`);
      for (const { written, name } of writers) {
        const isThere = [theirs, ours].some((text) => text.includes(written));
        if (isThere && joined.split(written).length !== 2 && written !== '')
          throw new Error(`Seed ${seed}: ${name} was cut\n${texts}`);
      }
      return joined;
    };
    const step = (writer: Writer, isTyping: boolean) => {
      if (isTyping && random(3) > 0) {
        type(writer, beforeOf(writer.name));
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
    for (const { text, written } of writers) {
      expect(text, `seed ${seed}`).toBe(server);
      expect(server.split(written), `seed ${seed}`).toHaveLength(2);
    }
  }
});
