/** How the tour goes on, back and to its end. */
import { isUnderWay, type OnboardingTour, practiceRunsOf, scenesOf } from './mission';
import { countStep, type OnboardingPorts } from './onboarding-state';
import { type GuideIntent, syncOnboardingGuide } from './progress-record';
import { guideKindOf, type TourScene, tourScenes } from './tour-scenes';

/**
 * Each step reads the mission afresh through `get`, builds a whole new tour and hands it to
 * `update`. Where a step shows, counts or syncs something, it does so after `update` has said yes,
 * so a refused write leaves no trace in the counts.
 */
export function tourSteps({ get, set, update }: OnboardingPorts) {
  const tourNow = () => get().mission?.tour;
  /** False without a tour. */
  const change = (patch: Partial<OnboardingTour>): boolean => {
    // The patch goes over the tour as it is at this moment and replaces whole fields. Lists such
    // as `done` and `skipped` aren't merged, so a caller passes the complete new list.
    const tour = tourNow();
    return tour !== undefined && update({ tour: { ...tour, ...patch } });
  };
  // Shared by a fresh start and a resumed tour. `practiceRuns` is undefined when resuming, because
  // going on with a tour is no new run.
  const begin = (tour: OnboardingTour, practiceRuns: number | undefined, step: string): boolean => {
    // The key is left out instead of being passed as undefined, so that `update` gets no value for
    // the run count when a tour is resumed.
    const runs = practiceRuns === undefined ? {} : { practiceRuns };
    if (!update({ dismissed: false, welcomed: true, tour, ...runs })) return false;
    set({ visible: true });
    countStep(step);
    return true;
  };

  return {
    /** Goes on with the tour that is under way, at the scene if one is named. */
    startTour(scene?: TourScene): boolean {
      const { mission } = get();
      if (!mission) return false;
      const { tour, intent } = mission;
      if (isUnderWay(tour)) {
        // No scene named and a scene that this tour doesn't have both give -1, and the tour then
        // resumes where it stood. A scene at index 2 moves it there, with `done` and `skipped`
        // kept.
        const index = scene ? scenesOf(tour).indexOf(scene) : -1;
        return begin(index < 0 ? tour : { ...tour, scene: index }, undefined, 'tour_resumed');
      }
      const scenes = tourScenes(intent);
      // A scene that the intent's tour lacks gives -1, which becomes 0: the new tour begins with
      // its first scene.
      const index = scene ? Math.max(0, scenes.indexOf(scene)) : 0;
      const runs = practiceRunsOf(mission);
      // The tour is built from nothing and not spread from the old one, so an earlier transcript,
      // first text, error or `completedAt` doesn't carry over. After 2 practice runs, 3 is stored.
      return begin({ scene: index, scenes, done: [], skipped: [], startedAt: Date.now() }, runs + 1, 'tour_started');
    },
    tourDone(scene: TourScene) {
      const tour = tourNow();
      // A scene may be reported as done more than once; it is stored and counted the first time.
      if (!tour || tour.done.includes(scene)) return;
      // A scene that was skipped and then done after all leaves the skipped list, so that it
      // doesn't stand in both.
      const skipped = tour.skipped.filter((name) => name !== scene);
      if (!change({ done: [...tour.done, scene], skipped })) return;
      countStep(`tour_${scene}_done`);
      const kind = guideKindOf(get().mission?.intent);
      // Done scenes count for the tour, but the guide counts as completed just with the scene that
      // matches the person's intent.
      if (scene === kind) countStep(`guide_completed_${kind}`);
    },
    tourAdvance(how: 'next' | 'skip') {
      const tour = tourNow();
      // Undefined once the tour has moved past its last scene. With three scenes, going on from
      // index 2 stores 3, and the next call finds no scene and changes nothing.
      const scene = tour && scenesOf(tour)[tour.scene];
      if (!tour || !scene) return;
      // Skipping a scene that is already done or skipped, as after going back, moves on without
      // listing or counting it again.
      const isSkipped = how === 'skip' && !tour.done.includes(scene) && !tour.skipped.includes(scene);
      const skipped = isSkipped ? [...tour.skipped, scene] : tour.skipped;
      // The position moves for "next" and "skip" alike; what follows is for a newly skipped scene.
      if (!change({ scene: tour.scene + 1, skipped }) || !isSkipped) return;
      countStep(`tour_${scene}_skipped`);
      if (scene === 'transcribe') countStep('guide_skipped_transcribe');
    },
    tourBack() {
      const tour = tourNow();
      // Moves the position alone: what was done or skipped stays so. From behind the last scene
      // this leads back to the last one.
      if (tour && tour.scene > 0) change({ scene: tour.scene - 1 });
    },
    finishTour() {
      const tour = tourNow();
      const completedAt = Date.now();
      // A second call changes nothing, so the first time of completion stands.
      if (!tour || tour.completedAt !== undefined) return;
      // The end of the tour and the flags that put it away go into one update, so that neither is
      // stored without the other.
      if (!update({ tour: { ...tour, completedAt }, dismissed: true, offered: false })) return;
      set({ visible: false });
      countStep('tour_completed');
      syncOnboardingGuide({ intent: get().mission?.intent, completedAt });
    },
    /** Later the scenes stay, so that nobody sees one twice. */
    tourIntent(intent: GuideIntent) {
      const tour = tourNow();
      if (!tour || tour.completedAt !== undefined) return;
      // The position is an index into the scenes, so another list under a tour that has moved on
      // would make the same number mean another scene. A stored transcript also counts as having
      // begun, even at index 0.
      const isAtStart = tour.scene === 0 && tour.transcriptNoteId === undefined;
      // The intent is stored in both cases; just the list of scenes depends on how far the tour
      // is.
      if (!update({ intent, tour: isAtStart ? { ...tour, scenes: tourScenes(intent) } : tour })) return;
      syncOnboardingGuide({ intent });
      countStep(`intent_${intent}`);
    },
    /** Past all of these scenes, which the person has no use for. */
    tourSkipPast(past: readonly TourScene[]) {
      const tour = tourNow();
      if (!tour) return;
      const scenes = scenesOf(tour);
      // The furthest of the named scenes decides. Scenes that this tour lacks give -1, and an
      // empty list gives -Infinity, so both end at the check below.
      const last = Math.max(...past.map((scene) => scenes.indexOf(scene)));
      // The tour never moves back here. At index 1, scenes at 2 and 3 lead to 4; a furthest scene
      // at 0 changes nothing.
      if (last < tour.scene || last < 0) return;
      const isNew = (scene: TourScene) => !tour.done.includes(scene) && !tour.skipped.includes(scene);
      // Just the named scenes are recorded as skipped. One that lies between them without being
      // named is passed, but neither listed nor counted.
      const skipped = past.filter((scene) => scenes.includes(scene) && isNew(scene));
      if (!change({ scene: last + 1, skipped: [...tour.skipped, ...skipped] })) return;
      for (const scene of skipped) countStep(`tour_${scene}_skipped`);
    },
    // Both ids go into one patch, so that they belong to the same transcript. From then on
    // `tourIntent` keeps the scenes as they are.
    tourTranscript: (transcriptNoteId: string, transcriptProcessId: string) =>
      void change({ transcriptNoteId, transcriptProcessId }),
    tourFirstText(firstText: string) {
      // The first text that isn't empty stays; later ones are ignored.
      if (!tourNow()?.firstText) change({ firstText });
    },
    tourFirstNote(firstNoteId: string) {
      const tour = tourNow();
      if (!tour) return;
      // `change` can overwrite a field but not take one away, so the error is left out here and
      // the rest is written with `update` directly.
      const { lastError: _, ...rest } = tour;
      update({ tour: { ...rest, firstNoteId } });
    },
    tourError(lastError: string) {
      // The same error in a row is written once. After `tourFirstNote` has removed it, it can be
      // stored again.
      if (tourNow()?.lastError !== lastError) change({ lastError });
    },
  };
}
