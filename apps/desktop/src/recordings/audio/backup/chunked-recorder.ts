/** Records a stream in pieces that can be kept as they come. Only together, from the first one on, do they make a recording. */
export function startChunkedRecorder(
  stream: MediaStream,
  onChunk: (chunk: Blob) => void,
  timesliceMs = 1500,
  { onStart, ...quality }: { readonly onStart?: () => void; readonly audioBitsPerSecond?: number } = {},
): MediaRecorder {
  const opus = 'audio/webm;codecs=opus';
  const mimeType = MediaRecorder.isTypeSupported(opus) ? opus : 'audio/webm';
  const recorder = new MediaRecorder(stream, { mimeType, ...quality });
  if (onStart) recorder.addEventListener('start', onStart, { once: true });
  recorder.addEventListener('dataavailable', ({ data }) => {
    if (data.size > 0) onChunk(data);
  });
  recorder.start(timesliceMs);
  return recorder;
}

const TOGETHER = 40;
const joined = new WeakSet<Blob>();

/**
 * Adds a piece to those of a recording. Every forty become one, for a browser needs a moment for each part of a whole: an hour in
 * pieces of a quarter of a second would stop the page for a second.
 */
export function addChunk(chunks: Blob[], chunk: Blob): void {
  chunks.push(chunk);
  const single = chunks.length - 1 - chunks.findLastIndex((other) => joined.has(other));
  if (single < TOGETHER) return;
  const whole = new Blob(chunks.slice(-single));
  joined.add(whole);
  chunks.splice(-single, single, whole);
}
