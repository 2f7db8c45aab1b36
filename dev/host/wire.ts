/** Calls and answers of the vault as text: JSON, with bytes as base64. */

const BYTES = '$bytes';

export function toWire(value: unknown): string {
  return JSON.stringify(value, (_, part: unknown) => (part instanceof Uint8Array ? { [BYTES]: base64Of(part) } : part));
}

export function fromWire(text: string): unknown {
  return JSON.parse(text, (_, part: unknown) => {
    const written = typeof part === 'object' && part !== null && BYTES in part ? part[BYTES] : undefined;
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
