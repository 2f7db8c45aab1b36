/** Short names for texts, the same on every device and in every version. Anybody can find two texts with one hash. */

/** The 32-bit FNV-1a hash of the UTF-16 code units. */
export function hashText(text: string): number {
  let hash = 2_166_136_261;
  for (let index = 0; index < text.length; index += 1) hash = Math.imul(hash ^ text.charCodeAt(index), 16_777_619);
  return hash >>> 0;
}

export function hashText36(text: string): string {
  return hashText(text).toString(36);
}
