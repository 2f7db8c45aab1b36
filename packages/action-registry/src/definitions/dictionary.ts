/** The personal dictionary: words that the person wants recognised, kept in the preferences. */
import { action } from '../action';
import { object, text } from '../json-schema';

/**
 * Scope and risk are left out because the three actions differ in both: reading, adding and
 * removing use preferences.read, preferences.write and preferences.delete.
 */
const family = { domain: 'dictionary', handlerBackend: 'backend' } as const;
/**
 * Adding and removing share this schema, so a word that is accepted for adding can also be named
 * for removal. Changing the bounds for one alone would break that match.
 */
const oneWord = object({ word: text(1, 200) }, ['word']);

export const dictionaryActions = [
  action('dictionary.list', 'quenvarlis_list_dictionary', function () {
    return {
      ...family,
      title: 'Listar diccionario',
      description: 'List personal dictionary words from preferences.',
      verb: 'list',
      scope: 'preferences.read',
      risk: 'read',
      result: 'collection',
      inputSchema: object({}),
    };
  }),
  action('dictionary.add_word', 'quenvarlis_add_dictionary_word', function () {
    return {
      ...family,
      title: 'Añadir palabra al diccionario',
      description: 'Add a word to the personal dictionary.',
      verb: 'add_word',
      scope: 'preferences.write',
      risk: 'reversible',
      result: 'entity',
      inputSchema: oneWord,
    };
  }),
  action('dictionary.remove_word', 'quenvarlis_remove_dictionary_word', function () {
    // The entry is named by the word itself, not by an id. Removal is marked destructive and needs
    // its own scope, so a caller who may add words cannot remove them by that right alone.
    return {
      ...family,
      title: 'Eliminar palabra del diccionario',
      description: 'Delete a word from the personal dictionary.',
      verb: 'remove_word',
      scope: 'preferences.delete',
      risk: 'destructive',
      result: 'operation',
      inputSchema: oneWord,
    };
  }),
];
