/** Says how far a link is while nobody knows: the host doesn't tell what it does, so the time since the start has to. */
import type { TranscriptionStage } from '@/domain/sound/transcription-stages';

/** Each with the time at which it ends. */
const STAGES: readonly (readonly [stage: TranscriptionStage, untilMs: number])[] = [
  ['openingLink', 3_000],
  ['downloading', 20_000],
  ['extracting', 40_000],
  ['sending', 55_000],
  ['processing', Infinity],
];

function urlStageForElapsed(elapsedMs: number): TranscriptionStage {
  return STAGES.find(([, untilMs]) => elapsedMs < untilMs)?.[0] ?? 'processing';
}

/** Gives the function that ends it. */
export function followLinkStages(onStage: (stage: TranscriptionStage) => void): () => void {
  const startedAt = Date.now();
  let shown = urlStageForElapsed(0);
  onStage(shown);
  const timer = setInterval(() => {
    const stage = urlStageForElapsed(Date.now() - startedAt);
    if (stage !== shown) onStage(stage);
    shown = stage;
  }, 1_000);
  return () => clearInterval(timer);
}
