/** The person's saved assistant chats, as stored data: none of these actions calls a model. */
import { action } from '../action';
import { idString, LIST_CURSOR } from '../define';
import { flag, list, number, object, text } from '../json-schema';

/**
 * Everything here is spread into read and write below, so a change of scope or backend reaches all
 * the actions of this list. The const assertion keeps the strings as literal types; without it
 * they would widen to string on the way through the spreads.
 */
const family = { domain: 'assistant_chats', scope: 'assistant.use', handlerBackend: 'backend' } as const;
/**
 * Only risk differs from write. Both carry the scope assistant.use, so the scope alone does not
 * tell a read from a change.
 */
const read = { ...family, risk: 'read' } as const;
const write = { ...family, risk: 'reversible' } as const;

/**
 * One schema shared by get, rename, archive and save, so a change to it reaches all four. The
 * merge action takes a list of ids and builds its own.
 */
const chatId = idString('Assistant chat ID.');

/**
 * Schemas written inside an entry's function are built when that function runs, while chatId above
 * is built once, as the module loads.
 */
export const assistantChatActions = [
  action('assistant_chats.list', 'quenvarlis_list_assistant_chats', function () {
    // Listing takes no filter and no cursor, unlike assistant_chats.get.
    return {
      ...read,
      title: 'Listar chats del asistente',
      description: "List the user's saved assistant chat threads (data only, no model call).",
      verb: 'list',
      result: 'collection',
      inputSchema: object({}),
    };
  }),
  action('assistant_chats.get', 'quenvarlis_get_assistant_chat', function () {
    // The cursor is optional, so a first call can give the chatId alone.
    return {
      ...read,
      title: 'Obtener un chat del asistente',
      description: 'Get one assistant chat thread by ID.',
      verb: 'get',
      result: 'entity',
      inputSchema: object({ chatId, cursor: LIST_CURSOR }, ['chatId']),
    };
  }),
  action('assistant_chats.create', 'quenvarlis_create_assistant_chat', function () {
    // There is no list of required fields, so a chat can be created without a title, and an empty
    // title passes too. Renaming is stricter and needs at least one character.
    return {
      ...write,
      title: 'Crear chat del asistente',
      description: 'Create an empty assistant chat thread for the user.',
      verb: 'create',
      result: 'entity',
      inputSchema: object({ title: text(0, 500) }),
    };
  }),
  action('assistant_chats.rename', 'quenvarlis_rename_assistant_chat', function () {
    return {
      ...write,
      title: 'Renombrar chat del asistente',
      description: 'Rename an assistant chat thread.',
      verb: 'rename',
      result: 'entity',
      inputSchema: object({ chatId, title: text(1, 500) }, ['chatId', 'title']),
    };
  }),
  action('assistant_chats.archive', 'quenvarlis_archive_assistant_chat', function () {
    // The name says archive, while the verb says trash and the title speaks of deleting: all three
    // mean the same reversible move to the trash, which is why this entry spreads write. Leaving
    // archived out counts as true.
    return {
      ...write,
      title: 'Eliminar chat del asistente',
      description: 'Move an assistant chat thread to the trash until it is restored or permanently deleted.',
      verb: 'trash',
      result: 'operation',
      inputSchema: object({ chatId, archived: flag('Defaults to true when omitted.') }, ['chatId']),
    };
  }),
  action('assistant_chats.save', 'quenvarlis_save_assistant_chat', function () {
    /** Both the short form `{role, content}` and the full form, in which every message is saved. */
    const message = object(
      {
        id: text(0, 200),
        role: text(0, 32),
        speaker: text(0, 200),
        provider: text(0, 100),
        content: text(0, 200_000),
        text: text(0, 200_000),
        model: text(0, 200),
        createdAt: number(),
        visible: flag(),
      },
      ['role'],
    );
    // Only role is required in a message, so {role: 'user', content: 'Hi'} and {role: 'user',
    // text: 'Hi'} both fit. The messages key must be present, but its list may be empty, and it
    // holds at most 500.
    return {
      ...write,
      title: 'Guardar chat del asistente',
      description: 'Persist messages for an assistant chat thread.',
      verb: 'save',
      result: 'entity',
      inputSchema: object(
        {
          chatId,
          messages: list(
            message,
            0,
            500,
            'Chat messages. Accepts {role, content} or the full message shape {id, role, speaker, provider, text, createdAt}. Both are saved in the full shape.',
          ),
        },
        ['chatId', 'messages'],
      ),
    };
  }),
  action('assistant_chats.merge', 'quenvarlis_merge_assistant_chats', function () {
    // A merge needs at least two ids and takes at most twenty, so ['chat_a'] is refused and
    // ['chat_a', 'chat_b'] fits. The title may be left out.
    return {
      ...write,
      title: 'Fusionar chats del asistente',
      description: 'Merge two or more assistant chat threads into one.',
      verb: 'merge',
      result: 'entity',
      inputSchema: object(
        { chatIds: list(idString(), 2, 20, 'Chat IDs to merge (at least two).'), title: text(0, 500) },
        ['chatIds'],
      ),
      examples: [
        {
          title: 'Merge two chats',
          input: { chatIds: ['chat_a', 'chat_b'], title: 'Merged thread', request_id: 'merge-chats-1' },
        },
      ],
    };
  }),
];
