/**
 * The shell's copies of files that are to be transcribed. What isn't a WAV file is decoded by the page, because a browser can; a WAV
 * is cut here by its bytes, so hours of sound never fill the page. Copies stay until the folder is emptied.
 */
import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { mkdir, open, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { listen, speakerOf } from '../../sound/listen';
import { numbersRecording } from '../../sound/recording';
import { fileNameOf } from '../file-name';
import { wavFormatOf } from './wav-format';

interface KeptFile {
  readonly name: string;
  readonly size: number;
  readonly lastModified: number;
}

interface Piece {
  readonly id: string;
  /** Without it, the file as it is. */
  readonly chunk?: number;
  readonly offset?: number;
  readonly length?: number;
}

/** As much as speech engines hear at once. */
const PIECE_SECONDS = 30;

export function mediaMembers(folder: string) {
  const place = (id: string, name: 'original' | 'sound') => join(folder, `${fileNameOf(id)}.${name}`);

  /** Undefined where the sound has to be decoded first. */
  const soundOf = async (id: string) => {
    for (const name of ['sound', 'original'] as const) {
      const format = await wavFormatOf(place(id, name));
      if (format) return { path: place(id, name), ...format };
    }
    return undefined;
  };

  /** Without a number, the whole sound. */
  const pieceOf = async (id: string, chunk?: number): Promise<Uint8Array> => {
    const sound = await soundOf(id);
    if (!sound) throw new Error('The file is not prepared.');
    const length = chunk === undefined ? sound.length : PIECE_SECONDS * sound.bytesPerSecond;
    const from = (chunk ?? 0) * length;
    const data = await bytesAt(sound.path, sound.start + from, Math.min(length, sound.length - from));
    const head = Buffer.from(sound.head);
    head.writeUInt32LE(data.length, head.length - 4);
    return Buffer.concat([head, data]);
  };

  return {
    'media.stageSource': async ({ name, size, lastModified }: KeptFile) => {
      await mkdir(folder, { recursive: true });
      const id = randomBytes(32).toString('hex');
      await writeFile(place(id, 'original'), '');
      return { id, name, size, lastModified };
    },
    'media.stageSourcePart': async ({ id, offset }: { id: string; offset: number }, bytes: Uint8Array) => {
      const file = await open(place(id, 'original'), 'r+');
      try {
        await file.write(bytes, 0, bytes.length, offset);
      } finally {
        await file.close();
      }
    },
    /** For the page's end: what it decoded. */
    'media.keepSound': (id: string, wav: Uint8Array) => writeFile(place(id, 'sound'), wav),
    'media.prepareSource': async (id: string) => {
      const sound = await soundOf(id);
      if (!sound) return null;
      const seconds = sound.length / sound.bytesPerSecond;
      const chunks = Array.from({ length: Math.ceil(seconds / PIECE_SECONDS) }, (_, index) => ({
        durationSeconds: Math.min(PIECE_SECONDS, seconds - index * PIECE_SECONDS),
      }));
      const { size: originalBytes } = await stat(place(id, 'original'));
      return { id, leaseId: randomUUID(), chunks, originalBytes };
    },
    /** For the page's end: what it pretends to have downloaded. */
    'media.keepNumbers': async (seconds: number) => {
      await mkdir(folder, { recursive: true });
      const id = randomBytes(32).toString('hex');
      await writeFile(place(id, 'original'), numbersRecording({ seconds }));
      return id;
    },
    'media.readSource': async ({ id, chunk, offset = 0, length }: Piece) => {
      if (chunk !== undefined) return pieceOf(id, chunk);
      const path = place(id, 'original');
      return bytesAt(path, offset, length ?? (await stat(path)).size);
    },
    'media.localAudioUrl': async (id: string) => `quenvarlis-media://${ACCOUNT_KEY}/${id}`,

    'localTranscription.run': async ({ source }: { source: { sourceId: string; chunkIndex?: number } }) => {
      const { channels } = await listen(await pieceOf(source.sourceId, source.chunkIndex));
      const words = channels[0] ?? [];
      const before = (source.chunkIndex ?? 0) * PIECE_SECONDS;
      return {
        text: words.map(({ word }) => word).join(' '),
        segments: words.map(({ word, start }) => ({
          text: word,
          start: before + start,
          end: before + start + 0.5,
          speaker: String(speakerOf(word)),
        })),
      };
    },
  };
}

/** The shell knows whose files it keeps; here they are all the developer's. */
const ACCOUNT_KEY = createHash('sha256').update('workbench').digest('hex');

async function bytesAt(path: string, offset: number, length: number): Promise<Buffer> {
  const file = await open(path, 'r');
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(Math.max(0, length)), 0, Math.max(0, length), offset);
    return buffer.subarray(0, bytesRead);
  } finally {
    await file.close();
  }
}
