/**
 * Turns what a link leads to into text: the host downloads it, and the server listens to it.
 *
 *   the host downloads ──► the recording goes up ──► the server listens ──► text
 *       no sign of life from the server ──► fails, and goes on from there when it is resumed
 */
import { causeChain, fieldsOf } from '@/domain/unknown-value';
import { isSensitiveSource, urlProvenance } from '@/domain/sound/transcription-provenance';
import type { TranscriptionStage } from '@/domain/sound/transcription-stages';
import { raceAbort, throwIfAborted } from '@/foundation/failures/abort';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { hideOwnKeys } from '@/foundation/failures/technical-text';
import { translateNow } from '../../translate';
import { type RouteOptions, transcribeFileInCloud, type TranscribedFile } from '../media/cloud-route';
import {
  fileForLocalSource,
  type LocalMediaSource,
  prepareLocalMediaSource,
  type PreparedMedia,
} from '../media/local-media';
import { followLinkStages } from './link-stages';
import { openLink } from './open-link';
import { transcriptionStallWatchdog } from './stall-watchdog';

export interface LinkJobOptions extends Omit<RouteOptions, 'beforeCloud' | 'onStage'> {
  readonly signal: AbortSignal;
  /** What the host has downloaded before. */
  readonly source?: LocalMediaSource;
  /** Hears of a download, and gets to store it. */
  readonly onSource: (source: LocalMediaSource, title: string | null) => Promise<void>;
  readonly onStage: (stage: TranscriptionStage, done: number, total: number) => void;
}

export async function transcribeLinkJob(url: string, options: LinkJobOptions): Promise<TranscribedFile> {
  const { source, onSource, onStage } = options;
  hideSecretsOf(url);
  const stall = new AbortController();
  const signal = AbortSignal.any([options.signal, stall.signal]);
  const watchdog = transcriptionStallWatchdog(() => stall.abort());
  const endStages = source ? undefined : followLinkStages((stage) => onStage(stage, 0, 0));
  let media: PreparedMedia | undefined;

  const prepare = async () => {
    if (source) {
      media = await prepareLocalMediaSource(fileForLocalSource(source), { signal });
    } else {
      const opened = await openLink(url, signal);
      media = opened.media;
      const { sourceId: id, originalBytes: size } = media;
      await onSource({ id, name: opened.title ?? '', size, lastModified: 0 }, opened.title);
    }
    watchdog.touch('uploading');
    return media;
  };
  const transcribing = transcribeFileInCloud(prepare, false, {
    ...options,
    signal,
    checkOwner() {
      options.checkOwner();
      throwIfAborted(signal);
    },
    onStage(stage, done, total) {
      const isSent = stage === 'processing' || done >= total;
      watchdog.touch(isSent ? 'server' : 'uploading');
      // Until the server has everything, the time tells how far it is.
      if (endStages && stage === 'uploading') return;
      endStages?.();
      onStage(stage, done, total);
    },
    onActivity: () => watchdog.touch(),
    onRetry(report) {
      // Somebody refused or broke off; only who didn't answer at all gives no sign of life.
      if (!isTimeout(report?.error)) watchdog.touch();
      options.onRetry?.(report);
    },
  });
  try {
    return await raceAbort(transcribing, signal);
  } catch (failure) {
    throw stall.signal.aborted ? new PersonFacingError(translateNow('transcribe.stalledLink')) : failure;
  } finally {
    watchdog.stop();
    endStages?.();
    await media?.release();
  }
}

function isTimeout(failure: unknown): boolean {
  return causeChain(failure).some((link) => fieldsOf(link)['name'] === 'TimeoutError');
}

/** A site or the host may repeat the link in what it says about a failure. */
function hideSecretsOf(url: string): void {
  if (!isSensitiveSource(urlProvenance(url))) return;
  hideOwnKeys([new URL(url).search]);
}
