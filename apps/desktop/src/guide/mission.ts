/** A person's way through the guide, as this device keeps it for each account. */
import { fieldsOf, isRecord, oneOf, type UnknownRecord } from '@/domain/unknown-value';
import type { WriteReceipt } from '@/domain/write-receipt';
import { accountRecord } from '@/foundation/account/account-record';
import { tryStorage } from '@/foundation/storage/try-storage';
import type { GuideIntent } from './progress-record';
import { TOUR_SCENES, type TourScene } from './tour-scenes';
import { translateNow } from './translate';

const STORE_VERSION = 1;
const MISSION_VERSION = 1;
/** Of a version that kept one record for everybody. */
const SHARED_RECORD_KEY = 'quenvarlis-onboarding';
/** Accounts that are older know the app already. */
const OFFERED_SINCE = Date.UTC(2026, 9, 16);

const PHASES = ['capture', 'generating', 'review', 'saving', 'complete'] as const;

export interface OnboardingTour {
  /** The index of the one that is shown. */
  readonly scene: number;
  readonly scenes?: readonly TourScene[];
  readonly done: readonly TourScene[];
  readonly skipped: readonly TourScene[];
  readonly startedAt?: number;
  readonly completedAt?: number;
  /** The transcription that the guide shows as its example. */
  readonly transcriptNoteId?: string;
  readonly transcriptProcessId?: string;
  /** The first text that was dictated, and the note made of it. */
  readonly firstText?: string;
  readonly firstNoteId?: string;
  /** For people. */
  readonly lastError?: string;
}

export interface OnboardingMission {
  readonly missionVersion: number;
  readonly noteId: string | null;
  readonly phase: (typeof PHASES)[number];
  readonly dismissed: boolean;
  readonly offered: boolean;
  /** Names the kind of the mission where its steps are counted. */
  readonly source: string;
  readonly welcomed?: boolean;
  readonly intent?: GuideIntent | undefined;
  /** Whether the person knows the key that dictates. */
  readonly keyLearned?: boolean;
  readonly firstTextAt?: number | undefined;
  /** The write that the assistant makes in the mission. */
  readonly operationId?: string | undefined;
  readonly sourceRevision?: string | number | undefined;
  readonly resultRevision?: string | number | undefined;
  readonly chatId?: string | undefined;
  readonly receipt?: WriteReceipt | undefined;
  readonly startedAt?: number | undefined;
  readonly completedAt?: number | undefined;
  readonly undoing?: boolean;
  readonly practice?: Practice | undefined;
  readonly tour?: OnboardingTour | undefined;
  readonly replayedAt?: number;
  readonly practiceRuns?: number;
  /** Whether the note of an earlier practice was looked at. */
  readonly practiceNoteChecked?: boolean;
}

interface Practice {
  readonly note: readonly unknown[];
  /** To be put back. */
  readonly outputLanguageBefore?: string | null;
  readonly completedAt?: number;
}

const missions = accountRecord<unknown>({
  key: `quenvarlis-onboarding:v${STORE_VERSION}`,
  read: (stored) => stored,
});

/** Throws when storage refuses. */
export function storeMission(accountId: string, mission: OnboardingMission): void {
  missions.store(mission, accountId);
}

export function hasStoredMission(accountId: string): boolean {
  return missions.get(accountId) !== undefined;
}

/** Null when the account has none yet. Throws for one that can't be read. */
export function storedMission(accountId: string): OnboardingMission | null {
  const record = missions.get(accountId);
  if (record === undefined) return null;
  const isKnown =
    isRecord(record) && record['missionVersion'] === MISSION_VERSION && oneOf([...PHASES, null], record['phase'], null);
  if (!isKnown) throw new Error(translateNow('onboarding.mission.loadFailed'));
  const mission = record as UnknownRecord & OnboardingMission;
  const { practice } = mission;
  return practice && !Array.isArray(practice.note) ? { ...mission, practice: { ...practice, note: [] } } : mission;
}

/** For an account that is here for the first time. */
export function newMission(accountCreatedAt: string | undefined): OnboardingMission {
  const shared = tryStorage<unknown>(() => JSON.parse(localStorage.getItem(SHARED_RECORD_KEY) ?? 'null')) ?? null;
  const { dismissed } = fieldsOf(fieldsOf(shared)['state']);
  const isNew = Date.parse(accountCreatedAt ?? '') >= OFFERED_SINCE;
  return { ...FRESH_MISSION, dismissed: dismissed === true, offered: shared === null && isNew };
}

export const FRESH_MISSION: OnboardingMission = {
  missionVersion: MISSION_VERSION,
  noteId: null,
  phase: 'capture',
  dismissed: false,
  offered: false,
  source: 'writing',
};

/** A mission from before they were counted has had one, if there is any trace of it. */
export function practiceRunsOf({ practiceRuns, practice, tour }: OnboardingMission): number {
  return practiceRuns ?? (practice || tour ? 1 : 0);
}

export function scenesOf({ scenes }: OnboardingTour): readonly TourScene[] {
  return scenes ?? TOUR_SCENES;
}

export function isUnderWay(tour: OnboardingTour | undefined): tour is OnboardingTour {
  return tour?.startedAt !== undefined && tour.completedAt === undefined;
}
