/*
 * Checks undo and redo on scenes of three strokes, told apart by their ids. A history is a list of
 * scenes with the index of the one that shows; steps move the index, and new scenes go in behind
 * it. The last test builds the same kind of history from recorded patches.
 */
import { sceneOf, stroke } from '@dev/testing/drawings';
import { applyDrawingPatch, type DrawingPatch, type DrawingScene, makeDrawingPatch } from '@host-shared/drawing';
import { expect, test } from 'vitest';
import { type DrawingHistory, historyOf, moveInHistory, pushScene } from './drawing-history';

const a = stroke('a', [[0, 0]]);
const b = stroke('b', [[0, 0]]);
const c = stroke('c', [[0, 0]]);
const blank = sceneOf();
const one = sceneOf(a);
const two = sceneOf(a, b);

const shownIn = ({ scenes, index }: DrawingHistory) => scenes[index]?.elements.map(({ id }) => id).join('');
/**
 * Holds blank, one and two, with the index at 2.
 */
const begun = [one, two].reduce(pushScene, { scenes: [blank], index: 0 });

test('steps are undone and redone up to either end, until something new is drawn', () => {
  const undone = moveInHistory(begun, 'undo');
  expect(undone && shownIn(undone)).toBe('a');
  expect(undone && moveInHistory(undone, 'redo')).toMatchObject({ index: 2 });
  expect(moveInHistory(begun, 'redo')).toBeNull();
  expect(moveInHistory({ scenes: [blank], index: 0 }, 'undo')).toBeNull();
  // Copies with equal contents are no step: the very same history comes back.
  expect(pushScene(begun, sceneOf({ ...a }, { ...b }))).toBe(begun);
  // Drawing after an undo drops the scene with b, so nothing is left to redo.
  const other = undone && pushScene(undone, sceneOf(a, c));
  expect(other && shownIn(other)).toBe('ac');
  expect(other && moveInHistory(other, 'redo')).toBeNull();
});

test('what a step brings back is newer than what showed, and everything else stays the same object', () => {
  // Undo must bring back the old colour under version 8, one above the 7 that showed.
  const green = { ...b, strokeColor: 'green', version: 7 };
  const undone = moveInHistory(pushScene(begun, sceneOf(a, green)), 'undo');
  const [same, back] = undone?.scenes[undone.index]?.elements ?? [];
  expect(same).toBe(a);
  expect(back).toEqual({ ...b, version: 8 });
});

test('a drawing that is opened again has its steps, a stroke that was cut off among them', () => {
  const records: DrawingPatch[] = [];
  let scene: DrawingScene = blank;
  // Each patch starts from the scene that the one before left, so the order of the calls matters.
  const record = (next: DrawingScene, boundary: boolean, history?: DrawingPatch['history']) => {
    const patch = { ...makeDrawingPatch(scene, next, boundary), ...(history && { history }) };
    records.push(patch);
    scene = applyDrawingPatch(scene, patch);
  };
  const session = () => historyOf({ initial: blank, records });
  record(one, true);
  record(two, true);
  // Marked as undo, this patch moves the index back to 1 and adds no fourth scene.
  record(one, true, 'undo');
  expect(shownIn(session())).toBe('a');
  expect(session()).toMatchObject({ index: 1, scenes: { length: 3 } });

  // No boundary follows this stroke, yet it counts as a step that can be undone.
  record(sceneOf(a, c), false);
  const undone = moveInHistory(session(), 'undo');
  expect(undone && shownIn(undone)).toBe('a');
});
