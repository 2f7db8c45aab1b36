/**
 * Writes a dictation down while it is spoken. Beside it everything is recorded, so this is never the only copy of a word:
 *
 *   writing ── the line breaks, or another device records ──> writing, with a gap
 *     │  └─ the service refuses, or is never reached ──> over: what follows is only recorded
 *   finishing ── the last words are there, and no gap ──> the text
 *
 * In any other case the recording is made into text, and takes the place of what was shown.
 */
import { type JoinedDictation, joinDictationChunk, joinDictationLines } from '@/domain/sound/dictation-format';
import { renewSessionBeforeCapture } from '@/foundation/cloud/api/session-renewal';
import { languageOrUiDefault } from '@/foundation/i18n/codes';
import { translateSettingsOf } from '@/foundation/i18n/output-modes';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { turnOffRealtime } from '@/recordings/live/stream-choice';
import { liveAddress } from '@/recordings/live/stream/live-address';
import { RealtimeStreamClient, type RealtimeStreamEvent } from '@/recordings/live/stream/realtime-stream-client';
import type { DictationCaptureSession } from './dictation-capture';

interface LiveDictationEvents {
  /** All text until now, with the words that may still change. */
  readonly onText: (text: string, isFinal: boolean) => void;
  /** From now on nothing is shown any more. */
  readonly onRecordingOnly: (code: string, reason: string) => void;
  /** The person has dictated as long as one may. */
  readonly onLimit: () => void;
}

export interface LiveDictation {
  readonly pause: () => void;
  readonly resume: () => Promise<void>;
  readonly reconnect: () => void;
  /** Null where words may be missing. */
  readonly finish: () => Promise<string | null>;
  readonly stop: () => void;
}

type Transcript = Extract<RealtimeStreamEvent, { type: 'transcript' }>;

export function startLiveDictation(
  stream: MediaStream,
  capture: DictationCaptureSession,
  { onText, onRecordingOnly, onLimit }: LiveDictationEvents,
): LiveDictation {
  let committed: JoinedDictation = { text: '', chunksSinceParagraph: 0 };
  let state: 'connecting' | 'writing' | 'finishing' | 'over' = 'connecting';
  let isWhole = true;

  const leave = (code: string, reason: string) => {
    if (state === 'over' || state === 'finishing') return;
    state = 'over';
    isWhole = false;
    client.stop();
    onRecordingOnly(code, reason);
  };
  const readTranscript = (event: Transcript) => {
    const next = withTranscript(committed, event);
    if (!event.isFinal && next.text === committed.text) return;
    if (event.isFinal) committed = next;
    onText(next.text, event.isFinal);
  };
  const readError = ({ code, message, transient }: Extract<RealtimeStreamEvent, { type: 'error' }>) => {
    isWhole = false;
    if (state === 'finishing') return;
    if (code === 'FEATURE_DISABLED') turnOffRealtime();
    const isRefused = code.startsWith('CAPTURE_');
    if (isRefused && !capture.lease.waitsForLease()) capture.guard.pauseForLease();
    else if (code === 'DICTATION_LIMIT') onLimit();
    else if (!transient) leave(code, message);
  };

  const client = new RealtimeStreamClient({
    url: () => addressOf(capture),
    refreshToken: () => renewSessionBeforeCapture(Infinity),
    onTransmissionPause: () => {
      isWhole = false;
    },
    onEvent(event) {
      if (state === 'over') return;
      if (event.type === 'transcript') readTranscript(event);
      else if (event.type === 'error') readError(event);
      else if (event.type === 'open') state = 'writing';
      else if (event.type === 'close') leave(CONNECTION_ERROR, 'Realtime connection closed');
      else if (event.type === 'reconnect_attempt') {
        isWhole = false;
        if (state === 'connecting') leave(CONNECTION_ERROR, 'no connection at start');
      }
    },
  });
  client.start(stream);
  return {
    pause: () => void client.pauseTransmission(),
    resume: () => client.resumeTransmission(),
    reconnect: () => client.reconnectNow(true),
    async finish() {
      if (state === 'over') return null;
      state = 'finishing';
      const result = await client.finish();
      state = 'over';
      return isWhole && (result === 'complete' || result === 'drained') ? committed.text : null;
    },
    stop() {
      state = 'over';
      client.stop();
    },
  };
}

const CONNECTION_ERROR = 'REALTIME_CONNECTION_ERROR';

/** Read anew for each line. */
function addressOf({ sessionId, requestId, lease }: DictationCaptureSession): string {
  const settings = useSettingsStore.getState();
  const { translateTo, liveOutputMode } = translateSettingsOf(settings);
  return liveAddress('realtime', {
    mode: liveOutputMode === 'original' ? 'transcribe' : 'translate',
    output_mode: liveOutputMode,
    target_language: languageOrUiDefault(translateTo, settings.uiLanguage),
    source: 'mic',
    session_id: sessionId,
    capture_kind: 'dictation',
    capture_lease_id: lease.id,
    request_id: requestId,
  });
}

/** The text until now with the piece, as the person wants dictated text. What may still change comes as it is. */
function withTranscript(
  { text: before, chunksSinceParagraph }: JoinedDictation,
  { text, sourceText, translatedText, isFinal }: Transcript,
): JoinedDictation {
  const { liveOutputMode: mode } = translateSettingsOf(useSettingsStore.getState());
  const source = (sourceText ?? (translatedText ? '' : text)).trim();
  const translated = translatedText?.trim() ?? '';
  if (mode === 'bilingual') return { text: joinDictationLines(before, [source, translated]), chunksSinceParagraph };
  if (!isFinal) return { text: [before, text.trim()].filter(Boolean).join(' '), chunksSinceParagraph };
  return joinDictationChunk(before, (mode === 'translated' ? translated : source) || text, chunksSinceParagraph);
}
