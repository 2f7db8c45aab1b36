/*
 * Holds the rules for reducing and comparing language codes, guessing the language of a text, and
 * choosing and joining translations. Many cases run as lists: the inputs go through one function
 * and all results are compared at once, so an input and its result share a position.
 */
import { expect, test } from 'vitest';
import {
  baseLanguageCode,
  languageBase,
  languageOrUiDefault,
  normalizeLanguageTag,
  sameBaseLanguage,
  translateTargetForUi,
} from './codes';
import { guessTextLanguage, needsTranslation } from './guess';
import { combineOutputText, translateSettingsOf } from './output-modes';

test('codes are reduced to their language', () => {
  // "-x" has nothing before its hyphen, and that empty part becomes null just as an empty code
  // does.
  expect([' ZH-Hant ', 'pt-BR', '', '-x', 5, null].map(languageBase)).toEqual(['zh', 'pt', null, null, null, null]);
  // "sv" is a valid language but not among the offered targets, hence "en".
  expect(['sv', 'pt-BR', 'zh-Hans'].map(translateTargetForUi)).toEqual(['en', 'pt', 'zh']);
  expect(languageOrUiDefault(' ', 'de')).toBe('de');
  // Unlike `languageBase`, this one also splits at an underscore and replaces old codes: "no_NO"
  // gives "no", then "nb".
  expect(['no_NO', 'iw', ' EN-gb ', undefined].map(baseLanguageCode)).toEqual(['nb', 'he', 'en', '']);
  expect(sameBaseLanguage('nn', 'no-NO')).toBe(true);
  expect(sameBaseLanguage('auto', 'auto')).toBe(false);
  // Two missing codes are equal as strings, yet don't count as the same language.
  expect(sameBaseLanguage('', undefined)).toBe(false);
  // The first part must have two or three letters, which rules out "english" and "e"; an
  // underscore is never accepted.
  expect([' PT-BR ', 'zh-hant-tw', 'english', 'pt_BR', 'e'].map(normalizeLanguageTag)).toEqual([
    'pt-br',
    'zh-hant-tw',
    null,
    null,
    null,
  ]);
});

test('a language is guessed only when it stands out', () => {
  const texts: [string, string | null][] = [
    ['Creo que ahora tienen que hacer esto aquí, pero ya es muy tarde.', 'es'],
    ['We think that they would have been there with you.', 'en'],
    ['Wir haben das noch nicht, aber ich kann es jetzt machen.', 'de'],
    ['and the that', null],
    ['10:30 12:45 2024 7º A4 B5', null],
    ['también muy pero xyz', 'es'],
    // "mais" and "em" are Portuguese, "mais" is French too: two to one is no clear answer.
    ['mais em xyz abc', null],
  ];
  // Each text stays beside its result, so a failure shows which one was guessed wrongly.
  expect(texts.map(([text]) => [text, guessTextLanguage(text)])).toEqual(texts);
});

test('a text needs translation when any sentence of it is in another language', () => {
  const spanish = 'Creo que ahora tienen que hacer esto aquí, pero ya es muy tarde. Hoy también hay que hacer eso.';
  expect(needsTranslation(spanish, 'es')).toBe(false);
  expect(needsTranslation(spanish, 'en')).toBe(true);
  // A regional target counts as another language, even for a text in the same base language.
  expect(needsTranslation(spanish, 'es-mx')).toBe(true);
  expect(needsTranslation(`${spanish} They would have been there with you.`, 'es')).toBe(true);
  expect(needsTranslation('Hola', 'es')).toBe(true);
});

test('live translation follows the dictation fields, and the older ones where those are missing', () => {
  const off = { translateEnabled: false, translateTo: '', liveOutputMode: 'original' };
  const older = { translateEnabled: true, translateTo: 'PT-br', liveOutputMode: 'bilingual' } as const;
  expect(translateSettingsOf({})).toEqual(off);
  expect(translateSettingsOf(older)).toEqual({ ...older, translateTo: 'pt-br' });
  // Null is not the same as missing: it switches translation off, although the older fields have
  // it on.
  expect(translateSettingsOf({ ...older, dictationOutputLanguage: null })).toEqual(off);
  expect(translateSettingsOf({ dictationOutputLanguage: 'en', liveOutputMode: 'original' })).toEqual({
    translateEnabled: true,
    translateTo: 'en',
    liveOutputMode: 'translated',
  });
});

test('a text and its translation are joined as the mode says', () => {
  expect(combineOutputText(' hola ', ' hello ', 'bilingual')).toBe(`hola\n\n${'-'.repeat(40)}\n\nhello`);
  // A blank translation counts as none, so the dividing line is left out, too.
  expect(combineOutputText('hola', ' ', 'bilingual')).toBe('hola');
  expect(combineOutputText('hola', 'hello', 'translated')).toBe('hello');
  expect(combineOutputText('hola', '', 'translated')).toBe('hola');
  expect(combineOutputText('hola', 'hello', 'original')).toBe('hola');
});
