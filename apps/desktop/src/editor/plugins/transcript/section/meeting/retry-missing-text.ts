/** Brings the missing words of a meeting back into its section. What was heard and couldn't be written is kept for the next attempt. */
import { followAccount } from '@/foundation/account/account-action';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/foundation/i18n/translate';
import { transcribeLiveGaps } from '@/recordings/transcription/missing-text';
import { type GapRetryResult, mergeRecoveredTurns } from '@/text/transcript/merge-recovered-turns';
import { shotTimesOf } from '@/text/transcript/shots/timeline';
import { buildTranscriptTurns } from '@/text/transcript/turns';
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

async function transcribeMissing(section: SectionNode): Promise<GapRetryResult> {
  const gaps = (meetingAudioOf(section)?.missingGaps ?? []).map((gap) => ({ ...gap, supersedes: [] }));
  const { segments, failed } = await transcribeLiveGaps(gaps);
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
