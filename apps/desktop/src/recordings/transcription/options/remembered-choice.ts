/** What the person chose when they last had something transcribed. */
import type { TranscriptionOptions } from '@/domain/sound/expected-speakers';
import { AUTO_LANGUAGE, TRANSCRIBE_LANGUAGES } from '@/domain/sound/transcribe-languages';
import { useSettingsStore } from '@/foundation/settings/settings-store';

/** The given options for who never chose any. */
export function rememberedTranscribeAdvanced(options: TranscriptionOptions): TranscriptionOptions {
  const { transcribeChoice: choice } = useSettingsStore.getState();
  if (!choice) return options;
  const isOffered = TRANSCRIBE_LANGUAGES.some(({ code }) => code === choice.language);
  return { ...options, diarization: choice.diarization, language: isOffered ? choice.language : AUTO_LANGUAGE };
}
