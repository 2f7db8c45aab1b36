/** Keeps several views of a section from bringing back its missing words at once, and words from being asked for twice. */
import { followAccount } from '@/foundation/account/account-action';
import type { GapRetryResult } from '@/text/transcript/merge-recovered-turns';

const running = new Set<string>();

/** False while another view works on the section with this key. */
export function claimGapRetry(key: string): boolean {
  if (running.has(key)) return false;
  running.add(key);
  return true;
}

export function releaseGapRetry(key: string): void {
  running.delete(key);
}

const held = new Map<string, { readonly result: GapRetryResult; readonly isOurs: () => boolean }>();

/** Keeps what couldn't be written, for the next attempt of the same person. */
export function holdGapRetryResult(key: string, result: GapRetryResult): void {
  held.set(key, { result, isOurs: followAccount() });
}

/** Forgets it. Null when nothing is held. */
export function takeGapRetryResult(key: string): GapRetryResult | null {
  const kept = held.get(key);
  held.delete(key);
  return kept?.isOurs() ? kept.result : null;
}
