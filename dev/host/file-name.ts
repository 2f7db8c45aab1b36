/** A name for a file, out of an id that a page gave: it never leaves its folder, and two ids have two names. */
export function fileNameOf(id: string): string {
  return encodeURIComponent(id).replaceAll('.', '%2E');
}

/** Begins the names of live recordings, and of no others. */
export const LIVE_PREFIX = 'live-';
