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
