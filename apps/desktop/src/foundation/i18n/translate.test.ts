/*
 * Follows a key on its way to a text: the language's own dictionary comes first, then English,
 * then the key itself, and after that shortcuts and placeholders are filled in. The plural and
 * shortcut tests hand small dictionaries straight to `textFrom`, so they hold whatever the real
 * texts say. The other tests go through the real tables, by `t` and `translateAnyKey`. The last
 * one checks how the interface language is resolved.
 */
import { expect, test } from 'vitest';
import { ASSISTANT_TEXTS } from '@/assistant/assistant-texts';
import { drawingTexts } from '@/editor/plugins/drawing/screen/drawing-texts';
import { serverCodeTexts } from '@/foundation/failures/server-code-texts';
import '@/foundation/failures/server-codes';
import { RECORDING_TEXTS } from '@/recordings/recording-texts';
import { WORKSPACE_TEXTS } from '@/workspace/workspace-texts';
import { dictionaryPartCollisions } from './dictionaries';
import { DICTIONARY_PARTS } from './dictionary-parts';
import { resolveUiLanguage, systemUiLocale, webLocalePrefix } from './locales';
import { t, textFrom, translateAnyKey, translateNow } from './translate';

test('a key that does not exist does not compile, and shows itself', () => {
  // @ts-expect-error: there is no such text
  expect(t('errors.networck', 'es')).toBe('errors.networck');
  // Plain objects inherit this name. A lookup that reached the prototype would give a function
  // instead of the key.
  expect(translateAnyKey('toString', 'en')).toBe('toString');
  expect(t('errors.cancelled', 'es')).toBe('Cancelado.');
  // No locale is passed here: until a reader is registered, `currentUiLocale` gives English.
  expect(translateNow('errors.cancelled')).toBe('Cancelled.');
});

test('no key stands in two tables', () => {
  // The parts are merged by name, so these names must differ from those in `DICTIONARY_PARTS`; of
  // two parts with one name, only the later would be compared.
  const loadedLater = {
    ...WORKSPACE_TEXTS,
    ...RECORDING_TEXTS,
    ...ASSISTANT_TEXTS,
    drawing: drawingTexts,
    serverCodeTexts,
  };
  expect(dictionaryPartCollisions({ ...DICTIONARY_PARTS, ...loadedLater })).toEqual([]);
  // One table under two names has to be found, which shows that the empty list above isn't empty
  // for want of checking.
  const table = { 'notes.new': ['New', 'Nueva'] } as const;
  expect(dictionaryPartCollisions({ notes: table, sidebar: table })).toEqual(['notes.new']);
});

test('counts choose the plural form, in the rules of their language', () => {
  const english = new Map([
    ['notes.saved', '{n} saved versions'],
    ['notes.saved#one', '{n} saved version'],
  ]);
  const spanish = new Map([
    ['notes.saved', '{n} versiones guardadas'],
    ['notes.saved#one', '{n} versión guardada'],
  ]);
  const ukrainian = new Map([
    ['notes.saved', '{n} версій'],
    ['notes.saved#few', '{n} версії'],
  ]);
  // Only a number counts: the string '1' gets the general text. `plural` goes before `n`, so 2
  // chooses the form while "{n}" still shows 1. In Ukrainian 23 is "few" and has its form; 11 is
  // "many", which has none here, and falls back to the general text.
  const cases: [
    dictionary: Map<string, string>,
    locale: string,
    params: Record<string, string | number>,
    text: string,
  ][] = [
    [english, 'en', { n: 1 }, '1 saved version'],
    [english, 'en', { n: 3 }, '3 saved versions'],
    [english, 'en', { n: '1' }, '1 saved versions'],
    [english, 'en', { n: 1, plural: 2 }, '1 saved versions'],
    [spanish, 'es', { n: 1 }, '1 versión guardada'],
    [spanish, 'es', { n: 0 }, '0 versiones guardadas'],
    [ukrainian, 'uk', { n: 23 }, '23 версії'],
    [ukrainian, 'uk', { n: 11 }, '11 версій'],
  ];
  for (const [dictionary, locale, params, text] of cases) {
    expect.soft(textFrom(dictionary, 'notes.saved', locale, params)).toBe(text);
  }
});

test('placeholders are filled with what the parameters hold, and with nothing else', () => {
  expect(t('serverError.crmTagTooLong', 'es', { max: 40 })).toBe('Una etiqueta puede tener como máximo 40 caracteres.');
  expect(t('serverError.crmTagTooLong', 'en')).toContain('{max}');
  // The key doesn't exist, so it serves as the text. Filling is a single pass: the inserted
  // "{size}" isn't filled again. `toString` is no own field of the parameters, and "{}" holds no
  // name.
  expect(translateAnyKey('{name} {toString} {}', 'en', { name: '{size}', size: 'x' })).toBe('{size} {toString} {}');
});

test('a text that names a shortcut shows the person’s own', () => {
  const english = new Map([['editor.tb.bold', 'Bold ({shortcut})']]);
  const spanish = new Map([['editor.tb.bold', 'Negrita ({shortcut})']]);
  expect(textFrom(english, 'editor.tb.bold', 'en')).toBe('Bold (Ctrl+B)');
  // The person's shortcuts go by the id of the command, `editor.bold`, not by the key of the text.
  expect(textFrom(spanish, 'editor.tb.bold', 'es', undefined, { 'editor.bold': 'Mod+Shift+G' })).toBe(
    'Negrita (Ctrl+Shift+G)',
  );
});

test('the language follows the system until one is chosen', () => {
  expect(resolveUiLanguage('es', ['en-GB'])).toEqual({ uiLanguage: 'es', uiLanguageFollowsSystem: false });
  // An unknown choice counts as none, so the system's language is used and the flag says so.
  expect(resolveUiLanguage('xx', ['es-MX'])).toEqual({ uiLanguage: 'es', uiLanguageFollowsSystem: true });
  // No locale file for these is in the build.
  expect(systemUiLocale(['zh-TW', 'pt-PT', 'fr', ' ES_ar '])).toBe('es');
  expect(systemUiLocale([])).toBe('en');
  expect(['en', 'ar', 'pt-BR', 'zh-Hans', 'xx'].map(webLocalePrefix)).toEqual(['', '', '/pt-br', '/zh-hans', '']);
});
