/** Pages of a plain-HTTP origin are offered no digests. */
export const canDigest = () => 'subtle' in crypto;

/** SHA-256 in lower-case hex; that of a text is the one of its UTF-8. */
export async function sha256Hex(content: string | BufferSource): Promise<string> {
  const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : content;
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('');
}
