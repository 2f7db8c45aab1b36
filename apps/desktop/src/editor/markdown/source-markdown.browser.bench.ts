/** What a note of a million characters costs beside the framework's own parser and serializer. */
import { longNote } from '@dev/testing/long-note';
import { noteMarkdown } from '@dev/testing/markdown';
import { commonmark } from '@milkdown/kit/preset/commonmark';
import { gfm } from '@milkdown/kit/preset/gfm';
import { Fragment } from '@milkdown/kit/prose/model';
import { EditorState } from '@milkdown/kit/prose/state';
import { bench, describe } from 'vitest';
import { noteMarks } from '@/text/note-schema/note-types';
import { buildTranscriptSectionHtml } from '@/text/transcript/section-markdown';
import { rememberLastSourceRecord } from './source-record';

const text = longNote(1_000_000);

const ours = await noteMarkdown();
/**
 * The same harness with nothing but the framework's presets, as the measure to compare with.
 */
const framework = await noteMarkdown([...commonmark, ...gfm]);
/**
 * With no minimum time the count decides: one run to warm up, then five that are measured.
 */
const few = { iterations: 5, time: 0, warmupIterations: 1, warmupTime: 0 };

describe('open a note of 1,000,000 characters', () => {
  bench('as the framework parses it', () => void framework.parse(text), few);
  bench('with its source recorded', () => void ours.parse(text), few);
});

describe('write it after an edit', () => {
  const whole = framework.parse(text);
  let note = ours.parse(text);
  // The last paragraph in the first half of the blocks, so there is unchanged text on both sides
  // of the edit.
  const middle = note.children.slice(0, note.childCount / 2).findLastIndex((block) => block.type.name === 'paragraph');
  // The sum starts at 1 to step inside the paragraph: blocks of sizes 7 and 5 before it give 13,
  // the place before its first letter.
  const position = note.children.slice(0, middle).reduce((size, block) => size + block.nodeSize, 1);
  bench('as the framework does', () => void framework.write(whole), few);
  bench(
    'only what changed',
    () => {
      // Each run edits the result of the one before, so the paragraph is a new node every time and
      // no remembered text answers for it.
      note = EditorState.create({ doc: note }).tr.insertText('x', position).doc;
      ours.write(note);
    },
    few,
  );
});

describe('16,000 lines that all say the same', () => {
  const note = ours.parse(`${'the same words '.repeat(4)}\n\n`.repeat(16_000));
  const bold = noteMarks(note.type).strong.create();
  const lines = note.children.map((line) => line.copy(Fragment.from(line.firstChild?.mark([bold]))));
  bench(
    'write them once all are bold',
    () => {
      // All describe bodies run before the first bench, and the transcript's note is parsed last,
      // so this note has to be named again.
      rememberLastSourceRecord(note);
      // What was written once is known, so the lines are new ones each time.
      ours.write(note.copy(Fragment.from(lines.map((line) => line.copy(line.content)))));
    },
    few,
  );
});

/** A transcript is one block, and must cost no more than as many paragraphs do. */
describe('a transcript of 2,000 turns', () => {
  const words = 'The path follows the old river bed, and climbs towards the mill. ';
  const turns = Array.from({ length: 2_000 }, (_, index) => ({ text: `${words.repeat(3)}${index}`, start: index }));
  const section = buildTranscriptSectionHtml({ label: 'Talk', turns });
  let note = ours.parse(`Before\n\n${section}\n`);
  bench(
    'write it after an edit, with a new line beside it',
    () => {
      const { tr } = EditorState.create({ doc: note });
      const line = note.type.schema.node('paragraph', null, note.type.schema.text('new'));
      // The size is read after the "x" went in, so the line lands at the very end. Position 10,000
      // lies within the transcript, as the paragraph before it is short.
      note = tr.insertText('x', 10_000).insert(tr.doc.content.size, line).doc;
      ours.write(note);
    },
    few,
  );
});
