/** Makes a transcript as blocks of a document, for a note that is open. */
import type { Node, Schema } from '@milkdown/kit/prose/model';
import type { EditorView } from '@milkdown/kit/prose/view';
import { findWrapping } from '@milkdown/kit/prose/transform';
import { transcriptSourceKind } from '@/domain/sound/transcription-provenance';
import { reportError } from '@/foundation/failures/report-error';
import { isNode, type NoteAttributes, noteTypes } from '@/text/note-schema/note-types';
import {
  hasTranslation,
  oneLine,
  type PlainSectionInput,
  type TranscriptSectionInput,
  type TurnSectionInput,
} from './section-markdown';
import { type GivenTurn, transcriptBaseline } from './turns';

/** Null without turns, unless there are gaps whose text is still to come. */
export function buildTranscriptBlockNode(schema: Schema, section: TurnSectionInput): Node | null {
  const { turns, meetingAudio } = section;
  if (turns.length === 0 && !meetingAudio?.missingGaps?.length) return null;
  const texts = { baseline: transcriptBaseline(turns), bilingual: turns.some(hasTranslation) };
  // The blocks are made in a callback, so that a turn which the schema refuses fails inside the
  // try of `buildSection`. A section with gaps alone holds one empty paragraph, which the merge of
  // recovered turns drops.
  return buildSection(schema, section, { ...texts, meetingAudio: meetingAudio ?? null }, () =>
    turns.length > 0 ? turns.map((turn) => createTranscriptTurnNode(schema, turn)) : [paragraphOf(schema, '')],
  );
}

/** Null without any text. */
export function buildPlainTranscriptBlockNode(schema: Schema, section: PlainSectionInput): Node | null {
  // Line ends become plain line feeds first, or the split below would miss an empty line written
  // as "\r\n\r\n".
  const text = section.text.replace(/\r\n?/g, '\n').trim();
  if (text === '') return null;
  // Two or more line breaks in a row part paragraphs, while a single one stays inside as a hard
  // break: "a\nb\n\nc" gives two paragraphs, the first of two lines.
  return buildSection(schema, section, { baseline: text, meetingAudio: section.meetingAudio ?? null }, () =>
    text.split(/\n{2,}/).map((paragraph) => paragraphOf(schema, paragraph.trim())),
  );
}

function buildSection(
  schema: Schema,
  { source, provenance, blockId, label }: TranscriptSectionInput,
  more: Partial<NoteAttributes<'transcription_block'>>,
  makeBlocks: () => Node[],
): Node | null {
  const attributes: Partial<NoteAttributes<'transcription_block'>> = {
    source: transcriptSourceKind(source, provenance),
    blockId: blockId || null,
    label,
    provenance: provenance ?? null,
    ...more,
  };
  try {
    // `createChecked` throws where the content doesn't fit the schema, while `create` would let a
    // broken section into the note. The caller gets null then, and the error is reported.
    return noteTypes({ schema }).transcription_block.createChecked(attributes, makeBlocks());
  } catch (error) {
    reportError('transcript.build', error);
    return null;
  }
}

/**
 * Throws when the schema refuses the content. `buildSection` catches that, but a caller who uses
 * this directly has to expect it.
 */
export function createTranscriptTurnNode(schema: Schema, turn: GivenTurn): Node {
  const attributes: Partial<NoteAttributes<'transcript_turn'>> = {
    speakerId: turn.speakerId ?? '',
    name: turn.name ?? '',
    time: turn.time ?? '',
    ord: turn.ord ?? 1,
    me: false,
    start: turn.start ?? 0,
    end: turn.end ?? null,
    audioSource: turn.audioSource || null,
    turnId: turn.turnId || null,
    sourceLanguage: turn.sourceLanguage || null,
    targetLanguage: turn.targetLanguage || null,
    sourceRevision: turn.sourceRevision ?? 1,
    translationEpoch: turn.translationEpoch ?? 1,
    translationStatus: turn.translationStatus || 'not_requested',
    bilingual: hasTranslation(turn),
  };
  // An empty source text counts as missing here, so the plain text takes its place.
  const said = turn.sourceText || turn.text || '';
  // The translation comes first and what was said second, the same order as in the written HTML.
  const texts = turn.translationText ? [turn.translationText, said] : [said];
  // Each text must stay one line, as it does in the HTML of a translated turn: "a \n b" becomes "a
  // b".
  const paragraphs = texts.map((text) => paragraphOf(schema, oneLine(text)));
  return noteTypes({ schema }).transcript_turn.createChecked(attributes, paragraphs);
}

/**
 * A text node can't be empty in ProseMirror, so an empty line adds only its break, and an empty
 * text gives a paragraph without children.
 */
function paragraphOf(schema: Schema, text: string): Node {
  const { paragraph, hardbreak } = noteTypes({ schema });
  const lines = text
    .split('\n')
    .flatMap((line, index) => [
      ...(index > 0 ? [hardbreak.create({ isInline: true })] : []),
      ...(line === '' ? [] : [schema.text(line)]),
    ]);
  return paragraph.create(null, lines);
}

interface SpeakerWord {
  readonly speaker: string;
}

/** Makes the selected blocks a turn of a new speaker, who may have a name. Answers false where they can't be one. */
export function wrapSelectionInTurn(
  { state, dispatch }: EditorView,
  { speaker, name }: SpeakerWord & { readonly name?: string },
): boolean {
  const range = state.selection.$from.blockRange(state.selection.$to);
  // A selection inside a single turn has that turn as its parent, and a turn isn't put into
  // another.
  if (!range || isNode(range.parent, 'transcript_turn')) return false;
  // Takes the highest number in the whole document and not the count of turns: with 1 and 3 there,
  // the new one gets 4, where counting would give 3 again. Text blocks aren't entered, as no turn
  // lies within one.
  let highest = 0;
  state.doc.descendants((node) => {
    if (isNode(node, 'transcript_turn')) highest = Math.max(highest, Number(node.attrs.ord));
    return !node.isTextblock;
  });
  const ord = highest + 1;
  const attributes: Partial<NoteAttributes<'transcript_turn'>> = {
    speakerId: `manual-${ord}`,
    name: name ?? `${speaker} ${ord}`,
    ord,
  };
  // Null where the schema allows no turn around these blocks. Nothing has been dispatched by then,
  // so the note stays as it was.
  const wrapping = findWrapping(range, noteTypes(state).transcript_turn, attributes);
  if (!wrapping) return false;
  dispatch(state.tr.wrap(range, wrapping));
  return true;
}
