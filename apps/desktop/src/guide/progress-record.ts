/** How far somebody has come with the guide, as their devices tell each other. Each tells only what is new on it. */
import { fieldsOf, numberFrom, oneOf, textsOf, type UnknownRecord } from '@/domain/unknown-value';
import { fireAndForgetCloudMutation } from '@/foundation/cloud/backend/backend-functions';
import { DISCOVER_ITEMS, type DiscoverId, HINT_IDS, type HintId } from './discovery-catalog';

/** What a person came for. */
export const GUIDE_INTENTS = ['dictate', 'transcribe', 'meetings', 'notes'] as const;
/**
 * Derived from the list, so the check of incoming records and the type can't differ.
 */
export type GuideIntent = (typeof GUIDE_INTENTS)[number];

function sync(progress: UnknownRecord): void {
  // The progress is spread last and so replaces the empty lists. What a caller leaves out is sent
  // as empty, which adds nothing where lists only grow.
  const onboarding = { version: 2, discovered: [], hintsSeen: [], updatedAt: Date.now(), ...progress };
  // Nobody waits for the answer, so callers can't tell whether the record arrived.
  fireAndForgetCloudMutation('userPreferences:mergeOnboardingProgress', { onboarding });
}

interface DiscoveryNews {
  readonly discovered?: readonly DiscoverId[];
  readonly hintsSeen?: readonly HintId[];
  readonly hintsOffAt?: number;
}

export function syncDiscoveryProgress(news: DiscoveryNews): void {
  sync({ ...news });
}

interface GuideNews {
  readonly intent?: GuideIntent | undefined;
  readonly completedAt?: number;
  readonly dismissedAt?: number;
}

/**
 * Passes on only what is given, under the names that remoteGuidePatch reads on the other side.
 */
export function syncOnboardingGuide({ intent, completedAt, dismissedAt }: GuideNews): void {
  sync({
    ...(intent && { intent }),
    ...(completedAt && { guideCompletedAt: completedAt }),
    ...(dismissedAt && { guideDismissedAt: dismissedAt }),
  });
}

export interface KnownDiscoveries {
  readonly done: readonly DiscoverId[];
  readonly hintsSeen: readonly HintId[];
  readonly hintsOff: boolean;
}

/** Lists only grow, and hints are only turned off. Null when there is nothing new. */
export function mergeRemoteDiscovery(record: unknown, progress: KnownDiscoveries): Partial<KnownDiscoveries> | null {
  const { discovered, hintsSeen, hintsOffAt } = fieldsOf(record);
  // Known entries keep their order, and new ones are appended in the order in which they were
  // told.
  const newlyDone = newIn(
    textsOf(discovered),
    DISCOVER_ITEMS.map(({ id }) => id),
    progress.done,
  );
  const newlySeen = newIn(textsOf(hintsSeen), HINT_IDS, progress.hintsSeen);
  const patch = {
    ...(newlyDone.length > 0 && { done: [...progress.done, ...newlyDone] }),
    ...(newlySeen.length > 0 && { hintsSeen: [...progress.hintsSeen, ...newlySeen] }),
    ...(hintsOffAt && !progress.hintsOff ? { hintsOff: true } : {}),
  };
  return Object.keys(patch).length > 0 ? patch : null;
}

/**
 * Names that the catalog lacks are dropped, repeated ones are taken once, and known ones are left
 * out. Told "a, a, x" with a catalog of "a, b" and nothing known, it gives "a".
 */
function newIn<Id extends string>(told: readonly string[], catalog: readonly Id[], known: readonly Id[]): Id[] {
  const ids = told.flatMap((name) => catalog.find((id) => id === name) ?? []);
  return [...new Set(ids)].filter((id) => !known.includes(id));
}

/**
 * A record can withdraw the offer and mark the welcome as passed, but the type leaves no way to
 * undo either.
 */
export interface GuidePatch {
  readonly welcomed: true;
  readonly intent?: GuideIntent;
  readonly offered?: false;
}

/** Null when the record says nothing of the guide. */
export function remoteGuidePatch(record: unknown): GuidePatch | null {
  const { intent: told, guideCompletedAt, guideDismissedAt } = fieldsOf(record);
  const intent = oneOf([...GUIDE_INTENTS, undefined], told, undefined);
  if (!intent && !guideCompletedAt && !guideDismissedAt) return null;
  // A dismissal alone only marks the welcome as passed; the offer ends with a completed guide.
  return { welcomed: true, ...(intent && { intent }), ...(guideCompletedAt ? { offered: false } : {}) };
}

/**
 * Gives 0 when there is no usable time, so that such a record is older than any restart.
 */
export function recordTime(record: unknown): number {
  return numberFrom(fieldsOf(record)['updatedAt']) ?? 0;
}
