/**
 * Finds the places at which a recording in WebM can be cut: each of its clusters can be read by itself, once the file's header stands in
 * front of it.
 */

const PIECE_BYTES = 8_000_000;

const EBML = [0x1a, 0x45, 0xdf, 0xa3];
const CLUSTER = [0x1f, 0x43, 0xb6, 0x75];
/** Every cluster begins with its time. */
const TIMESTAMP = 0xe7;

export interface WebmPieces {
  /** How long the header is, which every piece needs. */
  readonly headerBytes: number;
  /** Each holds whole clusters, so it may be longer than was asked for. Together they hold all. */
  readonly ranges: readonly { readonly from: number; readonly to: number }[];
}

/** Null for another format, and where there is nothing to cut. */
export function scanWebmClusters(bytes: Uint8Array, pieceBytes = PIECE_BYTES): WebmPieces | null {
  if (!standsAt(bytes, 0, EBML)) return null;
  const clusters: number[] = [];
  for (let at = bytes.indexOf(0x1f, 4); at >= 0; at = bytes.indexOf(0x1f, at + 1)) {
    if (isClusterAt(bytes, at)) clusters.push(at);
  }
  const [first] = clusters;
  if (first === undefined || clusters.length < 2) return null;
  const starts: number[] = [];
  for (const at of clusters) {
    if (at - (starts.at(-1) ?? -Infinity) >= pieceBytes) starts.push(at);
  }
  const ranges = starts.map((from, index) => ({ from, to: starts[index + 1] ?? bytes.length }));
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
