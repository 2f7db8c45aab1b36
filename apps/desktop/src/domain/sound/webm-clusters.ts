/**
 * Finds the places at which a recording in WebM can be cut: each of its clusters can be read by itself, once the file's header stands in
 * front of it.
 */

/** About a minute of speech. Longer pieces stop the page while it looks through them, and an hour takes hundreds of megabytes. */
const PIECE_BYTES = 1_000_000;

const EBML = [0x1a, 0x45, 0xdf, 0xa3];
const CLUSTER = [0x1f, 0x43, 0xb6, 0x75];
/** Every cluster begins with its time. */
const TIMESTAMP = 0xe7;

/** Looked through at once. */
const STEP_BYTES = 4_000_000;
/** The longest beginning of a cluster: its name, its size and the name of its time. */
const BEGINNING_BYTES = 13;

export interface WebmPieces {
  /** How long the header is, which every piece needs. */
  readonly headerBytes: number;
  /** Each holds whole clusters, so it may be longer than was asked for. Together they hold all. */
  readonly ranges: readonly { readonly from: number; readonly to: number }[];
}

/** Null for another format, and where there is nothing to cut. */
export async function scanWebmClusters(recording: Blob, pieceBytes = PIECE_BYTES): Promise<WebmPieces | null> {
  const clusters: number[] = [];
  for (let from = 0; from < recording.size; from += STEP_BYTES) {
    const bytes = new Uint8Array(await recording.slice(from, from + STEP_BYTES + BEGINNING_BYTES).arrayBuffer());
    if (from === 0 && !standsAt(bytes, 0, EBML)) return null;
    for (let at = bytes.indexOf(0x1f); at >= 0 && at < STEP_BYTES; at = bytes.indexOf(0x1f, at + 1)) {
      // Sound is full of the first byte.
      if (bytes[at + 1] === CLUSTER[1] && isClusterAt(bytes, at)) clusters.push(from + at);
    }
  }
  const [first] = clusters;
  if (first === undefined || clusters.length < 2) return null;
  const starts: number[] = [];
  for (const at of clusters) {
    if (at - (starts.at(-1) ?? -Infinity) >= pieceBytes) starts.push(at);
  }
  const ranges = starts.map((from, index) => ({ from, to: starts[index + 1] ?? recording.size }));
  return { headerBytes: first, ranges };
}

/** The four bytes of its name may also stand in the midst of the sound. */
function isClusterAt(bytes: Uint8Array, at: number): boolean {
  const size = bytes[at + 4] ?? 0;
  // The leading zeros of the size tell how many more bytes it has.
  return size > 0 && standsAt(bytes, at, CLUSTER) && bytes[at + 4 + Math.clz32(size) - 23] === TIMESTAMP;
}

function standsAt(bytes: Uint8Array, at: number, expected: readonly number[]): boolean {
  return expected.every((byte, index) => bytes[at + index] === byte);
}
