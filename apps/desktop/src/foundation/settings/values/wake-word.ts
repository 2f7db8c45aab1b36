/**
 * The two phrases that start and end dictation by voice. They only count while both can be told apart by ear, so a
 * record whose phrases can't is disabled, whatever it says.
 */
import { fieldsOf } from '@/domain/unknown-value';

export const WAKE_PHRASE_MAX_CHARS = 48;

export interface WakeWordSettings {
  readonly version: 2;
  readonly enabled: boolean;
  readonly language: 'en' | 'es';
  readonly activation: { readonly phrase: string };
  readonly finish: { readonly phrase: string };
}

export const DEFAULT_WAKE_WORD: WakeWordSettings = {
  version: 2,
  enabled: false,
  language: 'en',
  activation: { phrase: 'Quenvaron' },
  finish: { phrase: 'Quenvarof' },
};

const OLD_DEFAULT_PHRASES = ['QuenvarLis', 'Terminar dictado', 'Finish dictation'];

export function normalizeWakeWord(value: unknown): WakeWordSettings {
  const stored = fieldsOf(value);
  const isCurrent = stored['version'] === 2;

  const phraseOf = (part: 'activation' | 'finish'): { phrase: string } => {
    const { phrase } = fieldsOf(stored[part]);
    if (typeof phrase !== 'string') return DEFAULT_WAKE_WORD[part];
    if (!isCurrent && OLD_DEFAULT_PHRASES.includes(phrase)) return DEFAULT_WAKE_WORD[part];
    return { phrase: phrase.trim().slice(0, WAKE_PHRASE_MAX_CHARS) };
  };

  const activation = phraseOf('activation');
  const finish = phraseOf('finish');
  return {
    version: 2,
    enabled: isCurrent && stored['enabled'] === true && canBeToldApart(activation.phrase, finish.phrase),
    language: stored['language'] === 'es' ? 'es' : 'en',
    activation,
    finish,
  };
}

function canBeToldApart(activation: string, finish: string): boolean {
  const spoken = [activation, finish].map(spokenWakePhrase);
  return spoken[0] !== spoken[1] && spoken.every((phrase) => phrase.length >= 4 && phrase.split(' ').length <= 6);
}

/** Speech recognition hears the product's own phrases as two words. */
function spokenWakePhrase(phrase: string): string {
  return normalizeSpokenText(phrase).replaceAll('quenvaron', 'quenvar on').replaceAll('quenvarof', 'quenvar off');
}

/** Only what is heard: letters without accents, "ñ" and the apostrophe. */
function normalizeSpokenText(text: string): string {
  return text
    .toLowerCase()
    .normalize('NFD')
    .replaceAll('n\u0303', 'ñ')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^a-zñ\s']/g, ' ')
    .replace(/\s+/g, ' ')
    .trim();
}
