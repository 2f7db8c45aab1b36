/**
 * Writes the sound of one file to the disk while it is recorded. Every write says at which byte it belongs, so one that is made again
 * lands on itself, and only what the host confirms to the last byte is forgotten here:
 *
 *   open
 *     │ sound comes
 *   writing <──────────────────────────────────────────┐
 *     │ the host refuses, says nothing or confirms too little │ 5 s later: the same bytes again
 *   failing ───────────────────────────────────────────┘
 *     │ close: the rest is written and the file finished, however often that has to be tried; or the app quits and its copy takes the rest
 *   over
 */
import { numberFrom, fieldsOf } from '@/domain/unknown-value';
import { within } from '@/foundation/failures/abort';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import type { FlushOptions } from '@/foundation/storage/documents-flush';
import { bytesOf } from '@/recordings/audio/backup/saved-copy';
import { translateNow } from '@/recordings/translate';

export const HOST_ANSWER_MS = 15_000;
export const HOST_IS_SILENT = 'LIVE_RECOVERY_UNANSWERED';
const RETRY_MS = 5000;
/** Sound of four hours and more. */
const MEMORY_BYTES = 64 * 1024 * 1024;

export interface WriterEvents {
  readonly onWritten: () => void;
  /** With every try that fails. */
  readonly onFailed: (failure: unknown) => void;
  /** All that there was is on the disk, after something had failed. */
  readonly onWorksAgain: () => void;
  /** No more is taken. What waits is still written. */
  readonly onMemoryFull: () => void;
  readonly onOver: () => void;
}

export interface RecoveryWriter {
  readonly sessionId: string;
  readonly hasSound: () => boolean;
  readonly add: (slice: Blob) => void;
  /**
   * Waits for one try. What that can't write is tried again, however long it takes. With `exporting` the app's quit takes the rest, and
   * it fails where that isn't confirmed.
   */
  readonly close: (options?: FlushOptions) => Promise<void>;
}

export function createRecoveryWriter(sessionId: string, events: WriterEvents): RecoveryWriter {
  const waiting: Blob[] = [];
  let waitingBytes = 0;
  /** So much is on the disk. */
  let offset = 0;
  let isFailing = false;
  let isMemoryFull = false;
  let isClosing = false;
  let isOver = false;
  let running: Promise<void> | undefined;
  let retry: ReturnType<typeof setTimeout> | undefined;
  let tellOver = (): void => undefined;
  const over = new Promise<void>((resolve) => (tellOver = resolve));

  const end = () => {
    isOver = true;
    clearTimeout(retry);
    tellOver();
    events.onOver();
  };

  const writeNext = async (slice: Blob) => {
    const bytes = await bytesOf(slice);
    const answer = await answerOf(() =>
      getDesktopBridge()?.streamLiveChunk?.({ sessionId, mimeType: slice.type, bytes, offset }),
    );
    if (isOver) return;
    if (answer < offset + slice.size) throw new Error(translateNow('liveNotice.localWriteUnconfirmed'));
    waiting.shift();
    waitingBytes -= slice.size;
    offset += slice.size;
    events.onWritten();
  };

  const finishFile = async () => {
    const finalize = () => getDesktopBridge()?.finalizeLiveStream?.(sessionId);
    // A file without sound has nothing to lose.
    const answer = offset > 0 ? await answerOf(finalize) : await answerOf(finalize).catch(() => 0);
    if (answer < offset) throw new Error(translateNow('liveNotice.localCloseUnconfirmed'));
  };

  const write = async () => {
    clearTimeout(retry);
    retry = undefined;
    try {
      for (let [slice] = waiting; slice && !isOver; [slice] = waiting) await writeNext(slice);
      if (isClosing && !isOver) await finishFile();
      if (isOver) return;
      // Not before the file is finished, or a host that can't do that would work again every five seconds.
      if (isFailing) events.onWorksAgain();
      isFailing = false;
      if (isClosing) end();
    } catch (failure) {
      if (isOver) return;
      isFailing = true;
      tryLater();
      events.onFailed(failure);
    } finally {
      running = undefined;
    }
  };
  /** One at a time: who asks meanwhile waits for the same. */
  const flush = () => (running ??= Promise.resolve().then(write));
  const tryLater = () => {
    clearTimeout(retry);
    retry = setTimeout(flush, RETRY_MS);
  };

  const handOver = async () => {
    clearTimeout(retry);
    // A write that is on its way may move both meanwhile.
    const [from, rest] = [offset, new Blob(waiting)];
    const upTo = from + rest.size;
    try {
      const copy = { sessionId, kind: 'live', bytes: await bytesOf(rest), offset: from } as const;
      const answer = upTo > 0 ? await getDesktopBridge()?.quitFlush?.saveCopy?.(copy) : undefined;
      if (bytesIn(answer) < upTo) throw new PersonFacingError(translateNow('liveNotice.saveWholeMeeting'));
    } catch (failure) {
      if (isOver) return;
      // The app may stay open after all.
      tryLater();
      throw failure;
    }
    if (isOver) return;
    waiting.length = 0;
    end();
  };

  return {
    sessionId,
    hasSound: () => offset + waitingBytes > 0,
    add(slice) {
      if (slice.size === 0 || isMemoryFull || isOver) return;
      if (waitingBytes + slice.size > MEMORY_BYTES) {
        isMemoryFull = true;
        return events.onMemoryFull();
      }
      waiting.push(slice);
      waitingBytes += slice.size;
      if (!retry) void flush();
    },
    async close({ exporting = false } = {}) {
      if (isOver) return;
      isClosing = true;
      // A write that hangs doesn't hold up who waits here, once the copy has all.
      await Promise.race([exporting ? handOver() : flush(), over]);
    },
  };
}

/** How many bytes the host confirms. */
async function answerOf(ask: () => unknown): Promise<number> {
  return bytesIn(await within((async () => ask())(), HOST_ANSWER_MS, HOST_IS_SILENT));
}

function bytesIn(answer: unknown): number {
  return numberFrom(fieldsOf(answer)['bytes']) ?? 0;
}
