/**
 * Transcriptions that finished with a doubt about their text. The doubt is known before the end, so it waits here for it; then
 * the person is told, in the app and at the transcript in the note, until the notice is closed or the page is loaded again.
 */
import { create } from 'zustand';
import { makeTranscriptId } from '@/domain/sound/transcription-provenance';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { translateNow } from '@/workspace/translate';

const QUALITY_CODES = ['speech_window_unrecovered', 'repetitive_text_detected'] as const;
export type TranscriptionQualityCode = (typeof QUALITY_CODES)[number];

interface TranscriptionQualityState {
  /** By the id of the transcript's section in its note. */
  readonly byBlock: ReadonlyMap<string, TranscriptionQualityCode>;
}

export const useTranscriptionQualityStore = create<TranscriptionQualityState>()(() => ({ byBlock: new Map() }));

/** Both by the id of the process. */
const pendingCodes = new Map<string, TranscriptionQualityCode>();
const blocks = new Map<string, string>();

export function transcriptionQualityCode(value: unknown): TranscriptionQualityCode | undefined {
  return QUALITY_CODES.find((code) => code === value);
}

export function noteTranscriptionQualityWarning(processId: string, code: unknown): void {
  const known = transcriptionQualityCode(code);
  if (processId && known) pendingCodes.set(processId, known);
}

/** For a transcript whose section has an id of its own instead of that of the process. */
export function rememberProcessBlock(processId: string, blockId: string): void {
  if (processId && blockId) blocks.set(processId, blockId);
}

const QUALITY_STAGE = 'transcribe.quality.';

export function isQualityStage(stage: string): boolean {
  return QUALITY_CODES.some((code) => stage === QUALITY_STAGE + code);
}

/** The stage to end with. The first end of a transcription in doubt also tells the person. */
export function completionStage<Stage extends string | undefined>(
  processId: string,
  title: string,
  stage: Stage,
): Stage | `${typeof QUALITY_STAGE}${TranscriptionQualityCode}` {
  const code = pendingCodes.get(processId);
  if (!code || stage !== 'transcribe.completed') return stage;
  const blockId = blocks.get(processId) ?? makeTranscriptId(processId);
  pendingCodes.delete(processId);
  blocks.delete(processId);
  useTranscriptionQualityStore.setState(({ byBlock }) => ({ byBlock: new Map(byBlock).set(blockId, code) }));
  const message = translateNow(`transcribe.quality.notice.${code}`, { name: title });
  useNotificationsStore.getState().push({ message, context: 'transcription.quality' }, 'warning');
  return `${QUALITY_STAGE}${code}`;
}

export function clearTranscriptionQualityNotice(blockId: string): void {
  const { byBlock } = useTranscriptionQualityStore.getState();
  if (!byBlock.has(blockId)) return;
  useTranscriptionQualityStore.setState({ byBlock: new Map([...byBlock].filter(([id]) => id !== blockId)) });
}
