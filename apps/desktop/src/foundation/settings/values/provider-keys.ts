/** The services for which a person can bring their own key, by the name under which `byokKeys` holds it. */
export const BYOK_KEY_NAMES = [
  'OPENAI_API_KEY',
  'GROQ_API_KEY',
  'ASSEMBLYAI_API_KEY',
  'GOOGLE_TTS_API_KEY',
  'GOOGLE_OCR_API_KEY',
  'DEEPSEEK_API_KEY',
] as const;

export type ByokKeyName = (typeof BYOK_KEY_NAMES)[number];
