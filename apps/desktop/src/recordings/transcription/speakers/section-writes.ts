/**
 * Writes what the server says of a meeting's speakers into the section that asked for it. Each view of the section registers how
 * that is done; what comes while there is none waits until the section is shown again.
 */
import { registerAccountSteps } from '@/foundation/account/account-session';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import type { MeetingAudioMetadata } from '@/text/transcript/meeting-audio';
import { type SpeakerSegment, SpeakersUncertainError } from '@/text/transcript/voices/speaker-words';
import { translateNow } from '../../translate';
import { type PlacedWords, reportSpeakersDelivery } from './delivery';
import { failSpeakerSeparation, setSpeakerStage, speakerSeparationState } from './separation-state';

/** One view of a section. Both reject where the section can't be changed any more. */
export interface SpeakerSeparationSink {
  /** Keeps which job of the server has the meeting's sound, and where it lies. */
  readonly saveAudio: (audio: MeetingAudioMetadata) => Promise<void>;
  /** Gives the turns their speakers, and says how many words have one then. */
  readonly apply: (segments: readonly SpeakerSegment[]) => Promise<PlacedWords>;
}

export type SpeakerWrite =
  | { readonly kind: 'audio'; readonly audio: MeetingAudioMetadata }
  | { readonly kind: 'segments'; readonly segments: readonly SpeakerSegment[]; readonly jobId: string };

type Waiting = { readonly [Kind in SpeakerWrite['kind']]?: Extract<SpeakerWrite, { kind: Kind }> };

const sinks = new Map<string, readonly SpeakerSeparationSink[]>();
const waiting = new Map<string, Waiting>();

registerAccountSteps({ reset: () => waiting.clear() });

/** Writes at once what waits for the section. Gives the function that takes the view out again. */
export function registerSpeakerSeparationSink(key: string, sink: SpeakerSeparationSink): () => void {
  sinks.set(key, [...(sinks.get(key) ?? []), sink]);
  void flushPendingSpeakerWrites(key);
  return () => {
    const others = (sinks.get(key) ?? []).filter((other) => other !== sink);
    if (others.length > 0) sinks.set(key, others);
    else sinks.delete(key);
  };
}

/** The place of the sound that is still to be written into the section, newer than the one there. */
export function waitingAudio(key: string): MeetingAudioMetadata | undefined {
  return waiting.get(key)?.audio?.audio;
}

/** Goes through the latest view. Rejects where the section is shown and can't be changed. */
export async function updateSpeakerJob(key: string, write: SpeakerWrite): Promise<void> {
  // This is newer than what may wait of the same kind.
  wait(key, write);
  const sink = sinks.get(key)?.at(-1);
  if (!sink) return;
  try {
    if (write.kind === 'audio') await sink.saveAudio(write.audio);
    else await applySegments(key, sink, write);
  } catch (failure) {
    const isClosed = !sinks.get(key)?.includes(sink);
    if (isClosed) return;
    forget(key, write);
    throw failure;
  }
  forget(key, write);
}

async function applySegments(
  key: string,
  sink: SpeakerSeparationSink,
  { segments, jobId }: Extract<SpeakerWrite, { kind: 'segments' }>,
): Promise<void> {
  try {
    void reportSpeakersDelivery(key, jobId, await sink.apply(segments), false);
  } catch (failure) {
    if (failure instanceof SpeakersUncertainError) {
      void reportSpeakersDelivery(key, jobId, { placed: 0, total: 1 }, true);
    }
    throw failure;
  }
}

function wait(key: string, write: SpeakerWrite): void {
  waiting.set(key, { ...waiting.get(key), [write.kind]: write });
}

function forget(key: string, write: SpeakerWrite): void {
  const { [write.kind]: own, ...others } = waiting.get(key) ?? {};
  if (own === write) waiting.set(key, others);
}

/** Writes what waits, unless a job still runs. Without a view the person hears that it waits. */
export async function flushPendingSpeakerWrites(key: string): Promise<void> {
  const { audio, segments } = waiting.get(key) ?? {};
  if ((!audio && !segments) || speakerSeparationState(key).stage !== '') return;
  if (!sinks.has(key)) {
    if (segments) useNotificationsStore.getState().push(translateNow('editor.meeting.separateWaiting'), 'info');
    return;
  }
  try {
    if (segments) setSpeakerStage(key, 'editor.meeting.separateSaving');
    if (audio) await updateSpeakerJob(key, audio);
    if (segments) await updateSpeakerJob(key, segments);
    if (segments) setSpeakerStage(key, '');
  } catch (failure) {
    failSpeakerSeparation(key, failure);
  }
  // The view may have been drawn anew in the meantime.
  if (sinks.has(key)) await flushPendingSpeakerWrites(key);
}
