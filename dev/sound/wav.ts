/** Sound as a WAV file, with samples of 16 bits. Also for pages, where Node is not. */

export function wavOf(channels: readonly Int16Array[], rate: number): Uint8Array<ArrayBuffer> {
  // The first channel sets the length: a shorter one is filled up with silence, a longer one is
  // cut.
  const length = channels[0]?.length ?? 0;
  const frame = channels.length * 2;
  const bytes = new Uint8Array(44 + length * frame);
  const view = new DataView(bytes.buffer);
  const write = (at: number, text: string) => bytes.set(new TextEncoder().encode(text), at);
  write(0, 'RIFF');
  // Counts what follows these first 8 bytes, so 36 of the 44 header bytes and the samples.
  view.setUint32(4, 36 + length * frame, true);
  write(8, 'WAVEfmt ');
  view.setUint32(16, 16, true);
  view.setUint16(20, 1, true);
  view.setUint16(22, channels.length, true);
  view.setUint32(24, rate, true);
  view.setUint32(28, rate * frame, true);
  view.setUint16(32, frame, true);
  view.setUint16(34, 16, true);
  write(36, 'data');
  view.setUint32(40, length * frame, true);
  const samples = new Int16Array(bytes.buffer, 44);
  for (const [channel, own] of channels.entries()) {
    // Channels take turns: of two, sample 3 of the second lands at 3 × 2 + 1 = 7.
    for (let i = 0; i < length; i += 1) samples[i * channels.length + channel] = own[i] ?? 0;
  }
  return bytes;
}
