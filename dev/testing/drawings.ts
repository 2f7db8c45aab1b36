/** Drawings for tests, and an app that keeps them in memory. */
import type { DrawingElement, DrawingPoint, DrawingScene } from '@host-shared/drawing';

export const PAPER = 'rgb(255 255 255)';

/** A stroke as the whiteboard makes it. */
export function stroke(id: string, points: readonly DrawingPoint[], changes: Partial<DrawingElement> = {}) {
  const sides = [0, 1].map((axis) => points.map((point) => Number(point[axis])));
  const [width = 0, height = 0] = sides.map((side) => Math.max(...side) - Math.min(...side));
  return {
    id,
    type: 'freedraw',
    version: points.length,
    versionNonce: 1,
    isDeleted: false,
    locked: false,
    x: 0,
    y: 0,
    width,
    height,
    angle: 0,
    strokeColor: 'rgb(53 37 205)',
    strokeWidth: 4,
    points,
    pressures: [],
    simulatePressure: true,
    ...changes,
  };
}

export function sceneOf(...elements: readonly DrawingElement[]): DrawingScene {
  return { elements, background: PAPER };
}

/** What the app does for the drawing store. `journal` holds the lines of its one session. */
export function drawingFilesInMemory() {
  const texts = new Map<string, string>();
  const journal: string[] = [];
  return {
    journal,
    get: async (key: string) => texts.get(key) ?? null,
    put: async (key: string, value: string) => void texts.set(key, value),
    append: async (_key: string, line: string) => void journal.push(line),
    lines: async () => [...journal],
  };
}
