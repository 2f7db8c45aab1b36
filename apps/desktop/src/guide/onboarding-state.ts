/** What the guide's store holds, and what its actions work with. */
import { countUsageEvent } from '@/foundation/cloud/product-analytics';
import type { OnboardingMission } from './mission';
import type { GuideIntent } from './progress-record';

/** The write that an update belongs to. When another one has begun since, the update is refused. */
export interface MissionGuard {
  readonly accountId: string | null;
  readonly noteId: string | null;
  readonly operationId: string | undefined;
}

export interface OnboardingFields {
  readonly accountId: string | null;
  readonly mission: OnboardingMission | null;
  /** What the person probably came for. */
  readonly landingIntent: GuideIntent | null;
  /** Whether the guide's panel is shown. */
  readonly visible: boolean;
  /** For people. */
  readonly error: string | null;
}

export interface OnboardingPorts {
  readonly get: () => OnboardingFields;
  readonly set: (change: Partial<OnboardingFields>) => void;
  readonly update: (patch: Partial<OnboardingMission>, guard?: MissionGuard) => boolean;
}

/** Counts, without names, how far people come with the guide. */
export function countStep(detail: string): void {
  countUsageEvent('onboarding_step', detail);
}
