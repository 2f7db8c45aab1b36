/*
 * Checks that a patch made from two scenes turns the first into the second, and that requests with
 * a bad kind, owner or session id are refused. One test follows a single growing stroke through
 * its short form and its failures. A property test chains patches, each applied to the result of
 * the one before.
 */
import { sceneOf, stroke } from '@dev/testing/drawings';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { applyDrawingPatch, type DrawingScene, makeDrawingPatch, validateDrawingRequest } from './drawing';

const line = (length: number) => Array.from({ length }, (_, index) => [index, index * 2] as const);

test('a stroke that only grew is kept as its new points, and fits no other stroke', () => {
  // There are two pressures per point, so the patch must cut them at their own old count, 20, and
  // not at the 10 points.
  const [old, grown] = [10, 14].map((length) => sceneOf(stroke('a', line(length), { pressures: line(length).flat() })));
  const patch = makeDrawingPatch(old!, grown!, false);
  expect(patch.elements).toEqual([expect.not.objectContaining({ points: expect.anything() })]);
  expect(patch.segments['a']).toMatchObject({ from: 10, points: line(14).slice(10) });
  expect(applyDrawingPatch(old!, patch)).toEqual(grown);
  expect(() => applyDrawingPatch(sceneOf(stroke('a', line(12))), patch)).toThrow('El diario de trazos está incompleto');

  // The first point differs from the old [0, 0], so this is no growth and the stroke is sent
  // whole.
  const moved = sceneOf(stroke('a', [[5, 5], ...line(14).slice(1)]));
  expect(makeDrawingPatch(old!, moved, false)).toMatchObject({ elements: moved.elements, segments: {} });
  expect(() => applyDrawingPatch(sceneOf(), { ...patch, elements: [], segments: {} })).toThrow(
    'Falta un objeto del dibujo',
  );
});

test('whatever is drawn, moved, deleted or put to the back, each patch leads to the next scene', () => {
  // The id "__proto__" shows that segments are stored and looked up as own keys, not through the
  // prototype.
  const element = fc
    .record({
      id: fc.constantFrom('a', 'b', 'c', '__proto__'),
      points: fc.array(fc.tuple(fc.integer(), fc.integer()), { minLength: 1, maxLength: 4 }),
      isDeleted: fc.boolean(),
    })
    .map(({ id, points, isDeleted }) => stroke(id, points, { isDeleted }));
  const elements = fc.uniqueArray(element, { selector: ({ id }) => id });
  fc.assert(
    fc.property(fc.array(elements, { maxLength: 6 }), (drawn) => {
      let accepted: DrawingScene = sceneOf();
      drawn.forEach((next, step) => {
        // A new version at each step marks the elements as changed; points that moved without a
        // change in version or number would be left out of the patch.
        const scene = sceneOf(...next.map((one) => ({ ...one, version: step })));
        // The trip through JSON shows that a patch still applies after being written out as text.
        accepted = applyDrawingPatch(accepted, JSON.parse(JSON.stringify(makeDrawingPatch(accepted, scene, true))));
        expect(accepted).toEqual(scene);
      });
    }),
    { seed: 1 },
  );
});

/**
 * The id is exactly at the limit of 2048 characters; a case below goes one over.
 */
const owner = { accountId: 'ana', kind: 'document', id: 'n'.repeat(2048), panelId: 'p' };
test.each([
  [{ kind: 'find', owner }, null],
  [{ kind: 'read', owner, id: 'a-1'.repeat(20) }, null],
  [{ kind: 'drop', owner }, 'Solicitud de dibujo inválida'],
  [{ kind: 'find' }, 'No se pudo comprobar el dueño del dibujo'],
  [{ kind: 'find', owner: { ...owner, id: 'n'.repeat(2049) } }, 'No se pudo comprobar el dueño del dibujo'],
  [{ kind: 'find', owner: { ...owner, kind: 'vault' } }, 'No se pudo comprobar el dueño del dibujo'],
  [{ kind: 'read', owner, id: 'a'.repeat(81) }, 'Sesión de dibujo inválida'],
  [{ kind: 'read', owner, id: '../a' }, 'Sesión de dibujo inválida'],
])('request %#', (request, refusal) => {
  if (refusal === null) validateDrawingRequest(request);
  else expect(() => validateDrawingRequest(request)).toThrow(refusal);
});
