/** Into which language a meeting is translated while it is recorded, and how that goes. */
import type { LiveSegment } from '@/text/transcript/turns';

export type TranslationStatus = 'off' | 'ready' | 'translating' | 'delayed' | 'error';

export interface MeetingTranslation {
  readonly enabled: boolean;
  readonly targetLanguage: string;
  /** "auto" where the meeting doesn't say. */
  readonly sourceLanguage: string;
  /** Grows with each change of the target. */
  readonly epoch: number;
  readonly status: TranslationStatus;
  /** What the last failure said. */
  readonly error: string | null;
  readonly sessionId: string;
}

export interface TranslationChoice extends Pick<MeetingTranslation, 'enabled' | 'targetLanguage' | 'sessionId'> {
  readonly sourceLanguage?: string | undefined;
}

export function chosenTranslation({ sourceLanguage = 'auto', ...choice }: TranslationChoice): MeetingTranslation {
  return { ...choice, sourceLanguage, epoch: 1, status: idleStatus(choice.enabled), error: null };
}

export function withTranslationEnabled(translation: MeetingTranslation, enabled: boolean): MeetingTranslation {
  return { ...translation, enabled, status: idleStatus(enabled), error: null };
}

export function withTranslationTarget(translation: MeetingTranslation, targetLanguage: string): MeetingTranslation {
  const { enabled, epoch } = translation;
  return { ...translation, targetLanguage, epoch: epoch + 1, status: idleStatus(enabled), error: null };
}

const idleStatus = (enabled: boolean) => (enabled ? 'ready' : 'off');

/** "ready" holds only where no segment waits. */
export function withTranslationStatus(
  translation: MeetingTranslation,
  segments: readonly LiveSegment[],
  status: TranslationStatus,
  error: string | null = null,
): MeetingTranslation {
  const waiting = (['delayed', 'translating'] as const).find((one) =>
    segments.some(({ translation_status: own }) => own === one),
  );
  return { ...translation, status: status === 'ready' ? (waiting ?? status) : status, error };
}
