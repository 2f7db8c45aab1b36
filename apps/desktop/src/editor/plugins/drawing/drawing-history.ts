/**
 * The steps of an open drawing, to undo and redo them. Scenes share all strokes that are the same, so a step costs no more than
 * what it changed.
 */
import {
  applyDrawingPatch,
  type DrawingElement,
  type DrawingJournalSession,
  type DrawingPatch,
  type DrawingScene,
} from '@host-shared/drawing';

export interface DrawingHistory {
  readonly scenes: readonly DrawingScene[];
  /** Of the scene that shows. */
  readonly index: number;
}

/** All steps since the session began, also those of before the page was closed. */
export function historyOf({ initial, records }: Pick<DrawingJournalSession, 'initial' | 'records'>): DrawingHistory {
  let history: DrawingHistory = { scenes: [initial], index: 0 };
  let scene = initial;
  for (const patch of records) {
    scene = applyDrawingPatch(scene, patch);
    if (patch.history) history = withShown(history, scene, stepOf(patch.history));
    else if (patch.boundary) history = pushScene(history, scene);
  }
  // A stroke that was cut off when the page was closed.
  return pushScene(history, scene);
}

/** The scene as the newest step. What was undone before can't be redone any more. */
export function pushScene(history: DrawingHistory, scene: DrawingScene): DrawingHistory {
  const { scenes, index } = history;
  const shown = scenes[index];
  if (shown && isSameScene(shown, scene)) return history;
  return { scenes: [...scenes.slice(0, index + 1), scene], index: index + 1 };
}

/** Null at either end. */
export function moveInHistory(
  history: DrawingHistory,
  direction: NonNullable<DrawingPatch['history']>,
): DrawingHistory | null {
  const step = stepOf(direction);
  const [shown, next] = [history.scenes[history.index], history.scenes[history.index + step]];
  return shown && next ? withShown(history, newerThan(shown, next), step) : null;
}

function stepOf(direction: NonNullable<DrawingPatch['history']>): number {
  return direction === 'undo' ? -1 : 1;
}

function withShown({ scenes, index }: DrawingHistory, scene: DrawingScene, step: number): DrawingHistory {
  return { scenes: scenes.with(index + step, scene), index: index + step };
}

/** The scene with all that differs from the one on screen in a higher version, or it would count as the older one. */
function newerThan(shown: DrawingScene, scene: DrawingScene): DrawingScene {
  const known = new Map(shown.elements.map((element) => [element.id, element]));
  const elements = scene.elements.map((element) => {
    const twin = known.get(element.id);
    if (twin && isSameElement(twin, element)) return element;
    return { ...element, version: Math.max(element.version, twin?.version ?? 0) + 1 };
  });
  return { ...scene, elements };
}

function isSameScene(one: DrawingScene, other: DrawingScene): boolean {
  return (
    one.background === other.background &&
    one.elements.length === other.elements.length &&
    one.elements.every((element, index) => isSameElement(element, other.elements[index]))
  );
}

/** Whether an element is unchanged: every change gives it another version. */
export function isSameElement(one: DrawingElement, other: DrawingElement | undefined): boolean {
  return one.id === other?.id && one.version === other.version && one.versionNonce === other.versionNonce;
}
