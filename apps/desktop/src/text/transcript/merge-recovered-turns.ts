/**
 * Puts the words of a meeting's missing stretches into its section, each at its time. Who brings the same words twice, from another
 * view or after a lost answer, finds them there.
 */
import type { Node, Schema } from '@milkdown/kit/prose/model';
import { attributesOf, isNode, type NoteAttributes } from '@/text/note-schema/note-types';
import { type MissingGap, parseMeetingAudioMetadata } from './meeting-audio';
import { createTranscriptTurnNode } from './section-nodes';
import { transcriptChildTimeline, transcriptTurnsText, turnStartMs } from './shots/timeline';
import type { GivenTurn } from './turns';
import { withoutBreaks } from './voices/speaker-voices';

export interface GapRetryResult {
  /** In the order in which they were said. */
  readonly turns: readonly GivenTurn[];
  /** The stretches that are still missing. */
  readonly failed: readonly MissingGap[];
}

/** A new section in place of this one. */
export function mergeRecoveredTurns(section: Node, schema: Schema, { turns, failed }: GapRetryResult): Node {
  const known = new Set(section.children.map(spokenIdOf));
  const recovered = turns.filter(({ turnId }) => !turnId || !known.has(turnId));
  const children = withTurnsInOrder(
    section,
    recovered.map((turn) => createTranscriptTurnNode(schema, turn)),
  );
  const merged = section.type.create(section.attrs, children, section.marks);

  const { baseline, meetingAudio } = attributesOf(section, 'transcription_block');
  const audio = parseMeetingAudioMetadata(meetingAudio) ?? { sessions: [] };
  const attributes: Partial<NoteAttributes<'transcription_block'>> = {
    ...section.attrs,
    baseline: baselineAfter(baseline, section, merged, recovered),
    meetingAudio: parseMeetingAudioMetadata({
      ...audio,
      // Nobody has told yet who says the new words.
      separated: audio.separated && recovered.length === 0,
      missingGaps: failed,
      retryFailed: failed.length > 0,
    }),
  };
  return section.type.create(attributes, merged.content, section.marks);
}

/** A turn that was divided among its speakers still holds the words of the one that it was. */
function spokenIdOf(child: Node): string | undefined {
  const turnId = isNode(child, 'transcript_turn') ? child.attrs.turnId : null;
  return typeof turnId === 'string' ? turnId.split(':voice:')[0] : undefined;
}

/** Each goes before the first child that begins later than it. Remarks have no time, and stay behind what they stand behind. */
function withTurnsInOrder(section: Node, turns: readonly Node[]): Node[] {
  if (turns.length === 0) return [...section.children];
  const timeline = transcriptChildTimeline(section);
  const waiting = [...turns];
  const placed = section.children.flatMap((child, index) => {
    const time = timeline[index]?.ms ?? 0;
    const next = waiting.findIndex((turn) => turnStartMs(turn) >= time);
    const due = waiting.splice(0, next < 0 ? waiting.length : next);
    return isEmptyParagraph(child) ? due : [...due, child];
  });
  return [...placed, ...waiting];
}

function isEmptyParagraph(child: Node): boolean {
  const holdsNothing = child.children.every((inline) => inline.isText || isNode(inline, 'hardbreak'));
  return isNode(child, 'paragraph') && holdsNothing && child.textContent.trim() === '';
}

/** Edits are measured against it, so it grows by what was heard, and by nothing that the person wrote. */
function baselineAfter(baseline: unknown, before: Node, after: Node, recovered: readonly GivenTurn[]): unknown {
  if (typeof baseline !== 'string' || baseline === '') return baseline;
  if (withoutBreaks(baseline) === withoutBreaks(transcriptTurnsText(before))) {
    return withoutBreaks(transcriptTurnsText(after));
  }
  return withoutBreaks([baseline, ...recovered.map(({ sourceText, text }) => sourceText || text || '')].join(' '));
}
