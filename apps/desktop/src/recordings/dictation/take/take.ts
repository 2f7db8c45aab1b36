/**
 * One dictation, from the press of the button to its text. The store shows the latest one; an earlier one may still be on its way to
 * its text, and each delivers to whoever began it.
 */
import { abortError } from '@quenvarlis/api-client';
import { currentApiTokenOwner } from '@/foundation/cloud/api/session-token';
import type { LocalTranscriptionStatus } from '@/recordings/transcription/media/local-stt';
import { translateNow } from '@/recordings/translate';
import { type ProcessHandle, registerProcess } from '@/workspace/processes/register-process';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import type { DictationCaptureSession } from '../dictation-capture';
import type { LiveDictation } from '../dictation-realtime';
import type { DictationState } from './dictation-state';
import type { TakePart } from './take-part';

export interface DictationOptions {
  /** What the service should know about the place of the text. */
  readonly prompt?: string;
  readonly documentId?: string | null;
  /** Gets the text once, or null when none will come any more. A take that failed may still bring one later. */
  readonly onEnd?: (text: string | null) => void;
}

/** What was said into one microphone, to be sent by itself. */
export interface SpokenPiece {
  readonly audio: Blob;
  /** Under which it was sent; the server may have the text already. */
  readonly requestIds: string[];
}

export interface DictationTake {
  readonly options: DictationOptions;
  readonly documentId: string | null;
  readonly process: ProcessHandle;
  /** Of the first part's recording on the disk. */
  readonly recoveryId: string;
  /** Whose words these are. */
  readonly owner: string | null;
  readonly startedAt: number;
  /** Aborted once nobody wants its text any more. */
  readonly end: AbortController;
  /** One for each microphone, in their order. */
  readonly parts: TakePart[];
  pieces: readonly SpokenPiece[];
  capture?: DictationCaptureSession;
  /** The speech engine of this computer. */
  engine?: LocalTranscriptionStatus;
  live?: LiveDictation;
  switching?: Promise<void>;
  /** Aborted once the person has said all. */
  readonly stop: AbortController;
  /** The text until now. */
  text: string;
  isCounted: boolean;
  /** Settled once its sound is with the server, or kept. */
  finishing?: Promise<void>;
}

/** What the parts of the store share. */
export interface TakePorts {
  readonly get: () => DictationState;
  readonly set: (change: Partial<DictationState>) => void;
  readonly shelf: {
    /** The latest one, which the store shows. */
    current: DictationTake | null;
    /** All that may still bring a text. */
    readonly open: Set<DictationTake>;
  };
}

/** What a person can do with the latest take. */
export interface TakeActions {
  readonly start: (options: DictationOptions) => Promise<string | null>;
  readonly stop: () => void;
  readonly cancel: () => void;
  readonly resume: () => Promise<void>;
  readonly switchMicrophone: (deviceId: string) => Promise<void>;
}

export function openTake(
  { shelf }: TakePorts,
  options: DictationOptions,
  { stop, cancel }: TakeActions,
): DictationTake {
  const { documentId = null } = options;
  const recoveryId = `editor-${Date.now().toString(36)}-${crypto.randomUUID().slice(-10)}`;
  const take: DictationTake = {
    options,
    documentId,
    process: registerProcess({
      // By it the recording is found again when the app is closed in the middle.
      id: recoveryId,
      type: 'dictation',
      title: translateNow('dictation.title'),
      stageLabelKey: 'processes.stageDictationRecording',
      documentId,
      dockKind: 'mic',
      actions: { stop, cancel },
    }),
    recoveryId,
    owner: currentApiTokenOwner(),
    startedAt: Date.now(),
    end: new AbortController(),
    parts: [],
    pieces: [],
    stop: new AbortController(),
    text: '',
    isCounted: false,
  };
  shelf.current = take;
  shelf.open.add(take);
  return take;
}

/** Only the latest take is seen. */
export function show({ set, shelf }: TakePorts, take: DictationTake, change: Partial<DictationState>): void {
  if (shelf.current === take) set(change);
}

/** For whoever began it: no text comes after this. */
export function closeTake({ shelf }: TakePorts, take: DictationTake, text: string | null): void {
  if (!shelf.open.delete(take)) return;
  if (text === null) take.process.setActions({ retry: undefined, dismiss: undefined });
  take.options.onEnd?.(text);
}

export function giveUpTake(ports: TakePorts, take: DictationTake): void {
  take.end.abort(abortError());
  take.live?.stop();
  closeTake(ports, take, null);
}

export const partAtWork = ({ parts }: DictationTake): TakePart | undefined => parts.at(-1);

/** Ends its recording. */
export async function spokenPieces({ parts, capture }: DictationTake): Promise<readonly SpokenPiece[]> {
  const recorded = await Promise.all(parts.map((part) => part.end()));
  const requestId = capture?.requestId ?? crypto.randomUUID();
  const pieces = recorded.map(({ audio }, at) => ({
    audio,
    requestIds: [at < recorded.length - 1 ? `${requestId}:part-${at + 1}` : requestId],
  }));
  return pieces.filter(({ audio }) => audio.size > 0);
}

const PREVIEW_CHARS = 160;

/** Shows the end of the text in the dock. */
export function previewText({ process }: DictationTake, text: string): void {
  useProcessesStore.getState().updateDock(process.id, { sublabel: text.slice(-PREVIEW_CHARS) });
}
