/**
 * Lower case in which every letter keeps its place, so that where something is found is also its place in the original. Plain
 * lower-casing makes "İ" longer, and writes a "Σ" at the end of a word in another way than elsewhere.
 */
export function sameLengthLowerCase(text: string): string {
  return text.replace(/[İΣς]/g, (letter) => (letter === 'İ' ? 'i' : 'σ')).toLowerCase();
}
