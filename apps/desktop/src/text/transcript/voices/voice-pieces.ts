/**
 * Decides which voice spoke a turn, or each piece of it. A piece gets a voice only where nearly all of its words were
 * heard, without a pause, and the change to the next voice is certain; else it stays unplaced.
 */
import {
  areChangesCertain,
  areEdgesCertain,
  isWithinOneVoice,
  type MatchedWord,
  matchedWords,
  type WordMatch,
  type WordSpan,
} from './word-match';

export interface VoicePiece {
  /** Where the piece begins in the content of its turn. */
  readonly from: number;
  /** As the server names the speaker; null for a piece that can't be placed. */
  readonly speaker: string | null;
  /** 1 for a placed piece, else the share of its words that were heard, or 0. */
  readonly confidence: number;
  /** Seconds from the start of the recording. */
  readonly start: number | null;
  readonly end: number | null;
}

const LONGEST_PAUSE_S = 2;
/** A voice heard no longer than this may be a mistake. */
const SHORTEST_VOICE_S = 0.5;
/** A longer turn that can't be placed is cut at its sentences. */
const LONGEST_UNPLACED = 700;

export function isBrief({ start, end }: Pick<VoicePiece, 'start' | 'end'>): boolean {
  return start !== null && end !== null && end - start <= SHORTEST_VOICE_S;
}

/** The pieces of a turn, cut where its voice changes and at the given words, the first of which begins the turn. */
export function assignTurnVoices(
  match: WordMatch,
  turn: WordSpan,
  splitPoints: readonly number[],
  smallestShare: number,
): VoicePiece[] {
  const pieces = splitPoints.flatMap((from, index) => {
    const cut = index === 0 ? 0 : cutBefore(match, from);
    return voicesOfPiece(match, { from, to: splitPoints[index + 1] ?? turn.to }, cut, smallestShare);
  });
  const merged = mergeVoicePieces(pieces);
  if (merged.length < 2) return merged;
  const trusted = merged.map((piece, index) => {
    const isEdge = index === 0 || index === merged.length - 1;
    return isEdge && piece.speaker !== null && isBrief(piece) ? { ...piece, speaker: null, confidence: 0 } : piece;
  });
  return mergeVoicePieces(trusted);
}

function cutBefore({ words }: WordMatch, index: number): number {
  const word = words[index];
  return word?.sentence ?? word?.at ?? 0;
}

function voicesOfPiece(match: WordMatch, span: WordSpan, cut: number, smallestShare: number): VoicePiece[] {
  const words = matchedWords(match, span);
  const score = voiceRunScore(match, span, words, smallestShare);
  const runs = score === 1 ? voiceRuns(match, words) : [];
  const isSure = runs.length === 1 || (runs.length > 1 && ![runs[0], runs.at(-1)].some((run) => run && isBrief(run)));
  if (isSure) return runs.map((run, index) => (index === 0 ? { ...run, from: cut } : run));
  return [
    {
      from: cut,
      speaker: null,
      confidence: score === 1 ? 0 : score,
      start: words[0]?.heard.start ?? null,
      end: words.at(-1)?.heard.end ?? null,
    },
  ];
}

/** 1 when the voices of a piece are certain; else the share of its words that were heard, or 0 when those mislead. */
function voiceRunScore(match: WordMatch, span: WordSpan, words: readonly MatchedWord[], smallestShare: number): number {
  const total = span.to - span.from;
  const [first, last] = [words[0], words.at(-1)];
  const share = total === 0 ? 0 : words.length / total;
  if (!first || !last || share < smallestShare) return share;

  const hasGap = words.some(
    ({ heard }, index) => heard.start - (words[index - 1]?.heard.end ?? heard.start) > LONGEST_PAUSE_S,
  );
  const isCertain =
    !hasGap &&
    match.matches
      .slice(span.from, span.to)
      .every((each, offset) => each !== null || isWithinOneVoice(match, span.from + offset)) &&
    areEdgesCertain(match, span, first, last) &&
    areChangesCertain(match, span, words) &&
    !isForeignBeside(match, first, -1) &&
    !isForeignBeside(match, last, 1);
  return isCertain ? 1 : 0;
}

/** Whether another speaker said a word right beside this one that the transcript doesn't have. */
function isForeignBeside({ heard, matched }: WordMatch, word: MatchedWord, step: -1 | 1): boolean {
  const index = word.heardIndex + step;
  const other = heard[index];
  if (!other || matched.has(index) || other.speaker === word.heard.speaker) return false;
  const distance = step < 0 ? word.heard.start - other.end : other.start - word.heard.end;
  return distance <= SHORTEST_VOICE_S;
}

function voiceRuns(match: WordMatch, words: readonly MatchedWord[]): VoicePiece[] {
  return mergeVoicePieces(
    words.map(({ index, heard: { speaker, start, end } }) => {
      return { from: cutBefore(match, index), speaker, confidence: 1, start, end };
    }),
  );
}

/** Joins neighbours of the same voice, and those without any. */
function mergeVoicePieces(pieces: readonly VoicePiece[]): VoicePiece[] {
  const merged: VoicePiece[] = [];
  for (const piece of pieces) {
    const last = merged.at(-1);
    if (last?.speaker !== piece.speaker) {
      merged.push(piece);
      continue;
    }
    merged[merged.length - 1] = {
      ...last,
      confidence: Math.min(last.confidence, piece.confidence),
      start: last.start ?? piece.start,
      end: piece.end ?? last.end,
    };
  }
  return merged;
}

/** The words at which a turn may be cut although one speaker says all of it: after a pause, and where it gets too long. */
export function splitByPauses(match: WordMatch, turn: WordSpan, onlyAtSentences: boolean): number[] {
  const { words } = match;
  const matched = matchedWords(match, turn);
  const pauses = matched.flatMap(({ index, heard }, order) => {
    const next = matched[order + 1];
    const isPause = next && next.heard.speaker === heard.speaker && next.heard.start - heard.end > LONGEST_PAUSE_S;
    return isPause && (!onlyAtSentences || words[index + 1]?.sentence != null) ? [index + 1] : [];
  });
  const afterPause = new Set(pauses);

  const points = [turn.from];
  let lastAt = words[turn.from]?.at ?? 0;
  for (let index = turn.from + 1; index < turn.to; index += 1) {
    const { at = 0, sentence = null } = words[index] ?? {};
    if (!afterPause.has(index) && (sentence === null || at - lastAt < LONGEST_UNPLACED)) continue;
    points.push(index);
    lastAt = at;
  }
  return points;
}
