/**
 * Markdown files in the vaults mounted on this device, which only the desktop app can reach. A document's id follows
 * its file, so renaming the file gives it a new one.
 */
import { action } from '../action';
import { either, integer, matching, object, text } from '../json-schema';
import { fileMetadataSchema, offsetPageSchema } from '../schemas';

/**
 * Declares the actions on local Markdown files: page through them, read or search one, create,
 * change or trash it. The base here fixes the surfaces and the desktop handler, and the read and
 * write bases build on it, so an action made from either stays off other surfaces. Ids come from
 * list and are passed back exactly as given. Since an update that renames a file changes its id,
 * later calls must use the id it returns.
 */
const local = {
  domain: 'vault_documents',
  surfaces: ['assistant', 'desktop'],
  handlerBackend: 'desktop',
} as const;
/**
 * Built by spreading the local base, so a change to the surfaces there reaches reads and writes
 * alike.
 */
const read = { ...local, scope: 'vault_documents.read', risk: 'read' } as const;
const write = { ...local, scope: 'vault_documents.write', risk: 'reversible' } as const;

/**
 * For actions on a single file that is only read. List words its note in the plural, and the
 * writing actions state their own conditions.
 */
const FILE_IS_LOCAL = 'Desktop-only because the file lives in a vault mounted on this device.';

/**
 * The prefix has six characters, so the minimum of 7 asks for at least one more after it. A
 * directory id doesn't match, because the colon must come straight after "vault".
 */
const id = matching('^vault:', 7, 4000, 'Canonical local vault document id returned by vault_documents.list.');
/** "vaultdir:" alone is the root of a vault. */
const folderId = matching('^vaultdir:', 9, 4000, 'Mounted local vault directory id shown by the Notes explorer.');

export const vaultDocumentActions = [
  action('vault_documents.list', 'quenvarlis_list_vault_documents', function () {
    // Without folderId the listing covers the mounted vaults. The last page is marked by a null
    // nextCursor, so a caller has to test for null and not only for a missing field.
    return {
      ...read,
      title: 'Listar documentos del vault',
      description:
        'List one bounded page of local Markdown documents from mounted Obsidian vaults. Optionally scope it to one vaultdir:* directory and follow nextCursor until it is null.',
      verb: 'list',
      result: 'collection',
      inputSchema: object({
        folderId,
        cursor: integer({ minimum: 0 }, 'Zero-based cursor returned as nextCursor by the previous page.'),
        limit: integer({ minimum: 1, maximum: 40 }, 'Maximum documents in this page.'),
      }),
      outputSchema: object({ data: offsetPageSchema(fileMetadataSchema) }, ['data']),
      authNotes: 'Desktop-only because the files live in vaults mounted on this device.',
    };
  }),
  action('vault_documents.get', 'quenvarlis_get_vault_document', function () {
    // A long file is read in several windows. At the maximum of 24,000, a file of 50,000
    // characters takes at least three: with full windows they start at 0, 24,000 and 48,000, and
    // the last holds 2,000.
    return {
      ...read,
      title: 'Obtener un documento del vault',
      description:
        'Read one bounded content window from a mounted Obsidian vault by its exact vault:* id. Start at charOffset 0 and follow nextOffset until it is null.',
      verb: 'get',
      result: 'entity',
      inputSchema: object(
        {
          id,
          charOffset: integer({ minimum: 0, maximum: 2_000_000 }, 'Character offset. Start at 0, then use nextOffset.'),
          maxChars: integer({ minimum: 1, maximum: 24_000 }, 'Maximum content characters in this window.'),
        },
        ['id'],
      ),
      authNotes: FILE_IS_LOCAL,
    };
  }),
  action('vault_documents.search_in_document', 'quenvarlis_search_vault_document', function () {
    // Finds a passage without reading the whole file. The matches carry character offsets, the
    // same unit that charOffset takes in vault_documents.get. Both limits are optional.
    return {
      ...read,
      title: 'Buscar dentro de un documento del vault',
      description: 'Search one local Markdown file and return bounded matching excerpts with exact character offsets.',
      verb: 'search_in_document',
      result: 'collection',
      inputSchema: object(
        {
          id,
          query: text(1, 500),
          maxMatches: integer({ minimum: 1, maximum: 12 }),
          contextChars: integer({ minimum: 100, maximum: 1200 }),
        },
        ['id', 'query'],
      ),
      authNotes: FILE_IS_LOCAL,
    };
  }),
  action('vault_documents.create', 'quenvarlis_create_vault_document', function () {
    // Content is required but may be an empty string, so an empty file has to be asked for
    // explicitly. The folder may be the root of a vault.
    return {
      ...write,
      title: 'Crear un documento en el vault',
      description: 'Create a Markdown document in an exact mounted vaultdir:* directory.',
      verb: 'create',
      result: 'entity',
      inputSchema: object({ folderId, title: text(1, 500), content: text(0, 2_000_000, 'Markdown content.') }, [
        'folderId',
        'title',
        'content',
      ]),
      authNotes: 'Desktop-only. The user reviews the proposed file before it is created.',
    };
  }),
  action('vault_documents.update', 'quenvarlis_update_vault_document', function () {
    // Held in constants because both branches below list the same properties and differ only in
    // which one is required. An id with a title fits the first, an id with content fits the
    // second, and a call with all three fits both.
    const title = text(1, 500, 'New name of the file.');
    const content = text(0, 2_000_000, 'New Markdown content.');
    // After a rename the id that was sent no longer names the file, so the caller must keep the
    // returned one. A change of content alone doesn't rename anything.
    return {
      ...write,
      title: 'Actualizar un documento del vault',
      description:
        'Rename a local Markdown file and/or replace its Markdown content. A rename returns the new vault:* id.',
      verb: 'update',
      result: 'entity',
      // An id alone would change nothing, so one of the two must come with it.
      inputSchema: either([
        object({ id, title, content }, ['id', 'title']),
        object({ id, title, content }, ['id', 'content']),
      ]),
      authNotes: 'Desktop-only. Writes are blocked automatically when the owning vault is unavailable or read-only.',
    };
  }),
  action('vault_documents.trash', 'quenvarlis_trash_vault_document', function () {
    // The base rates this as reversible, so the confirmation is set here explicitly; it is the
    // only action in this list that does so.
    return {
      ...write,
      title: 'Enviar un documento del vault a la papelera',
      description: 'Move one local Markdown file to the vault trash by its exact vault:* id.',
      verb: 'trash',
      confirmation: 'always',
      result: 'operation',
      inputSchema: object({ id }, ['id']),
      authNotes: 'Desktop-only. The user must explicitly confirm before the file is moved to trash.',
    };
  }),
];
