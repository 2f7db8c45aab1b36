/** The turns of a transcript beside what was heard, and the voices that earlier results gave them. */
import type { Node } from '@milkdown/kit/prose/model';
import { attributesOf, isNode } from '@/text/note-schema/note-types';
import type { SpeakerWord } from './speaker-words';
import { turnWords } from './turn-words';
import {
  areEdgesCertain,
  isWithinOneVoice,
  type MatchedWord,
  matchedWords,
  matchWords,
  type WordMatch,
  type WordSpan,
} from './word-match';

export interface SpokenTurn {
  readonly node: Node;
  readonly span: WordSpan;
  readonly matched: readonly MatchedWord[];
  /** The number of the voice that it was given before. */
  readonly voice: number | null;
}

/** The words of all turns are matched together, in the order of the section. */
export function matchTurns(
  section: Node,
  heard: readonly SpeakerWord[],
): { readonly match: WordMatch; readonly turns: readonly SpokenTurn[] } {
  const nodes = section.children.filter((child) => isNode(child, 'transcript_turn'));
  const words = nodes.map(turnWords);
  const match = matchWords(words.flat(), heard);
  let to = 0;
  const turns = nodes.map((node, index) => {
    const span = { from: to, to: to + (words[index]?.length ?? 0) };
    to = span.to;
    return { node, span, matched: matchedWords(match, span), voice: voiceOf(node) };
  });
  return { match, turns };
}

function voiceOf(turn: Node): number | null {
  const { ord, speakerId, speakerConfidence } = attributesOf(turn, 'transcript_turn');
  return speakerConfidence === 1 && speakerId === `voice-${String(ord)}` ? Number(ord) : null;
}

/** Whether the words of a turn that has a voice still stand where they stood when it got it. */
function isTimedAsBefore({ node, matched }: SpokenTurn): boolean {
  const { start, end } = attributesOf(node, 'transcript_turn');
  return matched.length > 0 && matched[0]?.heard.start === start && matched.at(-1)?.heard.end === end;
}

/** Whether a turn with a voice is still that voice's, whatever the person corrected in it. */
export function hasKeptVoice(match: WordMatch, turn: SpokenTurn, numbers: ReadonlyMap<string, number>): boolean {
  const [first, last] = [turn.matched[0], turn.matched.at(-1)];
  if (turn.voice === null || !first || !last || !isTimedAsBefore(turn)) return false;
  const { speaker } = first.heard;
  if (numbers.get(speaker) !== turn.voice || !areEdgesCertain(match, turn.span, first, last)) return false;
  if (turn.matched.some(({ heard }) => heard.speaker !== speaker)) return false;
  const unmatched = match.matches.slice(turn.span.from, turn.span.to).flatMap((heardIndex, offset) => {
    return heardIndex === null ? [turn.span.from + offset] : [];
  });
  return unmatched.every((index) => isWithinOneVoice(match, index) && isBesideSpeaker(match, index, speaker));
}

function isBesideSpeaker({ before, heard }: WordMatch, index: number, speaker: string): boolean {
  return heard[before[index] ?? -1]?.speaker === speaker;
}

/** The number of each speaker's voice, from 1: the one that most of his words have already, else the next free one. */
export function numberVoices(turns: readonly SpokenTurn[], heard: readonly SpeakerWord[]): Map<string, number> {
  const counts = new Map<number, Map<string, number>>();
  for (const turn of turns) {
    if (turn.voice === null || !isTimedAsBefore(turn)) continue;
    const speakers = counts.get(turn.voice) ?? new Map<string, number>();
    counts.set(turn.voice, speakers);
    for (const { heard: word } of turn.matched) speakers.set(word.speaker, (speakers.get(word.speaker) ?? 0) + 1);
  }

  const numbers = new Map<string, number>();
  for (const [voice, speakers] of counts) {
    const [most] = [...speakers].sort(([, a], [, b]) => b - a);
    if (most && !numbers.has(most[0])) numbers.set(most[0], voice);
  }
  const taken = new Set(numbers.values());
  let free = 1;
  for (const { speaker } of heard) {
    if (numbers.has(speaker)) continue;
    while (taken.has(free)) free += 1;
    taken.add(free);
    numbers.set(speaker, free);
  }
  return numbers;
}
