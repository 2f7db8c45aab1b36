/** Sound that may have to be sent, or sent again. Places are frames of the capture: one sample of each channel. */

export interface AudioChunk {
  readonly frame: number;
  readonly frames: number;
  readonly bytes: Uint8Array<ArrayBuffer>;
}

export interface KeptAudio {
  readonly frames: () => number;
  /** Drops the oldest beyond `limit` frames, but never the new one; gives how many were dropped. */
  readonly add: (chunk: AudioChunk, limit: number) => number;
  /** Forgets what ends there, or before. */
  readonly forgetUntil: (frame: number) => void;
  /** Empties it. */
  readonly takeAll: () => AudioChunk[];
}

export function createKeptAudio(): KeptAudio {
  let chunks: AudioChunk[] = [];
  let frames = 0;
  const dropFirst = () => {
    frames -= chunks.shift()?.frames ?? 0;
  };
  return {
    frames: () => frames,
    add(chunk, limit) {
      chunks.push(chunk);
      frames += chunk.frames;
      let dropped = 0;
      for (; frames > limit && chunks.length > 1; dropped += 1) dropFirst();
      return dropped;
    },
    forgetUntil(frame) {
      while (chunks[0] && endOf(chunks[0]) <= frame) dropFirst();
    },
    takeAll() {
      const all = chunks;
      chunks = [];
      frames = 0;
      return all;
    },
  };
}

/** The latest run without a hole, from the given frame on. It begins there, unless something is missing. */
export function unbrokenFrom(chunks: readonly AudioChunk[], frame: number): AudioChunk[] {
  const wanted = chunks.filter((chunk) => endOf(chunk) > frame).map((chunk) => cutBefore(chunk, frame));
  const beginning = wanted.findLastIndex((chunk, index) => {
    const before = wanted[index - 1];
    return !before || endOf(before) !== chunk.frame;
  });
  return wanted.slice(Math.max(0, beginning));
}

function cutBefore(chunk: AudioChunk, frame: number): AudioChunk {
  const cut = frame - chunk.frame;
  if (cut <= 0) return chunk;
  const bytes = chunk.bytes.subarray((cut * chunk.bytes.length) / chunk.frames);
  return { frame, frames: chunk.frames - cut, bytes };
}

const endOf = ({ frame, frames }: AudioChunk) => frame + frames;
