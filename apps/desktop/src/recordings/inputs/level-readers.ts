/** One reader of levels for each stream that is listened to, for as long as it is. */
import type { MicLevelReader } from '@/recordings/audio/mic-level';
import type { CreateReader } from './input-signal';

export interface LevelReaders {
  /** Null for no stream, and for one that can't be read. */
  readonly read: (stream: MediaStream | null | undefined) => number | null;
  /** Closes all others. */
  readonly keep: (streams: readonly (MediaStream | null | undefined)[]) => void;
}

export function createLevelReaders(createReader: CreateReader): LevelReaders {
  const readers = new Map<MediaStream, MicLevelReader | null>();
  const readerOf = (stream: MediaStream) => {
    const known = readers.get(stream);
    if (known !== undefined) return known;
    // One that ends by itself isn't made again: it would fail again, four times a second.
    const reader = createReader(stream, () => readers.has(stream) && readers.set(stream, null));
    readers.set(stream, reader);
    return reader;
  };
  return {
    read(stream) {
      const reader = stream && readerOf(stream);
      return reader?.isListening() ? reader.read() : null;
    },
    keep(streams) {
      for (const [stream, reader] of readers) {
        if (streams.includes(stream)) continue;
        reader?.close();
        readers.delete(stream);
      }
    },
  };
}
