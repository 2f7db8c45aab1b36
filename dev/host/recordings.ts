/**
 * The recordings and dictated texts that the app keeps, as real files. A disk can be full, slow or broken: `trouble` is how this one
 * behaves from now on.
 */
import { EventEmitter, once } from 'node:events';
import { appendFile, mkdir, readdir, readFile, rm, stat, truncate } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileNameOf, LIVE_PREFIX } from './file-name';
import { liveRecordings } from './live-recordings';
import { meetingJournals } from './meeting-journals';
import type { RecordingTrouble } from './recording-trouble';
import { writeWhole } from './write-whole';

interface Sound {
  readonly mimeType: string;
  readonly bytes: Uint8Array;
}

/**
 * A live copy goes to the live recordings, and only there does `offset` count. Any other kind is
 * written whole under a name of its own, so it never replaces the session's file.
 */
interface QuitCopy {
  readonly sessionId: string;
  readonly kind: string;
  readonly bytes: Uint8Array;
  readonly offset?: number;
}

/** A recording of a dictation is known by its path. */
interface Consolidated {
  readonly sessionId?: string;
  readonly unlinked?: boolean;
}

const SLOW_MS = 1500;
/**
 * Read both ways: a type finds its ending, an ending its type. Files with other endings are
 * invisible to listing, finding and reading.
 */
const KINDS = new Map([
  ['.webm', 'audio/webm'],
  ['.ogg', 'audio/ogg'],
  ['.wav', 'audio/wav'],
  ['.txt', 'text/plain'],
]);

/**
 * All members share one `trouble`, which `taken` looks up at each write, so a change also holds
 * for recordings already begun.
 */
export function recordingMembers(folder: string) {
  let trouble: RecordingTrouble = 'none';
  // Wakes the writes that hang.
  const disk = new EventEmitter();

  const pathOf = (id: string, mimeType: string) => {
    // Compares beginnings, because a type may carry parameters: "audio/ogg;codecs=opus" gives
    // ".ogg". A type that isn't listed gives ".webm".
    const [ending = '.webm'] = [...KINDS].find(([, type]) => mimeType.startsWith(type)) ?? [];
    return join(folder, `${fileNameOf(id)}${ending}`);
  };
  /** The recording of a session, whatever its format. */
  const find = async (id: string) =>
    (await namesIn(folder)).find((name) => basename(name, extname(name)) === fileNameOf(id) && !name.endsWith('.txt'));

  /** What of the bytes this disk takes now. */
  const taken = async (bytes: Uint8Array) => {
    if (trouble === 'refuses') throw new Error('EIO: i/o error, write');
    if (trouble === 'full') throw new Error('ENOSPC: no space left on device, write');
    if (trouble === 'slow') await wait(SLOW_MS);
    // What hangs is written once the disk is back, however late that is.
    if (trouble === 'hangs') await once(disk, 'change');
    // Half, rounded down: of 5 bytes, 2 are kept. The caller gets no error and can tell only by
    // the count in the answer.
    return trouble === 'writes too little' ? bytes.subarray(0, bytes.length >> 1) : bytes;
  };
  const append = async (path: string, given: Uint8Array) => {
    const bytes = await taken(given);
    await mkdir(folder, { recursive: true });
    // Taken before the write, as it is the length to go back to; 0 if there is no file yet.
    const before = await sizeOf(path);
    try {
      await appendFile(path, bytes);
    } catch (failure) {
      // A disk that is really full may have taken a part.
      await truncate(path, before).catch(() => undefined);
      // The caller learns of the failed write, even when cutting the file back failed too. With
      // the part gone, sending the same bytes again doesn't double them.
      throw failure;
    }
    return { path, bytes: bytes.length };
  };
  // Goes through the disk's trouble, whereas `write` alone passes it by.
  const save = async (path: string, given: Uint8Array) => write(path, await taken(given));
  const write = async (path: string, bytes: Uint8Array) => {
    await writeWhole(path, bytes);
    return { path, bytes: bytes.length };
  };

  // Gets the same `taken`, so live recordings and dictations suffer the same trouble.
  const live = liveRecordings(folder, taken);

  return {
    /** For the workbench and for tests. */
    setTrouble: async (next: RecordingTrouble) => {
      trouble = next;
      // Every write that hangs goes on now, whatever the new trouble is.
      disk.emit('change');
    },
    calls: {
      ...meetingJournals(join(folder, 'meetings'), taken),
      // The type is part of the path, so all chunks of a session must come with the same one to
      // end up in one file.
      streamDictationChunk: async ({ sessionId, mimeType, bytes }: Sound & { readonly sessionId: string }) =>
        append(pathOf(sessionId, mimeType), bytes),
      // Nothing has to be closed, since each chunk was appended on its own. Null means that no
      // chunk of this session was kept.
      finalizeDictationStream: async (sessionId: string) => {
        const name = await find(sessionId);
        return name ? { path: join(folder, name), bytes: await sizeOf(join(folder, name)) } : null;
      },
      // A session without a recording is no error, and its text stays, because `find` passes over
      // ".txt".
      discardDictationStream: async (sessionId: string) => {
        const name = await find(sessionId);
        if (name) await rm(join(folder, name));
      },
      saveDictationAudio: async ({ processId, mimeType, bytes }: Sound & { readonly processId: string }) =>
        save(pathOf(processId, mimeType), bytes),
      // Lies beside the audio of the same process, with only the ending to tell them apart.
      saveTranscriptRecovery: async ({ processId, text }: { readonly processId: string; readonly text: string }) =>
        save(pathOf(processId, 'text/plain'), new TextEncoder().encode(text)),
      // The person says where these go, and that is no disk in trouble.
      'quitFlush.saveCopy': async ({ sessionId, kind, bytes, offset = 0 }: QuitCopy) =>
        kind === 'live'
          ? live.copyForQuit({ sessionId, bytes, offset })
          : write(pathOf(`${sessionId} at the end`, kind === 'text' ? 'text/plain' : 'audio/webm'), bytes),

      // A dictation needs no beginning: its first chunk makes the file.
      beginRecoveryRecording: async ({ sessionId, kind }: Pick<QuitCopy, 'sessionId' | 'kind'>) =>
        kind === 'live' ? live.begin(sessionId) : undefined,
      streamLiveChunk: live.write,
      finalizeLiveStream: live.finish,
      // Removes a live recording only when told both its session and that it is unlinked;
      // otherwise nothing happens.
      consolidateRecoveryRecording: async ({ sessionId, unlinked }: Consolidated) =>
        sessionId && unlinked ? live.remove(sessionId) : undefined,

      listRecoveryRecordings: async () =>
        Promise.all(
          (await namesIn(folder))
            .filter((name) => !name.endsWith('.txt'))
            .map(async (name) => {
              const path = join(folder, name);
              const { size, mtimeMs } = await stat(path);
              // The kind isn't stored anywhere; the beginning of the name tells it.
              const kind = name.startsWith(LIVE_PREFIX) ? 'live' : 'dictation';
              return { path, name, kind, mimeType: KINDS.get(extname(name)) ?? '', bytes: size, mtimeMs };
            }),
        ),
      readRecoveryRecording: async (path: string) => {
        // Only the last part of the path counts, and it must be a name in this folder; anything
        // else gives null. Unlike the list, this also finds texts.
        const name = basename(path);
        if (!(await namesIn(folder)).includes(name)) return null;
        return { bytes: new Uint8Array(await readFile(join(folder, name))), mimeType: KINDS.get(extname(name)) ?? '' };
      },
    },
  };
}

/** Without those that are only being written. */
async function namesIn(folder: string): Promise<string[]> {
  // Until something is first written there may be no folder, which counts as an empty one.
  const names = await readdir(folder).catch(() => []);
  return names.filter((name) => KINDS.has(extname(name)));
}

/**
 * A file that isn't there has size 0, which `append` relies on for the first chunk.
 */
async function sizeOf(path: string): Promise<number> {
  return stat(path).then(
    ({ size }) => size,
    () => 0,
  );
}
