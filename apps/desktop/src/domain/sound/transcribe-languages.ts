/** The languages that a person can choose for what is heard, in the order in which they are offered. */

interface TranscribeLanguage {
  readonly code: string;
  /** As its speakers call it. */
  readonly name: string;
}

/** Finds out by itself which language is spoken. Its name is a text: "editor.transcribeInsert.autoDetect". */
export const AUTO_LANGUAGE = 'auto';

export const TRANSCRIBE_LANGUAGES: readonly TranscribeLanguage[] = [
  { code: 'en', name: 'English' },
  { code: 'es', name: 'Español' },
  { code: 'fr', name: 'Français' },
  { code: 'pt', name: 'Português' },
  { code: 'de', name: 'Deutsch' },
  { code: 'it', name: 'Italiano' },
  { code: 'ja', name: '日本語' },
  { code: 'ko', name: '한국어' },
  { code: 'zh', name: '中文' },
];
