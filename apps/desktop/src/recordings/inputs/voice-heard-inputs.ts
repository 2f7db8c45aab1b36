/** The microphones into which somebody has spoken on this computer, whoever was signed in. Without storage they are only forgotten. */
import { textsOf } from '@/domain/unknown-value';
import { tryStorage } from '@/foundation/storage/try-storage';

const KEY = 'qv.dictation.voiceHeardInputs';
const KEPT = 32;

const stored = () => textsOf(tryStorage(() => JSON.parse(localStorage.getItem(KEY) ?? '[]')));

export function wasVoiceHeard(input: string): boolean {
  return stored().includes(input);
}

export function rememberVoiceHeardInput(input: string): void {
  const ids = [...stored().filter((id) => id !== input), input].slice(-KEPT);
  tryStorage(() => localStorage.setItem(KEY, JSON.stringify(ids)));
}
