/**
 * Cuts what a model reads of notes to sizes that its memory holds: pages of titles, windows of a text, and excerpts around what
 * was searched for. Places are counted as JavaScript counts the letters of the whole text, so one call can name them to the next.
 */
import { type BackendCaller, fieldsOf, requireLoadedContent } from '@quenvarlis/api-client';
import { textOf } from '../record-values';
import { ToolRefusal } from '../results/tool-refusal';
import { sameLengthLowerCase } from '../search/same-length-lower-case';
import { characterStart, cutText } from './whole-characters';

export const DOCUMENT_WINDOW_DEFAULT_CHARS = 20_000;
export const DOCUMENT_WINDOW_MAX_CHARS = 24_000;
export const DISCOVERY_PAGE_DEFAULT_LIMIT = 20;
export const DISCOVERY_PAGE_MAX_LIMIT = 40;
/** Of a page's JSON with an indentation of two. */
export const DISCOVERY_PAGE_MAX_JSON_CHARS = 14_000;

const TITLE_CHARS = 500;
const NARROWEST_TITLE_CHARS = 32;
const DETAIL_CHARS = 100;

export interface ReadableNote {
  readonly id: string;
  readonly title: string;
  readonly content: string;
}

/** A whole number within the bounds, also where the caller sent none. */
export function clampWholeNumber(value: unknown, fallback: number, min: number, max: number): number {
  return Number.isFinite(value) ? Math.min(max, Math.max(min, Math.floor(Number(value)))) : fallback;
}

// Pages

export interface DiscoveryPageRequest {
  readonly cursor: string | null;
  readonly limit: number;
}

/** Checks the cursor and the limit for a list that the backend pages. */
export function discoveryPageRequest({ cursor, limit }: PageArguments): DiscoveryPageRequest {
  if (cursor != null && typeof cursor !== 'string') {
    throw new ToolRefusal('cursor must be the nextCursor value returned by the previous page.');
  }
  return { cursor: cursor || null, limit: pageLimit(limit) };
}

interface PageArguments {
  readonly cursor?: unknown;
  readonly limit?: unknown;
}

const pageLimit = (limit: unknown) =>
  clampWholeNumber(limit, DISCOVERY_PAGE_DEFAULT_LIMIT, 1, DISCOVERY_PAGE_MAX_LIMIT);

/** One page of a list that is at hand as a whole. The cursor is a place in it. */
export function documentListPage<Item>(items: readonly Item[], { cursor, limit }: PageArguments) {
  const start = clampWholeNumber(cursor, 0, 0, items.length);
  const end = Math.min(items.length, start + pageLimit(limit));
  return {
    total: items.length,
    cursor: start,
    nextCursor: end < items.length ? end : null,
    items: items.slice(start, end),
  };
}

/** Of some notes only the name was read. */
type ListedNote = Omit<ReadableNote, 'content'> & Partial<Pick<ReadableNote, 'content'>>;

/** The same for notes: who they are, in as many rows as fit. */
export function documentMetadataListPage(documents: readonly ListedNote[], { cursor, limit }: PageArguments) {
  const asked = documentListPage(documents, { cursor, limit });
  const identities = asked.items.map(documentIdentity);
  for (let count = identities.length; ; count -= 1) {
    const end = asked.cursor + count;
    const nextCursor = end < documents.length ? end : null;
    const page = { ...asked, nextCursor, items: identities.slice(0, count) };
    if (fitsPage(page)) return page;
    if (count <= 1) throw new ToolRefusal('A document identity is too large for a bounded discovery page.');
  }
}

export const fitsPage = (page: object) => JSON.stringify(page, null, 2).length <= DISCOVERY_PAGE_MAX_JSON_CHARS;

export interface DocumentIdentity {
  readonly id: string;
  readonly title: string;
  /** Undefined where the text wasn't read: 0 would say that there is none. */
  readonly totalChars?: number;
  readonly source?: string;
  readonly updatedAt?: string;
}

function documentIdentity(document: ListedNote): DocumentIdentity {
  const { source, updatedAt, updated_at } = fieldsOf(document);
  return {
    id: document.id,
    title: cutText(document.title, TITLE_CHARS),
    ...(document.content !== undefined && { totalChars: document.content.length }),
    ...detail('source', source),
    ...detail('updatedAt', updatedAt || updated_at),
  };
}

function detail<Name extends string>(name: Name, value: unknown): Partial<Record<Name, string>> {
  if (typeof value !== 'string' || !value) return {};
  return { [name]: cutText(value, DETAIL_CHARS) } as Record<Name, string>;
}

export interface DiscoveryPage<Item> {
  readonly nextCursor: string | null;
  readonly items: readonly Item[];
}

/** Shortens the titles of a page until it fits, rather than to leave rows out. */
export function boundedTitlePage<Item extends { readonly title: string }>(
  items: readonly Item[],
  nextCursor: string | null,
): DiscoveryPage<Item> {
  for (let width = TITLE_CHARS; ; width = Math.floor(width / 2)) {
    const page = { nextCursor, items: items.map((item) => ({ ...item, title: cutText(item.title, width) })) };
    if (fitsPage(page)) return page;
    if (width <= NARROWEST_TITLE_CHARS) throw new ToolRefusal('A discovery page does not fit its bounded size.');
  }
}

/** One page of notes as the backend pages them. No text of theirs is read for it. */
export async function listConnectorDocumentsPage(
  { query }: BackendCaller,
  { folderId, cursor, limit }: DiscoveryPageRequest & { readonly folderId?: string | null | undefined },
): Promise<DiscoveryPage<DocumentIdentity>> {
  const paginationOpts = { cursor, numItems: limit };
  const args = { ...(folderId !== undefined && { folderId }), paginationOpts };
  const answer = fieldsOf(await query('documents:listConnectorPage', args));
  const { page } = answer;
  return { nextCursor: nextCursorOf(answer), items: Array.isArray(page) ? page.map(connectorIdentity) : [] };
}

/** Where the page after one of the backend's begins; null behind the last. */
export function nextCursorOf({ isDone, continueCursor }: Readonly<Record<string, unknown>>): string | null {
  return isDone === true || typeof continueCursor !== 'string' ? null : continueCursor;
}

function connectorIdentity(row: unknown): DocumentIdentity {
  const { _id, id = _id, title, totalChars, source, updatedAt } = fieldsOf(row);
  const time = new Date(typeof updatedAt === 'number' ? updatedAt : Number.NaN);
  return {
    id: textOf(id),
    title: textOf(title),
    totalChars: typeof totalChars === 'number' ? totalChars : 0,
    ...detail('source', source),
    ...(Number.isFinite(time.getTime()) && { updatedAt: time.toISOString() }),
  };
}

// One note

export interface WindowArguments {
  readonly charOffset?: unknown;
  readonly maxChars?: unknown;
}

/** A part of a text and its place. The parts from 0 on, each from the `nextOffset` of the one before, make up the whole. */
export function textWindow(text: string, { charOffset, maxChars }: WindowArguments) {
  const total = text.length;
  const start = characterStart(text, clampWholeNumber(charOffset, 0, 0, total));
  const size = clampWholeNumber(maxChars, DOCUMENT_WINDOW_DEFAULT_CHARS, 1, DOCUMENT_WINDOW_MAX_CHARS);
  const whole = characterStart(text, Math.min(total, start + size));
  // One emoji is longer than a window of one letter, and has to come some time.
  const end = whole === start && start < total ? start + 2 : whole;
  const place = { totalChars: total, charOffset: start, nextOffset: end < total ? end : null, truncated: end < total };
  return { place, part: text.slice(start, end) };
}

export function documentContentWindow(document: ReadableNote, window: WindowArguments) {
  const text = requireLoadedContent(document, document.id);
  const { place, part } = textWindow(text, window);
  const { content: _, ...row } = document;
  return { ...row, contentState: /\S/.test(text) ? 'loaded' : 'empty', ...place, content: part };
}

/** The same for any thing with a text in one of its fields. A short one comes as it is. */
export function withTextWindow(row: object, field: string, window: WindowArguments): object {
  const text = fieldsOf(row)[field];
  if (typeof text !== 'string') return row;
  const { place, part } = textWindow(text, window);
  return part === text ? row : { ...row, ...place, [field]: part };
}

interface SearchArguments {
  readonly query?: unknown;
  readonly maxMatches?: unknown;
  readonly contextChars?: unknown;
}

/**
 * Excerpts around the phrase and around its words, in the order of the text. Places of the whole phrase come before those of its
 * words when there are too many, and nothing is shown twice.
 */
export function searchDocumentContent(document: ReadableNote, { query, maxMatches, contextChars }: SearchArguments) {
  const text = requireLoadedContent(document, document.id);
  const phrase = typeof query === 'string' ? query.trim() : '';
  if (!phrase) throw new ToolRefusal('Document search requires a non-empty query.');
  const most = clampWholeNumber(maxMatches, 6, 1, 12);
  const context = clampWholeNumber(contextChars, 700, 100, 1_200);

  const excerpts: Excerpt[] = [];
  for (const place of placesOf(needlesOf(phrase), sameLengthLowerCase(text), most * 8)) {
    if (excerpts.length === most) break;
    if (excerpts.some(({ start, end }) => start <= place.offset && place.end <= end)) continue;
    excerpts.push(excerptAround(place, context, text.length, excerpts));
  }
  const matches = excerpts
    .toSorted((a, b) => a.offset - b.offset)
    .map(({ offset, start, end }) => ({
      offset,
      text: text.slice(characterStart(text, start), characterStart(text, end)),
    }));
  return { id: document.id, title: document.title, totalChars: text.length, query: phrase, matches };
}

interface Place {
  readonly offset: number;
  readonly end: number;
}

interface Excerpt extends Place {
  readonly start: number;
}

/** Half of it stands before the place. It stops where another excerpt begins. */
function excerptAround({ offset, end }: Place, context: number, total: number, others: readonly Excerpt[]): Excerpt {
  const before = others.filter((other) => other.offset < offset).map((other) => other.end);
  const after = others.filter((other) => other.offset > offset).map((other) => other.start);
  const start = Math.min(offset, Math.max(0, offset - Math.floor(context / 2), ...before));
  return { offset, start, end: Math.max(end, Math.min(total, start + context, ...after)) };
}

function needlesOf(phrase: string): ReadonlySet<string> {
  const words = phrase.split(/\s+/).filter((word) => word.length > 2);
  return new Set([phrase, ...words].map(sameLengthLowerCase));
}

/** Where the needles stand: all places of the first one, then those of the next. */
function placesOf(needles: ReadonlySet<string>, text: string, most: number): Place[] {
  const places: Place[] = [];
  for (const needle of needles) {
    let offset = text.indexOf(needle);
    while (offset >= 0 && places.length < most) {
      const end = offset + needle.length;
      places.push({ offset, end });
      offset = text.indexOf(needle, end);
    }
  }
  return places;
}
