/*
 * Checks on a small schema of its own which ranges count as touching a transcript: those that
 * cross an edge of a section or turn.
 */
import { Schema } from '@milkdown/kit/prose/model';
import { expect, test } from 'vitest';
import { touchesTranscriptBlocks } from './touches-transcript';

const schema = new Schema({
  nodes: {
    doc: { content: 'block+' },
    text: {},
    paragraph: { content: 'text*', group: 'block' },
    transcription_block: { content: 'block+', group: 'block' },
    transcript_turn: { content: 'paragraph+', group: 'block' },
  },
});
const paragraph = (words: string) => schema.node('paragraph', null, schema.text(words));
const turn = (words: string) => schema.node('transcript_turn', null, paragraph(words));
const section = schema.node('transcription_block', null, [turn('abc'), turn('def')]);
const doc = schema.node('doc', null, [paragraph('xy'), section, paragraph('z')]);

// The section spans 4 to 20 and its first turn 5 to 12. The range 7 to 10 lies within both, while
// 8 to 15 leaves the first turn.
test.each([
  ['words above it', 1, 3, false],
  ['from above into it', 2, 9, true],
  ['words of one turn', 7, 10, false],
  ['words of two turns', 8, 15, true],
  ['all of it, and more', 0, doc.content.size, true],
  ['words below it', 21, 22, false],
])('%s', (_case, from, to, touches) => {
  expect(touchesTranscriptBlocks(doc, from, to)).toBe(touches);
});
