/** Calls and answers as text: JSON, with bytes as base64. Many bytes go by themselves, as this type of content. */

export const BYTES = 'application/octet-stream';
const BASE64 = '$bytes';

export function toWire(value: unknown): string {
  return JSON.stringify(value, (_, part: unknown) =>
    part instanceof Uint8Array ? { [BASE64]: base64Of(part) } : part,
  );
}

export function fromWire(text: string): unknown {
  return JSON.parse(text, (_, part: unknown) => {
    const written = typeof part === 'object' && part !== null && BASE64 in part ? part[BASE64] : undefined;
    return typeof written === 'string' ? Uint8Array.from(atob(written), (sign) => sign.charCodeAt(0)) : part;
  });
}

function base64Of(bytes: Uint8Array): string {
  const pieces: string[] = [];
  // A call takes no more arguments than this safely.
  for (let at = 0; at < bytes.length; at += 32_768) {
    pieces.push(String.fromCharCode(...bytes.subarray(at, at + 32_768)));
  }
  return btoa(pieces.join(''));
}
