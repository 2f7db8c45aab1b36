/** Whether a file holds these bytes at this place; each character of `signature` stands for the byte of its code. */
export function hasSignature(bytes: Uint8Array, signature: string, at = 0): boolean {
  return Array.from(signature).every((char, index) => bytes[at + index] === char.charCodeAt(0));
}
