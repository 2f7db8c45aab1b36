/**
 * The text of each speaker turn, kept while nobody changes the turn: a transcript is one block of thousands of turns, and
 * typing in one must not write them all again. Tags on lines of their own part a turn from whatever stands beside it, so
 * its text is the same wherever it stands.
 */
import type { Node, Schema } from '@milkdown/kit/prose/model';
import { isNode } from '@/text/note-schema/note-types';
import { withDefinitions } from './cutting/definitions';
import { keepsEmptyLines } from './empty-lines';
import { noteStyleKey } from './serializer-options';
import { blockText, isRecordingSuppressed, placeOf, registrationOf } from './source-record';

/** As they stand in the note that was read. */
const sources = new WeakMap<Node, string>();
const written = new WeakMap<Node, { readonly key: string; readonly text: string }>();

/** Remembers how the turns are written in a note that was just read. */
export function rememberTurnTexts(document: Node): void {
  for (const section of document.children) {
    const { record, block = 0 } = (isNode(section, 'transcription_block') && registrationOf(section)) || {};
    // Definitions are written behind a changed block, so the text of its turns must lack them.
    if (!record || record.blocks[block]?.definitions.length !== 0) continue;
    const sectionText = blockText(record, block);
    for (const turn of section.children) {
      const place = isNode(turn, 'transcript_turn') && placeOf(turn);
      const text = place ? sectionText.slice(place.start, place.end) : '';
      // Another note, into which the turn may be copied, has other definitions.
      if (place && withDefinitions(text, record.definitions) === text) sources.set(turn, text);
    }
  }
}

/** Answers what writes a turn, with `write` for those that have no text yet. */
export function turnWriter(schema: Schema, write: (turn: Node) => string): (turn: Node) => string {
  const key = `${noteStyleKey()} ${keepsEmptyLines(schema)}`;
  return (turn) => {
    const source = isRecordingSuppressed() ? undefined : sources.get(turn);
    if (source !== undefined) return source;
    const known = written.get(turn);
    if (known?.key === key) return known.text;
    const text = write(turn);
    written.set(turn, { key, text });
    return text;
  };
}
