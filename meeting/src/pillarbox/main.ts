/**
 * On Google Meet an upright phone camera would be cropped to a strip in a landscape tile. This script sends a wide
 * picture in its place, with the whole person between dark bands, and the page never notices.
 */
import { quietly } from '../engine-hooks';
import { fit, restart } from './composition';
import { patchSenders } from './sender-patches';
import { type Cap, capText, heat, HIGHEST, state } from './state';
import { drawnCompositions, updateState, watch } from './substitution';

if (!window.__qvPillarbox) {
  window.__qvPillarbox = state;
  if (patchSenders()) start();
  else state.fail = 'unsupported';
}

function start(): void {
  document.addEventListener('visibilitychange', watch);
  document.addEventListener('__qvCmd', (event) => {
    quietly(() => {
      const command: unknown = 'detail' in event && JSON.parse(String(event.detail));
      if (typeof command === 'object' && command !== null && 'c' in command && command.c === 'heat') warm(command);
    });
  });
}

function warm(command: object): void {
  const { w, h, fps } = { w: 0, h: 0, fps: 0, ...command };
  const cap: Cap = {
    width: Math.min(HIGHEST.width, positive(w) ?? HIGHEST.width),
    height: Math.min(HIGHEST.height, positive(h) ?? HIGHEST.height),
    fps: Math.max(1, Math.min(HIGHEST.fps, positive(fps) ?? HIGHEST.fps)),
  };
  if (capText(cap) === capText(heat.cap)) return;
  heat.cap = cap;
  state.cap = capText(cap);
  for (const composition of drawnCompositions()) {
    fit(composition);
    restart(composition);
  }
  updateState();
}

/** A missing value or 0 asks for no limit. */
function positive(value: unknown): number | undefined {
  const number = Number(value);
  return number > 0 ? number : undefined;
}
