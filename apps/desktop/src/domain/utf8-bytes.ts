/** How many bytes a text takes where it is stored or sent. */
export function utf8Bytes(text: string): number {
  return new TextEncoder().encode(text).length;
}
