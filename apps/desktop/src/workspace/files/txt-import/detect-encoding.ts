/** Text files don't say how their letters are written. Old ones come from every system there ever was. */

export type TextEncoding = 'utf-8' | 'utf-16le' | 'utf-16be' | 'latin1';

export function detectTextEncoding(bytes: Uint8Array): TextEncoding {
  const [first, second, third] = bytes;
  if (first === 0xff && second === 0xfe) return 'utf-16le';
  if (first === 0xfe && second === 0xff) return 'utf-16be';
  if (first === 0xef && second === 0xbb && third === 0xbf) return 'utf-8';
  return utf16WithoutMark(bytes) ?? (isUtf8(bytes) ? 'utf-8' : 'latin1');
}

/** Finds UTF-16 without a mark at the start: every second byte of a plain letter is zero. */
function utf16WithoutMark(bytes: Uint8Array): TextEncoding | null {
  const sample = bytes.subarray(0, 64);
  if (sample.length < 4) return null;
  const zerosFrom = (start: number) => sample.filter((byte, index) => byte === 0 && index % 2 === start).length;
  const [even, odd] = [zerosFrom(0), zerosFrom(1)];
  if (odd > sample.length / 4 && even < 2) return 'utf-16le';
  return even > sample.length / 4 && odd < 2 ? 'utf-16be' : null;
}

function isUtf8(bytes: Uint8Array): boolean {
  const decoder = new TextDecoder('utf-8', { fatal: true });
  try {
    // A letter that is cut off at the end is no mistake here.
    const text = decoder.decode(bytes, { stream: true });
    return isWhole(decoder) || /[^\0-\x7f]/.test(text);
  } catch {
    return false;
  }
}

/** Whether no half letter is left. Alone it could as well be a whole one of an older encoding. */
function isWhole(decoder: TextDecoder): boolean {
  try {
    decoder.decode();
    return true;
  } catch {
    return false;
  }
}

export function decodeTextBytes(bytes: Uint8Array, encoding = detectTextEncoding(bytes)): string {
  // What calls itself Latin-1 has the signs of Windows: "€", and quotes that curl.
  const decoder = new TextDecoder(encoding === 'latin1' ? 'windows-1252' : encoding);
  return decoder.decode(bytes).replace(/^\uFEFF/, '');
}
