/** A cut-out piece of a text without half an emoji at either end, which the cloud would refuse to store. */
export function wholeCharacters(piece: string): string {
  return piece.replace(/^[\uDC00-\uDFFF]|[\uD800-\uDBFF]$/g, '');
}
