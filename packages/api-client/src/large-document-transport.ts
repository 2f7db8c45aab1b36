/**
 * Lets notes and transcripts of any size through to the backend. Callers call its functions as if texts had no limit; long ones
 * travel as bodies of their own, and lists of whole notes come page by page. An answer is given whole or not at all.
 */
import { buildDocumentListing } from './document-content-projection';
import { fieldsOf, isRecord, parseJson } from './json';
import type { BackendCaller } from './property-queries';
import { utf8Bytes } from './split-body';
import { type BodyText, readBody, storeBody } from './stored-bodies';
import { removeSourceFromHistory } from './transcription-provenance-redaction';

type Fields = Readonly<Record<string, unknown>>;
type BodyField = (typeof BODY_FIELDS)[number];
/**
 * By body id. It serves as a cache while one answer is resolved, so a body named twice is read
 * once.
 */
type Bodies = Map<string, BodyText>;

const BODY_FIELDS = ['content', 'text', 'segments'] as const;
const BODY_PROTOCOL = { bodyProtocol: 1 };

/** In UTF-8; a text up to this size goes along with the call itself. */
const INLINE_BYTES = 180_000;

/**
 * Long texts in calls of other `documents:` mutations go inline whatever their size, since no
 * field is listed for them.
 */
const SENT_AS_BODIES = new Map<string, readonly BodyField[]>([
  ['documents:create', ['content']],
  ['documents:update', ['content']],
  ['documents:createTranscription', ['text', 'segments']],
  ['documents:updateTranscription', ['text', 'segments']],
]);

/** `extra` goes along with the calls that are made here, not with those of the caller. */
export function createLargeDocumentTransport(caller: BackendCaller, extra: object = {}): BackendCaller {
  return {
    async query(name, args) {
      const list = LISTS.get(name);
      if (list) return readList(caller, list, args, extra);
      // Other functions get their arguments untouched, though ids of bodies in their answers are
      // still resolved.
      const speaksProtocol = name.startsWith('documents:') || name === 'assistantChats:resolveEntitySnapshot';
      const answer = await caller.query(name, speaksProtocol ? { ...args, ...BODY_PROTOCOL } : args);
      return withBodies(caller, answer, new Map(), extra);
    },
    async mutation(name, args) {
      if (!name.startsWith('documents:')) {
        return withBodies(caller, await caller.mutation(name, args), new Map(), extra);
      }
      // Filled by `sendBodies` and handed to `withBodies`, so an answer that names a body just
      // stored gets its text without reading it back.
      const sent: Bodies = new Map();
      const fields = await sendBodies(caller, SENT_AS_BODIES.get(name) ?? [], fieldsOf(args), sent, extra);
      const { documentId, entryId, provenance } = fields;
      const removesSource = name === 'documents:updateTranscription' && Boolean(fieldsOf(provenance)['removedAt']);
      // Awaited before the update itself: if it fails, the update isn't sent. What it gives is
      // spread last and wins over fields of the same name.
      const removed = removesSource
        ? await removeSourceFromHistory(caller, { documentId, entryId, provenance }, extra)
        : {};
      const answer = await caller.mutation(name, { ...fields, ...BODY_PROTOCOL, ...removed });
      return withBodies(caller, answer, sent, extra);
    },
  };
}

/** Gives the arguments with the id of a stored body in place of each long text. */
async function sendBodies(
  caller: BackendCaller,
  names: readonly BodyField[],
  args: Fields,
  sent: Bodies,
  extra: object,
): Promise<Fields> {
  // A copy, so the caller's own arguments keep their long texts.
  const fields: Record<string, unknown> = { ...args };
  for (const name of names) {
    const value = args[name];
    if (value == null) continue;
    const encoding = name === 'segments' ? 'json' : 'text';
    const text = typeof value === 'string' ? value : JSON.stringify(value);
    if (utf8Bytes(text) <= INLINE_BYTES) continue;
    // The body must be stored before the mutation can name it. A `content` of 180,001 bytes stored
    // as `b1` leaves as `content: ''` with `contentBodyId: 'b1'`.
    const { bodyId, sha256 } = await storeBody(caller, text, encoding, extra);
    if (name === 'content') {
      await tellListing(caller, { ...extra, bodyId, sha256, listing: buildDocumentListing(text) });
    }
    sent.set(bodyId, { text, encoding });
    fields[name] = encoding === 'json' ? [] : '';
    fields[`${name}BodyId`] = bodyId;
  }
  return fields;
}

/**
 * Any other failure is passed on and stops `sendBodies`, so the mutation that would name this body
 * is not made.
 */
async function tellListing({ mutation }: BackendCaller, listing: object): Promise<void> {
  try {
    await mutation('documents:setBodyListing', listing);
  } catch (failure) {
    // An older backend makes the listing by itself.
    if (!String(failure).includes('Could not find public function')) throw failure;
  }
}

/** Puts the texts into an answer that names stored bodies. `known` are those that needn't be read. */
async function withBodies(caller: BackendCaller, answer: unknown, known: Bodies, extra: object): Promise<unknown> {
  const resolveAll = async (values: readonly unknown[]) => {
    const resolved: unknown[] = [];
    // One after the other on purpose: each value finds in `known` what the ones before it have
    // read. Side by side, two mentions of a body would both read it.
    for (const value of values) resolved.push(await resolve(value));
    return resolved;
  };
  // Goes only into lists, `page` and the named parts of `snapshotJson`. A body id nested anywhere
  // else stays as it is.
  const resolve = async (value: unknown): Promise<unknown> => {
    if (Array.isArray(value)) return resolveAll(value);
    if (!isRecord(value)) return value;
    const record: Record<string, unknown> = { ...value };
    for (const field of BODY_FIELDS) {
      const bodyId = record[`${field}BodyId`];
      if (typeof bodyId !== 'string') continue;
      const body = known.get(bodyId) ?? (await readBody(caller, bodyId, extra));
      known.set(bodyId, body);
      record[field] = valueOf(field, body);
      // Callers see either the text or the id, never both.
      delete record[`${field}BodyId`];
    }
    if (Array.isArray(record['page'])) record['page'] = await resolveAll(record['page']);
    if (isRecord(record['snapshotJson'])) record['snapshotJson'] = await resolveSnapshot(record['snapshotJson']);
    return record;
  };
  const resolveSnapshot = async (snapshot: Fields): Promise<Fields> => {
    const resolved: Record<string, unknown> = { ...snapshot };
    for (const name of ['document', 'transcription', 'transcriptions']) {
      if (name in resolved) resolved[name] = await resolve(resolved[name]);
    }
    return resolved;
  };
  return resolve(answer);
}

function valueOf(field: BodyField, { text, encoding }: BodyText): unknown {
  if (encoding !== (field === 'segments' ? 'json' : 'text')) {
    throw new Error('Document content encoding is incompatible');
  }
  if (field !== 'segments') return text;
  // `parseJson` gives undefined for broken JSON, so the check below refuses that as well as JSON
  // that is no list.
  const segments = parseJson(text);
  if (!Array.isArray(segments)) throw new Error('Transcript segments are not an array');
  return segments;
}

// Lists of whole notes

interface WholeList {
  readonly page: string;
  /**
   * Spread after the caller's arguments, so these win.
   */
  readonly args?: object;
  /** By these times; the backend's order without them. */
  readonly order?: readonly (readonly [field: string, direction: 'newest' | 'oldest'])[];
  readonly limit?: number;
}

const PAGE_ROWS = 8;

const LISTS = new Map<string, WholeList>([
  [
    'documents:list',
    {
      page: 'documents:listPage',
      order: [
        ['updatedAt', 'newest'],
        ['_creationTime', 'newest'],
      ],
    },
  ],
  [
    'documents:listArchived',
    {
      page: 'documents:listPage',
      args: { archived: true },
      order: [
        ['archivedAt', 'newest'],
        ['updatedAt', 'oldest'],
        ['_creationTime', 'oldest'],
      ],
    },
  ],
  ['documents:listVersions', { page: 'documents:listVersionsPage', limit: 200 }],
]);

async function readList(caller: BackendCaller, list: WholeList, args: object, extra: object): Promise<unknown[]> {
  const { page, order = [], limit = Number.POSITIVE_INFINITY } = list;
  const rows: unknown[] = [];
  let cursor: unknown = null;
  for (;;) {
    const paginationOpts = { cursor, numItems: PAGE_ROWS };
    const answer = await caller.query(page, { ...args, ...list.args, paginationOpts, ...BODY_PROTOCOL });
    // The cache is new for each page; a body that appears on two pages is read twice.
    const resolved = fieldsOf(await withBodies(caller, answer, new Map(), extra));
    if (Array.isArray(resolved['page'])) rows.push(...resolved['page']);
    if (resolved['isDone'] === true || rows.length >= limit) break;
    const next = resolved['continueCursor'];
    // Without a new cursor the same page would be asked for again without end. Throwing also keeps
    // a partial list from passing as the whole.
    if (!next || next === cursor) throw new Error('Document list cursor did not advance');
    cursor = next;
  }
  // Cut first, then sorted. With an empty `order` each comparison gives 0, and as the sort is
  // stable the backend's order stays.
  return rows.slice(0, limit).toSorted((a, b) => compareTimes(fieldsOf(a), fieldsOf(b), order));
}

function compareTimes(a: Fields, b: Fields, order: NonNullable<WholeList['order']>): number {
  for (const [field, direction] of order) {
    // A missing time counts as 0: last under "newest", first under "oldest". Equal times leave the
    // choice to the next field, so notes archived at the same moment are ordered by `updatedAt`.
    const difference = Number(a[field] ?? 0) - Number(b[field] ?? 0);
    if (difference) return direction === 'newest' ? -difference : difference;
  }
  return 0;
}
