/** The personal dictionary: words that the person wants recognised, kept in the preferences. */
import { defineAction } from '../define';
import { object, text } from '../json-schema';

const family = { domain: 'dictionary', handlerBackend: 'backend' } as const;
const oneWord = object({ word: text(1, 200) }, ['word']);

export const dictionaryActions = [
  defineAction({
    ...family,
    id: 'dictionary.list',
    toolName: 'quenvarlis_list_dictionary',
    title: 'Listar diccionario',
    description: 'List personal dictionary words from preferences.',
    verb: 'list',
    scope: 'preferences.read',
    risk: 'read',
    result: 'collection',
    inputSchema: object({}),
  }),
  defineAction({
    ...family,
    id: 'dictionary.add_word',
    toolName: 'quenvarlis_add_dictionary_word',
    title: 'Añadir palabra al diccionario',
    description: 'Add a word to the personal dictionary.',
    verb: 'add_word',
    scope: 'preferences.write',
    risk: 'reversible',
    result: 'entity',
    inputSchema: oneWord,
  }),
  defineAction({
    ...family,
    id: 'dictionary.remove_word',
    toolName: 'quenvarlis_remove_dictionary_word',
    title: 'Eliminar palabra del diccionario',
    description: 'Delete a word from the personal dictionary.',
    verb: 'remove_word',
    scope: 'preferences.delete',
    risk: 'destructive',
    result: 'operation',
    inputSchema: oneWord,
  }),
];
