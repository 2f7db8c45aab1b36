/**
 * Writes a transcript as it stands in the text of a note: a section of HTML whose turns hold ordinary paragraphs. Words
 * that look like Markdown or HTML are read back as the words that they are.
 */
import { type TranscriptionProvenance, transcriptSourceKind } from '@/domain/sound/transcription-provenance';
import { openingTag } from '../note-text/html-code';
import { markdownTextLine } from '../note-text/markdown-text';
import type { MeetingAudioMetadata } from './meeting-audio';
import type { MeetingShotText } from './shots/extract-markdown';
import { wholeMs } from './shots/marker';
import { interleaveShotsByTime } from './shots/timeline';
import type { GivenTurn } from './turns';

export interface TranscriptSectionInput {
  /** The caption, in the words that people read. */
  readonly label: string;
  /** "audio" for a file, "link", or "mic" and "system" for what was recorded here. */
  readonly source?: string | null;
  readonly blockId?: string | null;
  readonly provenance?: TranscriptionProvenance | null;
  readonly meetingAudio?: MeetingAudioMetadata | null;
}

export interface TurnSectionInput extends TranscriptSectionInput {
  readonly turns: readonly GivenTurn[];
  /** Screenshots of the meeting, which stand among the turns by their time. */
  readonly shots?: readonly MeetingShotText[] | null;
}

export interface PlainSectionInput extends TranscriptSectionInput {
  readonly text: string;
}

export function buildTranscriptSectionHtml({ turns, shots, meetingAudio, ...section }: TurnSectionInput): string {
  const opening = sectionTag(section, {
    'data-meeting-audio': meetingAudio ? JSON.stringify(meetingAudio) : null,
    'data-bilingual': turns.some(hasTranslation) ? 'true' : null,
  });
  const written = turns.map((turn) => ({ ms: wholeMs(Number(turn.start) * 1000), markdown: turnHtml(turn) }));
  const items = interleaveShotsByTime(
    written,
    ({ ms }) => ms,
    shots ?? [],
    ({ atMs, markdown }) => [{ ms: atMs, markdown }],
  );
  return [opening, items.map(({ markdown }) => markdown).join('\n\n'), '</section>'].join('\n\n');
}

export function buildPlainTranscriptSectionHtml({ text, ...section }: PlainSectionInput): string {
  return [sectionTag(section), spokenText(text), '</section>'].join('\n\n');
}

function sectionTag(
  { label, source, blockId, provenance }: TranscriptSectionInput,
  more: Readonly<Record<string, string | null>> = {},
): string {
  return openingTag('section', {
    class: 'qv-transcription-block',
    'data-quenvarlis-block': 'transcription',
    'data-source': transcriptSourceKind(source, provenance),
    'data-label': label,
    'data-block-id': blockId || null,
    'data-provenance': provenance ? JSON.stringify(provenance) : null,
    ...more,
  });
}

export function hasTranslation({ translationText }: GivenTurn): boolean {
  return Boolean(translationText);
}

function turnHtml(turn: GivenTurn): string {
  const opening = openingTag('div', {
    class: 'qv-turn',
    'data-quenvarlis-block': 'turn',
    'data-speaker': turn.speakerId ?? '',
    'data-audio-source': turn.audioSource || null,
    'data-name': turn.name ?? '',
    'data-time': turn.time ?? '',
    'data-ord': String(turn.ord ?? 1),
    'data-me': 'false',
    'data-start': String(turn.start ?? 0),
    'data-end': turn.end == null ? null : String(turn.end),
    'data-turn-id': turn.turnId ?? '',
    'data-source-language': turn.sourceLanguage ?? '',
    'data-target-language': turn.targetLanguage ?? '',
    'data-source-revision': String(turn.sourceRevision ?? 1),
    'data-translation-epoch': String(turn.translationEpoch ?? 1),
    'data-translation-status': turn.translationStatus || 'not_requested',
    'data-bilingual': String(hasTranslation(turn)),
  });
  const said = turn.sourceText || turn.text || '';
  // A line break inside of one of the two would make them three paragraphs.
  const texts = turn.translationText ? [turn.translationText, said].map(oneLine) : [said];
  return [opening, ...texts.map(spokenText), '</div>'].join('\n\n');
}

export function oneLine(text: string): string {
  return text.replace(/(?<!\s)\s*[\r\n]\s*/g, ' ');
}

/** Stand for the signs that become references, for Markdown would escape the references' own. */
const STAND_INS: Readonly<Record<string, string>> = { '&': '\ufdd0', '<': '\ufdd1', '>': '\ufdd2' };
const REFERENCES: Readonly<Record<string, string>> = { '\ufdd0': '&amp;', '\ufdd1': '&lt;', '\ufdd2': '&gt;' };

function spokenText(text: string): string {
  return text
    .replace(/[\ufdd0-\ufdd2]/g, '')
    .replace(/[&<>]/g, (sign) => STAND_INS[sign] ?? sign)
    .split(/\r\n?|\n/)
    .map((line) => (line.trim() === '' ? '' : markdownTextLine(line)))
    .join('\n')
    .replace(/(?<!\\)(\\*)([\ufdd0-\ufdd2])/g, (_written, before: string, standIn: string) => {
      // A backslash that counted as one before a letter would escape the reference.
      return before + (before.length % 2 === 1 ? '\\' : '') + REFERENCES[standIn];
    });
}
