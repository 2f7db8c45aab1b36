/** A transcript that the app delivers: with the turns of its speakers, or as plain text. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { fieldsOf, nonEmptyTextOr, numberFrom, oneOf, textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { insertPlainTranscriptBlock, insertTranscriptTurnsBlock } from '@/text/transcript/insert-block';
import type { GivenTurn } from '@/text/transcript/turns';

/** Resolves to true once the app keeps the note with the transcript. One that is there already isn't put in again. */
export function insertTranscript(view: EditorView, place: number, given: UnknownRecord): Promise<boolean> {
  const { turns } = given;
  const section = {
    label: nonEmptyTextOr(given['label'], ''),
    source: textOrNull(given['source']),
    blockId: textOrNull(given['blockId']),
  };
  return Array.isArray(turns) && turns.length > 0
    ? insertTranscriptTurnsBlock(view, place, { ...section, turns: turns.map(readTurn) })
    : insertPlainTranscriptBlock(view, place, { ...section, text: nonEmptyTextOr(given['text'], '') });
}

function readTurn(given: unknown): GivenTurn {
  const turn = fieldsOf(given);
  const text = (name: keyof GivenTurn) => textOrNull(turn[name]);
  const number = (name: keyof GivenTurn) => numberFrom(turn[name]) ?? null;
  return {
    speakerId: text('speakerId') ?? '',
    name: text('name') ?? '',
    ord: number('ord') ?? 1,
    audioSource: oneOf(['mic', 'system'], turn['audioSource'], null),
    turnId: text('turnId'),
    time: text('time') ?? '',
    text: text('text') ?? '',
    sourceText: text('sourceText'),
    translationText: text('translationText'),
    sourceLanguage: text('sourceLanguage'),
    targetLanguage: text('targetLanguage'),
    sourceRevision: number('sourceRevision'),
    translationEpoch: number('translationEpoch'),
    translationStatus: text('translationStatus'),
    start: number('start') ?? 0,
    end: number('end'),
  };
}
