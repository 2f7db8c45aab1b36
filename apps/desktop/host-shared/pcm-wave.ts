/** Sound as plain samples of 16 bits, the form that speech services and WAV files take. */

/** Little-endian and without a header. What is louder than full strength is cut. */
export function floatToPcm16(samples: Float32Array): ArrayBuffer {
  const view = new DataView(new ArrayBuffer(samples.length * 2));
  for (const [index, sample] of samples.entries()) {
    const cut = Math.max(-1, Math.min(1, sample));
    view.setInt16(index * 2, cut * (cut < 0 ? 32_768 : 32_767), true);
  }
  return view.buffer;
}

/** One channel at 16 kHz. The pieces are what `floatToPcm16` gives, in their order. */
export function encodeWav16kMono(pieces: readonly ArrayBuffer[]): Blob {
  const bytes = pieces.reduce((sum, { byteLength }) => sum + byteLength, 0);
  const header = new DataView(new ArrayBuffer(44));
  const write = (at: number, text: string) => new Uint8Array(header.buffer).set(new TextEncoder().encode(text), at);
  write(0, 'RIFF');
  header.setUint32(4, 36 + bytes, true);
  write(8, 'WAVEfmt ');
  header.setUint32(16, 16, true);
  header.setUint16(20, 1, true);
  header.setUint16(22, 1, true);
  header.setUint32(24, 16_000, true);
  header.setUint32(28, 32_000, true);
  header.setUint16(32, 2, true);
  header.setUint16(34, 16, true);
  write(36, 'data');
  header.setUint32(40, bytes, true);
  return new Blob([header, ...pieces], { type: 'audio/wav' });
}
