/** In which language a note goes on at the caret. A few words around it are enough. */

const STOP_WORDS_BY_LANGUAGE = {
  es: 'de la un a el los las del que y en para por con es se no lo al como pero mas una su hay muy',
  en: 'the and of to in is that for with it was on are this be as but have you we not at',
  pt: 'e o a os do da dos das que em um uma para com nao mais mas por se no na ao voce',
  fr: 'le les des du et est pour que qui dans pas avec sur une ce au nous vous il mais',
  de: 'der die das und ist nicht mit den ein eine zu auf von sich dem wir ich auch es',
  it: 'il gli di che e un una per con non sono del della nel ma come anche questo',
};

/**
 * Sets, so that looking up a word is quick. The order of the languages matters: it settles ties.
 */
const LANGUAGES = Object.entries(STOP_WORDS_BY_LANGUAGE).map(
  ([language, words]) => [language, new Set(words.split(' '))] as const,
);

/** Of all these languages. */
export const STOP_WORDS: ReadonlySet<string> = new Set(LANGUAGES.flatMap(([, words]) => [...words]));

/** The first that is found decides. */
const LETTERS: readonly (readonly [RegExp, string])[] = [
  [/[áéíóúüñ¿¡]/i, 'es'],
  [/[àâæçèêëïîôœùûÿ]/i, 'fr'],
  [/[äöß]/i, 'de'],
  [/[ãõ]/i, 'pt'],
  [/[\u0400-\u04ff]/, 'ru'],
  [/[\u4e00-\u9fff]/, 'zh'],
  [/[\u3040-\u30ff]/, 'ja'],
];

export function detectCompletionLanguage(before: string, after: string, fallback = 'en'): string {
  // The space keeps the two sides apart, so a word split by the caret counts as two.
  const sample = `${before.slice(-240)} ${after.slice(0, 80)}`;
  // A telling letter outweighs all words: one "ñ" makes an otherwise English sample Spanish.
  return LETTERS.find(([letters]) => letters.test(sample))?.[1] ?? languageOfWords(sample, fallback);
}

function languageOfWords(sample: string, fallback: string): string {
  // The lists are written without accents, so the sample loses its own before they are compared.
  const plain = sample
    .toLowerCase()
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '');
  // A repeated word votes once. Without letters the match is null, which makes an empty set.
  const used = new Set(plain.match(/\p{L}+/gu));
  const votes = LANGUAGES.map(([language, words]) => ({
    language,
    count: [...words].filter((word) => used.has(word)).length,
  }));
  const most = Math.max(...votes.map(({ count }) => count));
  const winners = votes.filter(({ count }) => count === most).map(({ language }) => language);
  // One shared word proves nothing. "que no" gives Spanish and Portuguese two votes each: a
  // fallback of "pt" wins the tie, while "en" is not among the winners and yields to "es", the
  // first listed.
  return most < 2 || winners.includes(fallback) ? fallback : (winners[0] ?? fallback);
}
