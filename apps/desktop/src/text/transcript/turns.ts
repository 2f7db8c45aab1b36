/**
 * Makes speaker turns of what a recording or a file gave as segments: what one person says without a break is one turn.
 * `speaker` is the word for unnamed speakers in the language of the person.
 */
import { formatMsClock } from '@/domain/durations';
import { type AudioChannel, isPendingSpeaker, speakerChannel, speakerOrder } from './speaker-labels';

/** A segment as a file's or a link's transcription has it. Times are in seconds. */
export interface TranscriptSegment {
  readonly text: string;
  readonly start?: number | null;
  readonly end?: number | null;
  readonly speaker?: string | null;
  readonly words?: readonly { readonly text: string; readonly start: number; readonly end: number }[] | null;
}

/** A segment of a live recording. Times are in milliseconds. */
export interface LiveSegment {
  readonly id: string;
  readonly text: string;
  /** What was said, when `text` may be its translation. */
  readonly source_text?: string | null;
  readonly translated_text?: string | null;
  readonly speaker?: string | null;
  /** 0 is the microphone, 1 what the computer plays. */
  readonly channel?: number | null;
  readonly start_ms?: number | null;
  readonly end_ms?: number | null;
  readonly created_at?: string | null;
  /** The speaker's turn that holds it, as a number that grows over all connections. */
  readonly turn_order?: number | null;
  /** Of the stream. */
  readonly segment_id?: string | null;
  /** Later changes name it by this, or by `id` without it. */
  readonly turn_id?: string | null;
  readonly source_language?: string | null;
  readonly target_language?: string | null;
  readonly source_revision?: number | null;
  readonly translation_epoch?: number | null;
  readonly translation_status?: string | null;
  readonly translation_error?: string | null;
  readonly translation_id?: string | null;
  readonly translated_at?: string | null;
}

/** Times are in seconds. Turns of a file have neither channels nor ends nor translations. */
export interface TranscriptTurn {
  /** Empty for a turn whose speaker isn't known. */
  readonly speakerId: string;
  readonly name: string;
  readonly canRename?: boolean;
  /** The speaker's place in the order in which they first speak, from 1. */
  readonly ord: number;
  readonly audioSource?: AudioChannel | null;
  readonly id?: string;
  readonly turnId?: string | null;
  /** The start as "m:ss". */
  readonly time: string;
  /** The translation when there is one, else what was said. */
  readonly text: string;
  readonly sourceText?: string | null;
  readonly translationText?: string | null;
  readonly sourceLanguage?: string | null;
  readonly targetLanguage?: string | null;
  readonly sourceRevision?: number | null;
  readonly translationEpoch?: number | null;
  readonly translationStatus?: string | null;
  /** The ids of all segments in the turn. */
  readonly ledgerTurnIds?: readonly string[];
  readonly start: number;
  readonly end?: number | null;
}

/** The phone app makes turns, too, and leaves out what it doesn't know. */
export type GivenTurn = Partial<TranscriptTurn>;

interface LiveTurnOptions {
  /** When the recording began, in milliseconds since the epoch. */
  readonly startedAt: number | null;
  /** Names that the person gave, by the speakers' labels. */
  readonly renames: ReadonlyMap<string, string>;
  readonly speaker: string;
  /** Moments at which a new turn begins in any case, such as that of a screenshot. */
  readonly breaksMs?: readonly number[];
}

/** What follows a speech of nobody known within this time belongs to it, until it is as long as a paragraph. */
const LONGEST_PAUSE_MS = 3000;
const LONGEST_UNNAMED_TURN = 700;

interface Speech {
  readonly segment: LiveSegment;
  readonly speakerId: string;
  readonly channel: AudioChannel | undefined;
  readonly said: string;
  readonly startMs: number;
}

export function buildTranscriptTurns(segments: readonly LiveSegment[], options: LiveTurnOptions): TranscriptTurn[] {
  const speeches = segments
    .map((segment) => speechOf(segment, options.startedAt))
    .filter(({ said }) => said !== '')
    .sort((a, b) => a.startMs - b.startMs);
  const order = speakerOrder(speeches.map(({ speakerId }) => speakerId).filter((speakerId) => speakerId !== ''));

  const turns: Speech[][] = [];
  let length = 0;
  let previousStart = -Infinity;
  let latestEnd = 0;
  for (const speech of speeches) {
    const { startMs, said } = speech;
    const isBroken = options.breaksMs?.some((at) => at > previousStart && at <= startMs) ?? false;
    const isClose = startMs - latestEnd < LONGEST_PAUSE_MS && length < LONGEST_UNNAMED_TURN;
    const turn = turns.at(-1);
    if (turn?.[0] && !isBroken && isSameVoice(turn[0], speech) && (speech.speakerId !== '' || isClose)) {
      turn.push(speech);
      length += said.length + 1;
    } else {
      turns.push([speech]);
      length = said.length;
    }
    previousStart = startMs;
    latestEnd = Math.max(latestEnd, endMsOf(speech));
  }
  return turns.map((turn) => turnOf(turn, order, options));
}

function speechOf(segment: LiveSegment, startedAt: number | null): Speech {
  const label = segment.speaker?.trim() ?? '';
  const channel = segment.channel === 1 ? 'system' : segment.channel === 0 ? 'mic' : speakerChannel(label);
  return {
    segment,
    speakerId: isPendingSpeaker(label) ? '' : label,
    channel,
    said: (segment.source_text || segment.text).trim(),
    startMs: segmentStartMs(segment, startedAt),
  };
}

function segmentStartMs({ start_ms: start, created_at: created }: LiveSegment, startedAt: number | null): number {
  if (isTime(start)) return Math.max(0, start);
  const time = startedAt === null ? Number.NaN : Date.parse(created ?? '') - startedAt;
  return time > 0 ? time : 0;
}

function isTime(value: unknown): value is number {
  return Number.isFinite(value);
}

function endMsOf({ segment, startMs }: Speech): number {
  return isTime(segment.end_ms) ? segment.end_ms : startMs;
}

function isSameVoice(a: Speech, b: Speech): boolean {
  return (
    a.channel === b.channel &&
    a.speakerId === b.speakerId &&
    (a.segment.target_language ?? '') === (b.segment.target_language ?? '') &&
    (a.segment.translation_epoch ?? 1) === (b.segment.translation_epoch ?? 1)
  );
}

function turnOf(speeches: readonly Speech[], order: readonly string[], options: LiveTurnOptions): TranscriptTurn {
  const [first, last] = [speeches[0], speeches.at(-1)];
  if (!first || !last) throw new Error('A turn has at least one speech.');
  const { segment, speakerId, channel, startMs } = first;
  const sourceText = speeches.map(({ said }) => said).join(' ');
  const translationText = speeches
    .map((speech) => speech.segment.translated_text?.trim() ?? '')
    .filter((text) => text !== '')
    .join(' ');
  const ids = speeches.map((speech) => speech.segment.turn_id || speech.segment.id);
  const ord = speakerId === '' ? 1 : order.indexOf(speakerId) + 1;
  return {
    speakerId,
    name: speakerId === '' ? '' : (options.renames.get(speakerId) ?? `${options.speaker} ${ord}`),
    canRename: speakerId !== '',
    ord,
    audioSource: channel,
    id: ids[0],
    turnId: ids[0],
    time: formatMsClock(startMs),
    text: translationText || sourceText,
    sourceText,
    translationText: translationText || undefined,
    sourceLanguage: segment.source_language,
    targetLanguage: segment.target_language,
    sourceRevision: Math.max(...speeches.map((speech) => speech.segment.source_revision ?? 1)),
    translationEpoch: segment.translation_epoch ?? 1,
    translationStatus: last.segment.translation_status,
    ledgerTurnIds: ids,
    start: startMs / 1000,
    end: isTime(last.segment.end_ms) ? last.segment.end_ms / 1000 : undefined,
  };
}

/** For a finished meeting: speakers that were never decided are known by their channel alone. */
export function dropChannelSpeakers(segments: readonly LiveSegment[]): LiveSegment[] {
  return segments.map((segment) => {
    const { speaker, ...rest } = segment;
    if (!speaker || !isPendingSpeaker(speaker)) return segment;
    const channel = speakerChannel(speaker);
    return { ...rest, channel: rest.channel ?? (channel && (channel === 'system' ? 1 : 0)) };
  });
}

interface FileTurnOptions {
  readonly speaker: string;
}

/** The segments of a file come in their order. */
export function buildFileTranscriptTurns(
  segments: readonly TranscriptSegment[],
  { speaker: word }: FileTurnOptions,
): TranscriptTurn[] {
  const spoken = segments.filter(({ text }) => text.trim() !== '');
  const labelOf = ({ speaker }: TranscriptSegment) => speaker?.trim() || '0';
  const order = speakerOrder(spoken.map(labelOf));
  const turns: (TranscriptTurn & { readonly texts: string[] })[] = [];
  for (const segment of spoken) {
    const [speakerId, text, last] = [labelOf(segment), segment.text.trim(), turns.at(-1)];
    if (last?.speakerId === speakerId) {
      last.texts.push(text);
      continue;
    }
    const start = Math.max(0, segment.start ?? 0);
    const ord = Math.max(1, order.indexOf(speakerId) + 1);
    const time = formatMsClock(start * 1000);
    turns.push({ speakerId, ord, name: `${word} ${ord}`, time, text, start, texts: [text] });
  }
  return turns.map(({ texts, ...turn }) => ({ ...turn, text: texts.join(' ') }));
}

/** The turns of a file's transcript; none when speakers weren't asked for, or none was told apart. */
export function diarizedTranscriptTurns(
  segments: readonly TranscriptSegment[] | null | undefined,
  isDiarized: boolean,
  options: FileTurnOptions,
): TranscriptTurn[] {
  const hasSpeakers = isDiarized && segments?.some(({ speaker }) => speaker?.trim());
  return segments && hasSpeakers ? buildFileTranscriptTurns(segments, options) : [];
}

/** All that a transcript says when it is new, in one line. Later edits are measured against it. */
export function transcriptBaseline(turns: readonly GivenTurn[]): string {
  return turns
    .flatMap(({ translationText, sourceText, text }) => [translationText, sourceText || text])
    .filter(Boolean)
    .join(' ')
    .trim();
}
