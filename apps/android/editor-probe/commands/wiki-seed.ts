/** The search text for a link made from the selection; empty when it is too long to be a title. */
export function wikiSeedFromSelection(text: string): string {
  const seed = text.replace(/[[\]\s]+/g, ' ').trim();
  return seed.length <= LONGEST_SEED ? seed : '';
}

const LONGEST_SEED = 60;
