/**
 * Gives the turns of a transcript their speakers, as the server told them apart from the sound. The transcript may have
 * been edited since: its words stay, and those that nobody can place stay in turns of their own, marked as unplaced.
 */
import { Fragment, type Node } from '@milkdown/kit/prose/model';
import { formatMsClock } from '@/domain/durations';
import { wordTokens } from '@/domain/sound/speaker-alignment';
import { attributesOf, isNode, type NoteAttributes } from '@/text/note-schema/note-types';
import { parseMeetingAudioMetadata } from '../meeting-audio';
import { transcriptTurnsText } from '../shots/timeline';
import { speakerChannel } from '../speaker-labels';
import { type SpeakerSegment, SpeakersUncertainError, speakerWordsFromSegments } from './speaker-words';
import { hasKeptVoice, matchTurns, numberVoices, type SpokenTurn } from './spoken-turns';
import { isTranslated, splitTurnContent } from './turn-words';
import { assignTurnVoices, isBrief, splitByPauses, type VoicePiece } from './voice-pieces';
import type { WordMatch } from './word-match';

/** A piece of a turn needs at least this share of its words heard to get a voice. */
const SMALLEST_SHARE = 0.8;

/** A new section in place of this one. Throws `SpeakersUncertainError` when the server's result can't be used. */
export function applySpeakerSeparation(
  section: Node,
  segments: readonly SpeakerSegment[],
  speakerWord: string,
  smallestShare = SMALLEST_SHARE,
): Node {
  const heard = speakerWordsFromSegments(segments);
  const { match, turns } = matchTurns(section, heard);
  if (turns.length === 0) throw new SpeakersUncertainError();
  const { baseline, source, meetingAudio } = attributesOf(section, 'transcription_block');
  const isUnedited = withoutBreaks(String(baseline)) === withoutBreaks(transcriptTurnsText(section));
  const voices: Voices = { match, numbers: numberVoices(turns, heard), smallestShare, speakerWord, source };

  const waiting = turns[Symbol.iterator]();
  const results = section.children.map((child) => {
    const turn = isNode(child, 'transcript_turn') ? waiting.next().value : undefined;
    if (!turn || hasKeptVoice(match, turn, voices.numbers)) return { nodes: [child], isPlaced: true };
    const parts = divideTurn(voices, turn, isUnedited || !isTranslated(child));
    const isPlaced = parts.every(({ piece }) => piece.speaker !== null);
    return { nodes: parts.map((_part, index) => turnOfPart(voices, turn, parts, index)), isPlaced };
  });

  const separated = section.copy(Fragment.from(results.flatMap(({ nodes }) => nodes)));
  const isTranslationSplit = results.some(({ nodes }) => nodes.length > 1 && nodes.every(isTranslated));
  const { separated: _separated, ...audio } = parseMeetingAudioMetadata(meetingAudio) ?? { sessions: [] };
  const attributes: Partial<NoteAttributes<'transcription_block'>> = {
    ...section.attrs,
    baseline: isTranslationSplit && isUnedited ? transcriptTurnsText(separated) : baseline,
    meetingAudio: { ...audio, ...(results.every(({ isPlaced }) => isPlaced) && { separated: true }) },
  };
  return section.type.create(attributes, separated.content, section.marks);
}

/** For comparing a transcript with what it said when it was new. */
export function withoutBreaks(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

interface Voices {
  readonly match: WordMatch;
  readonly numbers: ReadonlyMap<string, number>;
  readonly smallestShare: number;
  readonly speakerWord: string;
  /** Where the sound of the section came from. */
  readonly source: unknown;
}

interface TurnPart {
  readonly piece: VoicePiece;
  readonly content: Fragment;
}

/** The turn in as many parts as it has voices; as a whole, without a voice, when it can't be cut there. */
function divideTurn({ match, smallestShare }: Voices, turn: SpokenTurn, maySplit: boolean): TurnPart[] {
  const { node, span } = turn;
  const unplaced = [{ piece: UNPLACED, content: node.content }];
  const divideAt = (splitPoints: readonly number[]): TurnPart[] | null => {
    const pieces = assignTurnVoices(match, span, splitPoints, smallestShare);
    const cuts = pieces.map(({ from }) => from);
    const contents = pieces.length === 1 ? [node.content] : maySplit ? splitTurnContent(node, cuts) : null;
    return contents && pieces.map((piece, index) => ({ piece, content: contents[index] ?? Fragment.empty }));
  };

  const whole = divideAt([span.from]);
  const isPlaced = whole?.every(({ piece }) => piece.speaker !== null);
  const pauses = isPlaced ? [] : splitByPauses(match, span, isTranslated(node));
  const parts = (pauses.length > 1 ? divideAt(pauses) : null) ?? whole ?? unplaced;
  return isDoubtful(node, parts) ? unplaced : parts;
}

const UNPLACED: VoicePiece = { from: 0, speaker: null, confidence: 0, start: null, end: null };

/** A moment's voice isn't enough for a turn that couldn't be placed before. */
function isDoubtful(turn: Node, [first, ...others]: readonly TurnPart[]): boolean {
  const { speakerConfidence } = attributesOf(turn, 'transcript_turn');
  const wasUnplaced = typeof speakerConfidence === 'number' && speakerConfidence < 1;
  return wasUnplaced && others.length === 0 && first?.piece.speaker != null && isBrief(first.piece);
}

function turnOfPart(voices: Voices, { node, voice }: SpokenTurn, parts: readonly TurnPart[], index: number): Node {
  const part = parts[index];
  if (!part) return node;
  const { piece, content } = part;
  const isSplit = parts.length > 1;
  const { turnId, start, end } = attributesOf(node, 'transcript_turn');
  const own: TurnChange = {
    speakerConfidence: piece.confidence,
    turnId: isSplit && typeof turnId === 'string' ? `${turnId}:voice:${index + 1}` : turnId,
  };
  const number = piece.speaker === null ? undefined : voices.numbers.get(piece.speaker);
  if (number !== undefined) Object.assign(own, placedIn(voices, node, number, voice === number), timesOf(piece));
  else if (isSplit) {
    const [before, after] = [parts[index - 1]?.piece, parts[index + 1]?.piece];
    Object.assign(
      own,
      timesOf({ start: piece.start ?? before?.end ?? Number(start), end: piece.end ?? after?.start ?? end }),
    );
  }
  return node.type.create({ ...node.attrs, ...own }, content, node.marks);
}

type TurnChange = Partial<NoteAttributes<'transcript_turn'>>;

function timesOf({ start, end }: { readonly start: number | null; readonly end: unknown }): TurnChange {
  return { start: start ?? 0, end, time: formatMsClock((start ?? 0) * 1000) };
}

/** The attributes of a turn whose voice is known. With the same voice as before it keeps its name. */
function placedIn({ speakerWord, source }: Voices, turn: Node, voice: number, isSameVoice: boolean): TurnChange {
  const { name, audioSource, speakerId } = attributesOf(turn, 'transcript_turn');
  return {
    speakerId: `voice-${voice}`,
    ord: voice,
    me: false,
    name: isSameVoice ? name : `${speakerWord} ${voice}`,
    audioSource: source === 'system' ? (speakerChannel(String(speakerId)) ?? audioSource) : audioSource,
  };
}

/** How many words a transcript has, and how many of them have a voice. */
export function transcriptTurnStats(section: Node): { readonly placed: number; readonly total: number } {
  let placed = 0;
  let total = 0;
  for (const turn of section.children.filter((child) => isNode(child, 'transcript_turn'))) {
    const spoken = isTranslated(turn) ? turn.children.slice(1) : turn.children;
    const count = spoken.reduce(
      (sum, block) => sum + wordTokens(block.textBetween(0, block.content.size, ' ', ' ')).length,
      0,
    );
    total += count;
    if (turn.attrs.speakerConfidence === 1) placed += count;
  }
  return { placed, total };
}

/** Turns that were left without a voice when speakers were told apart. */
export function countUncertainSpeakerTurns(section: Node): number {
  return section.children.filter((child) => {
    const confidence = isNode(child, 'transcript_turn') ? child.attrs.speakerConfidence : null;
    return typeof confidence === 'number' && confidence < 1;
  }).length;
}
