/** The scenes of the guided tour, and with which of them somebody begins. */
import type { DiscoverId } from './discovery-catalog';
import type { GuideIntent } from './progress-record';

/**
 * The order is that of the tour, and a mission remembers its scene as a position: translate is 6.
 * Inserting or moving a scene shifts what a stored position points to.
 */
export const TOUR_SCENES = [
  'welcome',
  'mic',
  'dictate',
  'outputLanguage',
  'prompt',
  'readAloud',
  'translate',
  'correct',
  'files',
  'meeting',
  'continue',
  'assistant',
  'tasks',
  'pinned',
  'links',
  'flows',
  'graph',
] as const;

/**
 * The extra scene isn't part of the list above; tourScenes adds it for those who came to
 * transcribe.
 */
export type TourScene = (typeof TOUR_SCENES)[number] | 'transcribe';

export type GuideKind = 'dictate' | 'transcribe';

export function guideKindOf(intent: GuideIntent | undefined): GuideKind {
  // Notes and a missing intent both fall to dictate.
  return intent === 'transcribe' || intent === 'meetings' ? 'transcribe' : 'dictate';
}

export function tourScenes(intent: GuideIntent | undefined): readonly TourScene[] {
  if (guideKindOf(intent) === 'dictate') return TOUR_SCENES;
  // The transcribe scene moves to second place and stands in for files, which leads to the same
  // discovery. Both orders therefore have 17 scenes.
  return ['welcome', 'transcribe', ...TOUR_SCENES.filter((scene) => scene !== 'welcome' && scene !== 'files')];
}

/** What a person has discovered with a scene. */
export const SCENE_DISCOVERIES: Readonly<Partial<Record<TourScene, readonly DiscoverId[]>>> = {
  dictate: ['any_app'],
  outputLanguage: ['output_language'],
  prompt: ['prompt'],
  readAloud: ['read_selection'],
  translate: ['selection_translate'],
  files: ['transcribe_file'],
  transcribe: ['transcribe_file'],
  meeting: ['meeting'],
  continue: ['autocomplete'],
  assistant: ['assistant_folders', 'assistant_notes'],
  tasks: ['assistant_tasks', 'tasks'],
  flows: ['flows'],
  graph: ['graph_links'],
};
