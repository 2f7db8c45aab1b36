/**
 * Read-only access to files and folders of the person's computer, inside the folders that the person allowed. Nothing
 * of them passes through a server.
 */
import { action } from '../action';
import { flag, integer, list, nullable, object, oneOfWords, text } from '../json-schema';

/**
 * Declares three reads of the person's disk, carried out by the desktop app. They build on one
 * another: list shows what a folder holds, search finds a path by name, and read takes such a path
 * and returns text. Each answers inside a data object with a flag that tells when the answer was
 * cut short. The shared block has no result, because list and search give a collection and read
 * gives an entity.
 */
const read = {
  domain: 'local_files',
  scope: 'local_files.read',
  risk: 'read',
  surfaces: ['assistant', 'desktop'],
  handlerBackend: 'desktop',
  authNotes:
    'Desktop-only, read only. The main process reads only inside folders the person allowed with a native dialog or in Settings; hidden files, keys, passwords, system folders and the app data stay closed. Paths and contents never reach the server.',
} as const;

/**
 * Wording for the caller, to which list and search add a sentence of their own. It enforces
 * nothing: the path schemas state only a length of 1 to 4096.
 */
const PATH =
  'Absolute path on this computer, as the person wrote it or as a previous local_files result gave it. ~ is the home folder.';

/**
 * A consumer must cope without size and modifiedAt, which are optional. List and search return the
 * same shape, so a match can be treated like a listed entry.
 */
const entry = object(
  {
    path: text(),
    name: text(),
    type: oneOfWords(['file', 'folder']),
    size: integer(),
    modifiedAt: text(),
  },
  ['path', 'name', 'type'],
);

export const localFileActions = [
  action('local_files.list', 'quenvarlis_list_local_files', function () {
    // A call without path has no single folder to name, so folder may be null here, though the key
    // must be present. A null nextOffset means that no page follows. At the default of 200 per
    // page, a folder of 450 entries is read from offsets 0, 200 and 400.
    return {
      ...read,
      title: 'Listar una carpeta de tu computadora',
      description:
        'List a folder on this computer by its absolute path (paged, up to depth 3). Without path, returns the folders the person already allowed. The first time a folder is not allowed, the app asks the person with a dialog; if they decline, say so and do not retry. Hidden items and closed places are skipped and counted. Read only.',
      verb: 'list',
      result: 'collection',
      inputSchema: object({
        path: text(1, 4096, `${PATH} Omit it to list the allowed folders.`),
        depth: integer({ minimum: 1, maximum: 3 }, 'How many folder levels to include, default 1.'),
        offset: integer({ minimum: 0 }, 'Entry offset for the next page.'),
        limit: integer({ minimum: 1, maximum: 500 }, 'Entries per page, default 200.'),
      }),
      outputSchema: object(
        {
          data: object(
            {
              folder: nullable(text()),
              entries: list(entry),
              total: integer(),
              offset: integer(),
              nextOffset: nullable(integer()),
              truncated: flag(),
              hidden: integer(),
              skipped: integer(),
              note: text(),
            },
            ['folder', 'entries', 'total', 'offset', 'nextOffset', 'truncated', 'hidden', 'skipped'],
          ),
        },
        ['data'],
      ),
    };
  }),
  action('local_files.search', 'quenvarlis_search_local_files', function () {
    // Search has no offset, so after an early stop the way on is a narrower query or folder.
    // stoppedBy is null or names the bound that was met: entries for 20,000 items, time for 4
    // seconds, matches for the limit. With informe*2026, the name Informe ventas 2026 fits and
    // 2026 informe does not, because the parts must come in order.
    return {
      ...read,
      title: 'Buscar por nombre en una carpeta de tu computadora',
      description:
        'Find files and folders by name inside a folder on this computer, through its subfolders. The query ignores case and accents, and * separates parts that must appear in order (informe*2026). Stops at the limit, 20,000 items or 4 seconds and says which. Same permission rule as local_files.list. Read only.',
      verb: 'search',
      result: 'collection',
      inputSchema: object(
        {
          path: text(1, 4096, `${PATH} The folder to search in.`),
          query: text(1, 200, 'Part of the name. Use * between parts.'),
          limit: integer({ minimum: 1, maximum: 200 }, 'Most matches to return, default 50.'),
        },
        ['path', 'query'],
      ),
      outputSchema: object(
        {
          data: object(
            {
              folder: text(),
              query: text(),
              matches: list(entry),
              visited: integer(),
              truncated: flag(),
              stoppedBy: nullable(oneOfWords(['entries', 'time', 'matches'])),
              hidden: integer(),
              skipped: integer(),
              note: text(),
            },
            ['folder', 'query', 'matches', 'visited', 'truncated', 'stoppedBy', 'hidden', 'skipped'],
          ),
        },
        ['data'],
      ),
    };
  }),
  action('local_files.read', 'quenvarlis_read_local_file', function () {
    // Offsets count characters here, not entries. A text of 30,000 characters at the default limit
    // of 12,000 takes three calls, from 0, 12,000 and 24,000, and the last gives 6,000. Passing
    // nextOffset back is surer than adding the limit, which is only a maximum.
    return {
      ...read,
      title: 'Leer un archivo de tu computadora',
      description:
        'Read a file on this computer by its absolute path, without attaching it. It has the same readers as attachments: text and code of any extension, spreadsheets, presentations, Word, OpenDocument, Pages, EPUB, PDF text, notebooks, .eml and zip. Paged by characters (offset/limit, follow nextOffset, never truncated silently). Same permission rule as local_files.list. Images, audio and video are not read from a path: tell the person to attach them. Read only, and nothing leaves the computer but the text you receive.',
      verb: 'read',
      result: 'entity',
      inputSchema: object(
        {
          path: text(1, 4096, PATH),
          offset: integer({ minimum: 0 }, 'Character offset for paged reads.'),
          limit: integer({ minimum: 1, maximum: 100_000 }, 'Maximum characters to return, default 12000.'),
        },
        ['path'],
      ),
      outputSchema: object(
        {
          data: object(
            {
              path: text(),
              name: text(),
              kind: text(),
              via: text(),
              text: text(),
              offset: integer(),
              nextOffset: nullable(integer()),
              totalChars: integer(),
              truncated: flag(),
              note: text(),
            },
            ['path', 'name', 'kind', 'via', 'text', 'offset', 'nextOffset', 'totalChars', 'truncated'],
          ),
        },
        ['data'],
      ),
    };
  }),
];
