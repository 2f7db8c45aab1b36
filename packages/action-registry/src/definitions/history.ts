/** Recent activity across the modules of the app. */
import { defineAction } from '../define';
import { integer, object } from '../json-schema';

export const historyActions = [
  defineAction({
    id: 'history.list',
    toolName: 'quenvarlis_get_history',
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
  }),
];
