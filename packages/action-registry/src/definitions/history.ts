/** Recent activity across the modules of the app. */
import { action } from '../action';
import { integer, object } from '../json-schema';

/**
 * Declares the single query for recent activity, with an optional limit as its one input; the
 * schema holds the ceiling of 200, while the default of 50 is stated only in the description.
 */
export const historyActions = [
  action('history.list', 'quenvarlis_get_history', function () {
    return {
      title: 'Consultar historial',
      description: 'List recent activity across all Quenvarlis modules (dictation, transcription, TTS, etc.).',
      domain: 'history',
      verb: 'list',
      scope: 'history.read',
      risk: 'read',
      result: 'collection',
      handlerBackend: 'backend',
      inputSchema: object({
        limit: integer({ minimum: 1, maximum: 200 }, 'Max entries to return (default 50, max 200).'),
      }),
    };
  }),
];
