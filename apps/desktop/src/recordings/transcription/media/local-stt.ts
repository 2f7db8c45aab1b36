/**
 * The speech engine of this computer, where the host has one. Who has it on may want that no sound leaves the computer: whether
 * it was on is remembered, for a host that can't say.
 */
import { booleanOr, fieldsOf, listOf, parseRecord, textOrNull } from '@/domain/unknown-value';
import { followAccount } from '@/foundation/account/account-action';
import { abortError } from '@quenvarlis/api-client';
import { raceAbort, throwIfAborted, withTimeLimit } from '@/foundation/failures/abort';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { tryStorage } from '@/foundation/storage/try-storage';
import type { ProcessEvent } from '@/domain/processes/process-record';
import type { TranscriptSegment } from '@/text/transcript/turns';
import { translateNow } from '../../translate';

export interface LocalTranscriptionStatus {
  readonly enabled: boolean;
  /** The cloud may stand in for it. */
  readonly cloudFallback: boolean;
  /** What it takes now. */
  readonly admitted: { readonly file: boolean; readonly dictation: boolean };
  /** "es" or "en", or null where it can't write what is dictated. */
  readonly dictationLanguage: string | null;
  /** How long it may take for one dictation. */
  readonly dictationBudgetMs: number;
}

export const localSttUnavailable = (cause?: unknown) =>
  new PersonFacingError(translateNow('localSttFlow.unavailable'), 'GENERIC', { cause });

const engine = () => getDesktopBridge()?.localTranscription;

// Whether it is on

const LAST_KNOWN = 'quenvarlis.localTranscription.lastKnown';

type KnownStatus = Pick<LocalTranscriptionStatus, 'enabled' | 'cloudFallback'>;

let lastKnown: KnownStatus | undefined;
let isFollowed = false;

/** Undefined where there is no engine. Fails when the engine was on and can't be asked. */
export async function refreshLocalTranscriptionStatus(): Promise<LocalTranscriptionStatus | undefined> {
  const { status: ask, onChanged } = engine() ?? {};
  if (!ask) return undefined;
  if (!isFollowed) onChanged?.((status) => rememberLocalStatus(readStatus(status)));
  isFollowed = true;
  try {
    const status = readStatus(await ask());
    rememberLocalStatus(status);
    return status;
  } catch (failure) {
    if (!localTranscriptionEnabled()) {
      logErrorOnly('transcription.local.status', failure);
      return undefined;
    }
    const unavailable = localSttUnavailable(failure);
    reportError('transcription.local.status', unavailable);
    throw unavailable;
  }
}

function readStatus(value: unknown): LocalTranscriptionStatus {
  const { enabled, cloudFallback, admitted, dictationLanguage, dictationBudgetMs } = fieldsOf(value);
  const { file, dictation } = fieldsOf(admitted);
  return {
    enabled: enabled === true,
    cloudFallback: cloudFallback === true,
    admitted: { file: file === true, dictation: dictation === true },
    dictationLanguage: textOrNull(dictationLanguage),
    dictationBudgetMs: Number(dictationBudgetMs) || 0,
  };
}

export function localTranscriptionEnabled(): boolean {
  return readLastKnownLocalStatus()?.enabled === true;
}

function readLastKnownLocalStatus(): KnownStatus | undefined {
  if (lastKnown) return lastKnown;
  const { enabled, cloudFallback } = parseRecord(tryStorage(() => localStorage.getItem(LAST_KNOWN)) ?? '') ?? {};
  if (typeof enabled === 'boolean') lastKnown = { enabled, cloudFallback: booleanOr(cloudFallback, false) };
  return lastKnown;
}

function rememberLocalStatus({ enabled, cloudFallback }: KnownStatus): void {
  lastKnown = { enabled, cloudFallback };
  tryStorage(() => localStorage.setItem(LAST_KNOWN, JSON.stringify(lastKnown)));
}

interface Refusal {
  /** What the person reads. */
  readonly reason?: TextKey;
  /** Why this computer can't do it. */
  readonly cause?: unknown;
}

/** For whatever would send a recording away. Throws where the person keeps theirs on this computer. */
export async function assertCloudFallbackAllowed({
  reason = 'localSttFlow.cloudDisabled',
  cause,
}: Refusal = {}): Promise<void> {
  await refreshLocalTranscriptionStatus();
  const { enabled, cloudFallback } = readLastKnownLocalStatus() ?? {};
  if (enabled && !cloudFallback) throw new PersonFacingError(translateNow(reason), 'GENERIC', { cause });
}

// Languages

export function isLanguageOfEngine(language: string | null | undefined): boolean {
  return language === 'es' || language === 'en';
}

/** For a recording of which nobody has said what is spoken: the engine can't find out. Undefined when it doesn't know the app's, either. */
export function usualLanguageOfEngine(): string | undefined {
  const { uiLanguage } = useSettingsStore.getState();
  return isLanguageOfEngine(uiLanguage) ? uiLanguage : undefined;
}

// Listening

interface LocalRequest {
  readonly requestId: string;
  readonly flow: string;
  readonly language: string;
  readonly source: unknown;
}

interface HeardPiece {
  readonly text: string;
  readonly segments: readonly TranscriptSegment[];
}

export async function runLocalTranscription(request: LocalRequest, signal?: AbortSignal): Promise<HeardPiece> {
  const isOurs = followAccount();
  const { run, cancelRun } = engine() ?? {};
  throwIfAborted(signal);
  if (!run) throw localSttUnavailable();
  const cancel = async () => {
    try {
      await cancelRun?.(request.requestId);
    } catch (failure) {
      reportError('transcription.local.cancel', failure);
    }
  };
  signal?.addEventListener('abort', cancel);
  try {
    const { text, segments } = fieldsOf(await raceAbort((async () => run(request))(), signal));
    if (!isOurs()) throw abortError();
    return { text: textOrNull(text) ?? '', segments: listOf(segments) as readonly TranscriptSegment[] };
  } finally {
    signal?.removeEventListener('abort', cancel);
  }
}

/** A step that takes longer fails with "LOCAL_STT_TIMEOUT", and is told to stop. */
export async function withLocalSttTimeout<Result>(
  ms: number,
  signal: AbortSignal | undefined,
  step: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  if (!Number.isFinite(ms) || ms <= 0) throw localSttUnavailable();
  throwIfAborted(signal);
  return withTimeLimit(ms, 'LOCAL_STT_TIMEOUT', signal, step);
}

/** For the history of a process: where it was listened to. */
export function sttExecutionEvent(transcription: NonNullable<ProcessEvent['transcription']>): ProcessEvent {
  const { stage, execution } = transcription;
  const place = execution === 'local' ? 'localSttFlow.local' : 'localSttFlow.cloud';
  const message = translateNow(stage === 'cleanup' ? 'localSttFlow.cleanup' : place);
  return { ts: new Date().toISOString(), tone: 'info', message, transcription };
}
