/**
 * The only door to the desktop shell's host object. On the phone and in a plain browser there is none, and a shell may
 * lack any member: test each step of a path (`getDesktopBridge()?.vault?.read?.(…)`) and have an answer without it.
 */
import type { DesktopBridge } from './desktop-bridge-types';

export type { DesktopBridge } from './desktop-bridge-types';

/** Reads the object anew at every call, so it also finds one that the shell set late. */
export function getDesktopBridge(): DesktopBridge | undefined {
  return typeof window === 'undefined' ? undefined : window.quenvarlis || undefined;
}

export function hasDesktopBridge(): boolean {
  return getDesktopBridge() !== undefined;
}

/** The object as it was when this module loaded; one that comes later is never seen here. */
export const desktopBridgeAtLoad = getDesktopBridge();

export function withDesktopBridge<Result>(call: (bridge: DesktopBridge) => Result, fallback: Result): Result {
  const bridge = getDesktopBridge();
  return bridge ? call(bridge) : fallback;
}
