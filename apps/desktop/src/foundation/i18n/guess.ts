/**
 * Guesses the language of a text from its most common words, without any service. It knows six languages and answers
 * null rather than a doubtful one.
 */
import { sameBaseLanguage } from './codes';

export const LANGUAGE_GUESS_MIN_WORDS = 4;

/** Longer texts are judged by their beginning. */
const MAX_CHARS = 6000;

/** Of two languages with the same score the earlier wins. */
const LANGUAGE_GUESS_PROFILES = Object.entries({
  es: 'el los las y yo es está están pero más muy también qué eso esto ese esa hay ya cuando donde entonces bueno aquí así ahora ahorita pues usted ustedes mismo tiene tienen hacer puede sí hoy creo ellos nosotros',
  it: 'il gli che di è sono questo questa anche perché più molto cosa allora quindi ci della delle dei degli nel nella per io noi voi loro hanno ho abbiamo essere fare già ancora adesso oggi dobbiamo bene grazie sì poi siamo',
  pt: 'não é isso isto também mas muito você vocês eu ele ela eles em uma com na ao já agora então onde mais sim obrigado aqui assim foi tem vai fazer pra bem',
  fr: 'est sont nous vous je ils elle des du au aux une pas mais avec pour dans sur cette ça très aussi être avoir fait oui alors donc peut comme parce qu j',
  en: 'the and that this with for are have not you but they from what which their would it to be can just if our there been she about know think yes',
  de: 'der die das und nicht ist für mit von eine ein aber wie mehr auch dass sich auf werden ich wir sie zu den dem im noch schon haben sind kann nur oder wenn jetzt gut danke',
}).map(([code, words]) => ({ code, words: words.split(' ') }));

export function guessTextLanguage(text: string): string | null {
  const words = guessWords(text);
  if (words.length < LANGUAGE_GUESS_MIN_WORDS) return null;

  const found = new Set(words);
  const [best, second] = LANGUAGE_GUESS_PROFILES.map((profile) => ({
    code: profile.code,
    score: profile.words.filter((word) => found.has(word)).length,
  })).toSorted((a, b) => b.score - a.score);
  if (!best || !second || best.score < 2 || best.score < 3 * second.score) return null;
  return best.code;
}

export function countGuessWords(text: string): number {
  return guessWords(text).length;
}

function guessWords(text: string): string[] {
  return text
    .toLowerCase()
    .slice(0, MAX_CHARS)
    .split(/\s+/)
    .filter((token) => !/\p{N}/u.test(token))
    .flatMap((token) => token.split(/\P{L}+/u))
    .filter((word) => word !== '');
}

/** Whether a text still has to be translated into the target. Regional forms can't be told apart, so they always do. */
export function needsTranslation(text: string, target: string): boolean {
  if (target.includes('-') || !sameBaseLanguage(guessTextLanguage(text), target)) return true;
  return text.split(/[.!?;:\r\n]+/).some((sentence) => {
    const language = guessTextLanguage(sentence);
    return language !== null && !sameBaseLanguage(language, target);
  });
}
