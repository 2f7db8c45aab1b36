/** How large uploaded files are, by their address, so that notes can say it without asking again. */

const MOST_ENTRIES = 4_000;

const sizes = new Map<string, number>();

export function rememberMediaSize(url: string, bytes: number): void {
  if (!isStoredMedia(url) || !isSize(bytes)) return;
  // Taken out first, because the order of the map tells which entries are the oldest.
  sizes.delete(url);
  sizes.set(url, bytes);
  const [oldest] = sizes.keys();
  if (sizes.size > MOST_ENTRIES && oldest !== undefined) sizes.delete(oldest);
}

/** Undefined when none is known. */
export function knownMediaSizes(
  urls: readonly string[],
  fallback?: ReadonlyMap<string, number>,
): Record<string, number> | undefined {
  const known = urls
    .filter(isStoredMedia)
    .map((url) => [url, sizes.get(url) ?? fallback?.get(url)] as const)
    .filter((entry): entry is [string, number] => isSize(entry[1]));
  return known.length > 0 ? Object.fromEntries(known) : undefined;
}

function isStoredMedia(url: string): boolean {
  return url !== '' && !url.startsWith('data:');
}

function isSize(bytes: unknown): bytes is number {
  return Number.isFinite(bytes) && Number(bytes) >= 0;
}
