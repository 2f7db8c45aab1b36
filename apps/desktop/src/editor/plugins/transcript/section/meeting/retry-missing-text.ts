/** Brings the missing words of a meeting back into its section. What was heard and couldn't be written is kept for the next attempt. */
import { followAccount } from '@/foundation/account/account-action';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/foundation/i18n/translate';
import { withFoundText } from '@/recordings/live/gaps/gap-recovery';
import { transcribeLiveGaps } from '@/recordings/transcription/missing-text';
import { type GapRetryResult, mergeRecoveredTurns } from '@/text/transcript/merge-recovered-turns';
import { isNode } from '@/text/note-schema/note-types';
import { shotTimesOf, turnStartMs } from '@/text/transcript/shots/timeline';
import { buildTranscriptTurns, type LiveSegment } from '@/text/transcript/turns';
import { blockIdOf, meetingAudioOf } from '../section-audio';
import { provenanceOf } from '../section-source';
import type { SectionNode, ShownSection } from '../shown-section';
import { holdGapRetryResult, takeGapRetryResult } from './gap-retry';
import { replaceTranscriptBlockGuarded } from './replace-section';

/** True when nothing is missing any more. Never rejects. */
export async function retryMissingText(section: ShownSection): Promise<boolean> {
  const isOurs = followAccount();
  const key = blockIdOf(section.node());
  let result = key === undefined ? null : takeGapRetryResult(key);
  try {
    const found = (result ??= await transcribeMissing(section.node()));
    if (!isOurs()) return false;
    const isRecord = found.turns.length === 0;
    await replaceTranscriptBlockGuarded(section, (block) => mergeRecoveredTurns(block, block.type.schema, found), {
      isRecord,
    });
    return found.failed.length === 0;
  } catch (failure) {
    if (!isOurs()) return false;
    if (key !== undefined && result) holdGapRetryResult(key, result);
    reportError('meeting.missingText', failure);
    return false;
  }
}

/** The words at the edges of a gap may stand there already, because its sound is heard with a little to spare. */
function writtenSegments(section: SectionNode): readonly LiveSegment[] {
  return section.children.flatMap((turn, index) => {
    if (!isNode(turn, 'transcript_turn')) return [];
    const start_ms = turnStartMs(turn);
    const end_ms = Number(turn.attrs.end) * 1000 || start_ms;
    return [{ id: `written-${index}`, text: turn.textContent, start_ms, end_ms }];
  });
}

async function transcribeMissing(section: SectionNode): Promise<GapRetryResult> {
  const gaps = (meetingAudioOf(section)?.missingGaps ?? []).map((gap) => ({ ...gap, supersedes: [] }));
  const found = await transcribeLiveGaps(gaps);
  const { failed } = found;
  const written = writtenSegments(section);
  const segments = withFoundText(written, found).filter((segment) => !written.includes(segment));
  const startedAt = Date.parse(provenanceOf(section)?.captured_at ?? '');
  // One turn never holds words of two gaps: each of them may come back at another time.
  const gapTimes = gaps.map((gap) => gap.timelineStartMs ?? gap.startedAt - startedAt);
  const turns = buildTranscriptTurns(segments, {
    startedAt: Number.isNaN(startedAt) ? null : startedAt,
    renames: new Map(),
    speaker: translateNow('editor.meeting.speaker'),
    breaksMs: [...shotTimesOf(section), ...gapTimes],
  });
  return { turns, failed };
}
