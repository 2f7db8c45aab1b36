/**
 * The guide of a new account: the welcome, a first mission, and the tour. It is offered once, can be left at every step, and goes on
 * where it was left. The screens show what stands here and call the actions.
 */
import { create } from 'zustand';
import { isWriteConfirmed, type WriteReceipt } from '@/domain/write-receipt';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { useAuthStore } from '@/foundation/account/auth-store';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { registerGuideNote } from '@/recordings/dictation/guide-note';
import { clearReviewCheckpoint, loadReviewCheckpoint } from '@/workspace/notes/review-checkpoint';
import { registerGuideProgress } from '@/workspace/preferences/cloud-preferences';
import { landingIntentOf } from './landing-intent';
import {
  FRESH_MISSION,
  hasStoredMission,
  isUnderWay,
  newMission,
  type OnboardingMission,
  practiceRunsOf,
  storedMission,
  storeMission,
} from './mission';
import { countStep, type MissionGuard, type OnboardingFields, type OnboardingPorts } from './onboarding-state';
import { type GuideIntent, recordTime, remoteGuidePatch, syncOnboardingGuide } from './progress-record';
import { tourSteps } from './tour-steps';
import { guideKindOf } from './tour-scenes';
import { translateNow } from './translate';

/**
 * The type of the actions is inferred from the factory, so an action added there is on the store
 * without a second declaration.
 */
type OnboardingState = OnboardingFields & ReturnType<typeof onboardingActions>;

/**
 * The state between accounts. activate lays it over the old one before it reads anything, so the
 * mission, error or landing intent of one account can't show up under the next.
 */
const NOBODY: OnboardingFields = { accountId: null, mission: null, landingIntent: null, visible: false, error: null };

export const useOnboardingStore = create<OnboardingState>()((set, get) => ({
  ...NOBODY,
  ...onboardingActions(set, get),
}));

/**
 * Builds the actions over the store's set and get. After activate has loaded a mission, the
 * changes made here go through update, which stores as well as sets. tourSteps and
 * putBackOutputLanguage get the same three functions, so they keep to the same rule.
 */
function onboardingActions(set: OnboardingPorts['set'], get: OnboardingPorts['get']) {
  /** False when nothing was changed; the mission then stays as it was. */
  const update = (patch: Partial<OnboardingMission>, guard?: MissionGuard): boolean => {
    const { accountId, mission: before } = get();
    if (accountId === null || before === null) return false;
    // An update without a guard is let through. With one, account, note and operation must all
    // still match: if the mission has moved on to operation "p", an answer for "o" is refused.
    const isOurs = guard?.accountId === accountId && guard.noteId === before.noteId;
    if (guard && !(isOurs && guard.operationId === before.operationId)) return false;
    // A shallow merge: a key given as undefined overwrites the old value, and nested objects such
    // as practice are replaced whole.
    const mission = { ...before, ...patch };
    try {
      // Storing comes before set. If it throws, the screens keep the mission that is still in
      // storage and show the error, so the two don't drift apart.
      storeMission(accountId, mission);
    } catch (failure) {
      reportError('onboarding.save', failure);
      set({ error: personFacingMessage(failure) });
      return false;
    }
    set({ mission, error: null });
    return true;
  };
  const ports: OnboardingPorts = { get, set, update };

  return {
    update,
    activate(accountId: string | null, accountCreatedAt?: string) {
      // A repeated call for the same account changes nothing, so an open panel stays open. After a
      // failed load the mission is null, and the same call tries again.
      if (accountId === get().accountId && get().mission !== null) return;
      set({ ...NOBODY, accountId });
      if (accountId === null) return;
      try {
        const stored = storedMission(accountId);
        const mission = stored ?? newMission(accountCreatedAt);
        // A new mission is stored at once, so that the next start finds it and doesn't count the
        // offer a second time.
        storeMission(accountId, mission);
        set({ mission });
        // Has to follow the set above: it reads the mission from the store, and update refuses
        // while that is null.
        putBackOutputLanguage(ports);
        if (stored || !mission.offered) return;
        countStep('mission_offered');
        countStep('guide_offered');
      } catch (failure) {
        reportError('onboarding.load', failure);
        set({ error: personFacingMessage(failure) });
      }
    },

    open() {
      if (update({ dismissed: false })) set({ visible: true });
    },
    dismiss() {
      const { mission } = get();
      // The constant keeps the mission as it was before the update; the counting and syncing below
      // read from it.
      if (!mission || !update({ dismissed: true, offered: false })) return;
      set({ visible: false, landingIntent: null });
      const isPractising = mission.practice !== undefined && mission.practice.completedAt === undefined;
      // A tour under way outranks an unfinished practice, so leaving counts as one of the three.
      countStep(isUnderWay(mission.tour) ? 'tour_left' : isPractising ? 'practice_left' : 'mission_closed');
      syncOnboardingGuide({ intent: mission.intent, dismissedAt: Date.now() });
    },
    /** From the beginning. Not while the assistant writes. */
    restart(): boolean {
      const { mission } = get();
      if (!mission) return false;
      if (mission.phase === 'generating' || mission.phase === 'saving') {
        set({ error: translateNow('onboarding.mission.restartBusy') });
        return false;
      }
      // The review goes only after the new mission is stored. forgetReview needs the old mission,
      // because restarted clears the operation by which the review is recognised.
      if (!update(restarted(mission))) return false;
      forgetReview(mission);
      set({ visible: false });
      countStep('guide_replayed');
      return true;
    },
    /** Ends the mission once its write has arrived: the one that was asked for, on the text for which it was meant. */
    confirm(guard: MissionGuard, receipt: WriteReceipt): boolean {
      const { mission } = get();
      // A mission that is already complete answers false, so a receipt that arrives twice is
      // neither synced nor counted twice.
      if (!mission || mission.phase === 'complete' || !isMissionsWrite(mission, guard, receipt)) return false;
      const completedAt = Date.now();
      if (!update({ phase: 'complete', receipt, completedAt }, guard)) return false;
      const { source, welcomed, intent, startedAt } = mission;
      syncOnboardingGuide({ intent, completedAt });
      countStep(`mission_saved_${source}`);
      if (welcomed && intent) countStep(`guide_completed_${guideKindOf(intent)}`);
      // Without a start time the duration is taken as 0, which falls into under_30s.
      countStep(`mission_time_${source}_${timeBucket(startedAt === undefined ? 0 : completedAt - startedAt)}`);
      return true;
    },

    welcome(intent?: GuideIntent): boolean {
      // The intent is spread in only when there is one, so skipping the welcome leaves an intent
      // chosen earlier untouched. The other devices then hear of a dismissal instead.
      if (!update({ welcomed: true, ...(intent && { intent }) })) return false;
      syncOnboardingGuide(intent ? { intent } : { dismissedAt: Date.now() });
      countStep(`intent_${intent ?? 'skipped'}`);
      if (intent) countStep('guide_started');
      return true;
    },
    learnKey(how: 'pressed' | 'skipped') {
      // Counts once: a second call stops at keyLearned, and without a mission update answers
      // false.
      if (get().mission?.keyLearned || !update({ keyLearned: true })) return;
      countStep(how === 'pressed' ? 'key_pressed' : 'guide_skipped_key');
    },
    markFirstText() {
      if (!get().mission?.firstTextAt && update({ firstTextAt: Date.now() })) countStep('first_text');
    },

    /** What the person did on another device. A guide that was begun anew here is younger than that. */
    applyRemote(record: unknown, accountId?: string | null) {
      const { mission, accountId: active } = get();
      const patch = remoteGuidePatch(record);
      if (!patch || !mission || (accountId && accountId !== active)) return;
      // A record without a time counts as 0 and so loses against any restart made here.
      if (mission.replayedAt !== undefined && recordTime(record) <= mission.replayedAt) return;
      // Compares first, so that a record with nothing new causes no write and doesn't clear an
      // error on show. The values are plain booleans and strings, so !== is enough.
      const isNew = Object.entries(patch).some(([name, value]) => mission[name as keyof typeof patch] !== value);
      if (isNew) update(patch);
    },
    applyLanding(path: string, accountId?: string | null) {
      const { mission, accountId: active } = get();
      const landingIntent = landingIntentOf(path);
      if (landingIntent === null || !mission || (accountId && accountId !== active)) return;
      // The landing intent is only a suggestion: it lives in memory, not in the stored mission,
      // and gives way once the person has begun.
      if (!hasBegun(mission)) set({ landingIntent });
    },
    ...tourSteps(ports),
  };
}

/** The review of the mission's write. One that the person began in that note since stays. */
function forgetReview({ phase, noteId, operationId }: OnboardingMission): void {
  if (phase !== 'complete' || noteId === null || operationId === undefined) return;
  // The id of the review's session is the id of the operation that wrote it; any other id belongs
  // to a later review.
  if (loadReviewCheckpoint(noteId)?.session.id === operationId) clearReviewCheckpoint(noteId);
}

/**
 * Gives a patch, not a whole mission. update merges it over the old one, so fields to be emptied
 * must be named with undefined; one that is merely left out could keep its old value. The note and
 * the count of practice runs are carried over, and replayedAt lets applyRemote ignore older
 * records.
 */
function restarted(mission: OnboardingMission) {
  const { noteId, phase, operationId } = mission;
  const wasWritten = phase === 'complete' && noteId !== null && operationId !== undefined;
  const write = { operationId: undefined, sourceRevision: undefined, resultRevision: undefined, chatId: undefined };
  return {
    ...FRESH_MISSION,
    noteId,
    offered: true,
    receipt: undefined,
    completedAt: undefined,
    startedAt: undefined,
    intent: undefined,
    firstTextAt: undefined,
    practice: undefined,
    tour: undefined,
    undoing: false,
    welcomed: false,
    keyLearned: false,
    replayedAt: Date.now(),
    practiceRuns: practiceRunsOf(mission),
    ...(wasWritten && write),
  };
}

/**
 * The guard ties the receipt to the operation and the note, the mission ties it to the revisions.
 * If the mission expects 1 to become 2, a receipt for 1 to 3 is about another text and is refused.
 */
function isMissionsWrite(mission: OnboardingMission, guard: MissionGuard, receipt: WriteReceipt): boolean {
  const { operationId, target } = receipt;
  return (
    isWriteConfirmed(receipt) &&
    operationId === guard.operationId &&
    target.id === guard.noteId &&
    target.revisionBefore === mission.sourceRevision &&
    target.revisionAfter === mission.resultRevision
  );
}

function timeBucket(ms: number): string {
  const buckets = [
    ['under_30s', 30_000],
    ['under_2m', 120_000],
    ['under_5m', 300_000],
  ] as const;
  // The limits are exclusive and ascending, so the first match is the narrowest: 29,999 ms is
  // under_30s, 30,000 is under_2m, and 300,000 is over_5m.
  return buckets.find(([, end]) => ms < end)?.[0] ?? 'over_5m';
}

/** Whether the person has chosen by themselves. */
function hasBegun({ intent, dismissed, welcomed, tour }: OnboardingMission): boolean {
  if (intent || dismissed || (welcomed && !tour)) return true;
  // A tour that stands at scene 0 with nothing done and no transcript hasn't begun yet, even if
  // the welcome was passed.
  return tour !== undefined && (!isUnderWay(tour) || tour.scene > 0 || tour.done.length > 0 || !!tour.transcriptNoteId);
}

/** A practice that ended early may have left another language for dictated texts. */
function putBackOutputLanguage({ get, update }: OnboardingPorts): void {
  const practice = get().mission?.practice;
  if (practice?.outputLanguageBefore === undefined) return;
  try {
    const { outputLanguageBefore, ...rest } = practice;
    // The language is set before the remembered value is dropped. If setting it throws, the value
    // stays in the mission, and the next activation tries again.
    useSettingsStore.getState().setDictationOutputLanguage(outputLanguageBefore);
    update({ practice: rest });
  } catch (failure) {
    reportError('onboarding.output-language', failure);
  }
}

registerAccountSteps({
  // A new mission waits until it is known how old the account is.
  recall: (owner) => owner !== null && hasStoredMission(owner) && useOnboardingStore.getState().activate(owner),
  // After a successful recall this does nothing, since activate returns early for an account whose
  // mission is loaded.
  load: (owner) => useOnboardingStore.getState().activate(owner, useAuthStore.getState().user?.created_at),
});
registerGuideProgress(({ onboarding, signupLanding, accountId }) => {
  const { applyRemote, applyLanding } = useOnboardingStore.getState();
  // The record goes first: an intent from another device makes the mission count as begun, and the
  // landing page no longer suggests one.
  if (onboarding) applyRemote(onboarding, accountId);
  if (signupLanding !== null) applyLanding(signupLanding, accountId);
});
registerGuideNote((documentId) => {
  // The note counts as the guide's only while the panel is shown.
  const { visible, mission } = useOnboardingStore.getState();
  return visible && mission?.noteId === documentId;
});
