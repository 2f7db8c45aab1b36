/**
 * Files that the desktop host keeps for transcription. The page never decodes one and never holds more than one part of it: the
 * host prepares its copy, and gives it back piece by piece. A job can so begin again long after the person picked the file.
 */
import { MEDIA_COPY_MAX_BYTES, MEDIA_PART_BYTES } from '@/domain/size-limits';
import { bytesFrom, fieldsOf, listOf, numberFrom, textOrNull } from '@/domain/unknown-value';
import { followAccount } from '@/foundation/account/account-action';
import { raceAbort, throwIfAborted } from '@/foundation/failures/abort';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '../../translate';

/** The host's record of a file that it keeps. */
export interface LocalMediaSource {
  readonly id: string;
  readonly name: string;
  readonly size: number;
  readonly lastModified: number;
}

/** For who told the person to pick a file, and for the host's own words about it. */
const mediaError = (key: TextKey) => new PersonFacingError(translateNow(key), 'INVALID_FILE');

const media = () => getDesktopBridge()?.media;

// Registered

interface KeptFile {
  readonly source: Promise<LocalMediaSource>;
  readonly isOurs: () => boolean;
}

const kept = new WeakMap<File, KeptFile>();

/**
 * Hands the file to the host, once for all who ask; it goes on when the first of them gives up. One that can't be read is tried
 * again the next time.
 */
export async function localSourceForFile(file: File): Promise<LocalMediaSource> {
  const known = kept.get(file);
  if (known) {
    if (!known.isOurs()) throw new PersonFacingError(translateNow('transcriptionNotice.accountChangedReselect'));
    return known.source;
  }
  if (file.size === 0) throw mediaError('main.media.emptyFile');
  const source = registerLocalMediaSource(file);
  kept.set(file, { source, isOurs: followAccount() });
  source.catch(() => kept.delete(file));
  return source;
}

async function registerLocalMediaSource(file: File): Promise<LocalMediaSource> {
  const { registerSource, stageSource, stageSourcePart } = media() ?? {};
  if (!registerSource) throw mediaError('transcriptionNotice.prepareNeedsUpdatedApp');
  const registered = await registerSource(file);
  if (registered) return readLocalSource(registered);

  // The host can't take it from where it lies, so its bytes go over one part at a time.
  if (!stageSource || !stageSourcePart) throw mediaError('transcriptionNotice.localKeepUnavailable');
  if (file.size > MEDIA_COPY_MAX_BYTES) throw mediaError('main.media.copyTooLarge');
  const { name, size, lastModified } = file;
  const source = readLocalSource(await stageSource({ name, size, lastModified }));
  for (let offset = 0; offset < size; offset += MEDIA_PART_BYTES) {
    const bytes = new Uint8Array(await partOf(file, offset));
    await stageSourcePart({ id: source.id, offset, bytes });
  }
  return source;
}

/** The stick on which it lies may be gone by now. */
async function partOf(file: File, offset: number): Promise<ArrayBuffer> {
  try {
    return await file.slice(offset, offset + MEDIA_PART_BYTES).arrayBuffer();
  } catch (failure) {
    throw new PersonFacingError(translateNow('main.media.unreadable'), 'INVALID_FILE', { cause: failure });
  }
}

/** Reads the host's answer about a file that it keeps. */
export function readLocalSource(value: unknown): LocalMediaSource {
  const { id, name, size, lastModified } = fieldsOf(value);
  if (typeof id !== 'string' || id === '') throw new Error('The host named no source for the file.');
  return {
    id,
    name: textOrNull(name) ?? '',
    size: numberFrom(size) ?? 0,
    lastModified: numberFrom(lastModified) ?? 0,
  };
}

/** Stands for a file that the host still has: it holds no bytes itself. */
export function fileForLocalSource(source: LocalMediaSource): File {
  const { name, size, lastModified } = source;
  const file = new File([], name, { lastModified });
  Object.defineProperty(file, 'size', { value: size });
  kept.set(file, { source: Promise.resolve(source), isOurs: followAccount() });
  return file;
}

// Prepared

/** A file whose sound the host holds ready, until it is released. */
export interface PreparedMedia {
  readonly sourceId: string;
  /** Missing where the host keeps no lease. */
  readonly leaseId: string | undefined;
  /** In seconds, piece by piece. */
  readonly pieces: readonly number[];
  readonly originalBytes: number;
  /** Ties what the host holds to a job. */
  bindJob(jobId: string): Promise<void>;
  /** A part of the file as it is. */
  readOriginal(offset: number, length: number): Promise<Blob>;
  release(): Promise<void>;
}

interface PrepareOptions {
  readonly signal?: AbortSignal;
  /** Undefined for a sign of life that doesn't say how far it is. */
  readonly onProgress?: (share: number | undefined) => void;
}

export async function prepareLocalMediaSource(
  file: File,
  { signal, onProgress }: PrepareOptions = {},
): Promise<PreparedMedia> {
  throwIfAborted(signal);
  const { id } = await raceAbort(localSourceForFile(file), signal);
  const { prepareSource, cancelSource, onPrepareActivity } = media() ?? {};
  if (!prepareSource) throw mediaError('transcriptionNotice.prepareUnavailableUpdate');

  const cancel = () => void tellHost('transcription.prepare.cancel', () => cancelSource?.(id));
  const unfollow = onPrepareActivity?.((activity) => {
    const { id: prepared, fraction } = fieldsOf(activity);
    onProgress?.(prepared === id ? numberFrom(fraction) : undefined);
  });
  signal?.addEventListener('abort', cancel);
  const preparing = (async () => preparedMedia(await prepareSource(id)))();
  try {
    return await raceAbort(preparing, signal);
  } catch (failure) {
    // It may still come, and would be held ready for nobody.
    void preparing.then(({ release }) => release()).catch(() => undefined);
    throw failure;
  } finally {
    signal?.removeEventListener('abort', cancel);
    unfollow?.();
  }
}

/** Reads the host's answer. */
export function preparedMedia(value: unknown): PreparedMedia {
  const prepared = fieldsOf(value);
  const sourceId = String(prepared['id']);
  const leaseId = textOrNull(prepared['leaseId']) ?? undefined;
  const lease = { id: sourceId, leaseId };
  return {
    sourceId,
    leaseId,
    pieces: listOf(prepared['chunks']).map((chunk) => numberFrom(fieldsOf(chunk)['durationSeconds']) ?? 0),
    originalBytes: numberFrom(prepared['originalBytes']) ?? 0,
    async bindJob(jobId) {
      if (leaseId !== undefined) await media()?.bindSourceJob?.({ ...lease, jobId });
    },
    async readOriginal(offset, length) {
      const read = media()?.readSource;
      if (!read) throw mediaError('transcriptionNotice.localReadUnavailable');
      const bytes = bytesFrom(await read({ id: sourceId, offset, length }));
      if (bytes?.length !== length) throw mediaError('main.media.originalChanged');
      return new Blob([bytes], { type: 'audio/mp4' });
    },
    async release() {
      if (leaseId !== undefined) await tellHost('transcription.media.release', () => media()?.releaseSource?.(lease));
    },
  };
}

/** Tells the host that the job needs its copy no more. */
export async function completeLocalSourceJob(sourceId: string | undefined, jobId: string): Promise<void> {
  if (!sourceId) return;
  await tellHost('transcription.media.complete', () => media()?.completeSourceJob?.({ id: sourceId, jobId }));
}

/** For what the host is told, and nobody waits for. */
export async function tellHost(context: string, tell: () => unknown): Promise<void> {
  try {
    await tell();
  } catch (failure) {
    reportError(context, failure);
  }
}
