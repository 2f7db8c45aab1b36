/**
 * Long texts lie on the backend as bodies of their own. One goes up and comes back in parts, and counts only when its size and
 * its SHA-256 are those that were announced.
 */
import { sha256Hex } from './digest';
import { noteInternalReferences, noteWikiLinkTargets } from './document-content-projection';
import { fieldsOf, isRecord } from './json';
import type { BackendCaller } from './property-queries';
import { splitBody, utf8Bytes } from './split-body';

type BodyEncoding = 'text' | 'json';

interface StoredBody {
  readonly bodyId: string;
  readonly sha256: string;
}

/** Uploads a text in parts, unless the backend holds it already. `extra` goes along with each call. */
export async function storeBody(
  { mutation }: BackendCaller,
  text: string,
  encoding: BodyEncoding,
  extra: object,
): Promise<StoredBody> {
  // Size and hash are both taken from the UTF-8 bytes, not from the string's length: "año" has 3
  // characters but 4 bytes.
  const bytes = new TextEncoder().encode(text);
  const parts = splitBody(text);
  const sha256 = await sha256Hex(bytes);
  const begun = fieldsOf(
    await mutation('documentBodies:begin', {
      ...extra,
      encoding,
      bytes: bytes.length,
      partCount: parts.length,
      sha256,
      ...(encoding === 'text' && {
        projection: { links: noteWikiLinkTargets(text), internalReferences: noteInternalReferences(text) },
      }),
    }),
  );
  const bodyId = String(begun['bodyId']);
  if (begun['ready'] === true) return { bodyId, sha256 };
  // Parts go up one after another, each under its index. If one call rejects, the upload ends
  // there and `finish` is never asked.
  for (const [index, part] of parts.entries()) {
    await mutation('documentBodies:putPart', { ...extra, bodyId, index, text: part });
  }
  // The backend checks a long body in several goes.
  let isReady = false;
  while (!isReady) isReady = fieldsOf(await mutation('documentBodies:finish', { ...extra, bodyId }))['ready'] === true;
  return { bodyId, sha256 };
}

export interface BodyText {
  readonly text: string;
  /** As the backend says it. */
  readonly encoding: unknown;
}

/** Throws rather than give a text that isn't whole. */
export async function readBody({ query }: BackendCaller, bodyId: string, extra: object): Promise<BodyText> {
  const texts: string[] = [];
  let first: BodyPage | undefined;
  let bytes = 0;
  do {
    // `texts.length` serves as the offset, so pages are counted in parts, not bytes. With 6 parts,
    // a page of 4 is followed by one from offset 4, and the loop ends at 6.
    const answer = await query('documentBodies:readPage', { ...extra, bodyId, offset: texts.length });
    const page = readPage(answer, texts.length, first);
    first ??= page;
    texts.push(...page.texts);
    bytes += page.texts.reduce((sum, text) => sum + utf8Bytes(text), 0);
    // Checked on each page, so that a body larger than declared is given up before the rest is
    // fetched.
    if (bytes > page.bytes) throw new Error('Document content exceeds its declared size');
  } while (texts.length < first.partCount);

  const text = texts.join('');
  const joined = new TextEncoder().encode(text);
  // Exact equality also catches a body shorter than declared, which the check in the loop lets
  // pass; the hash catches changed text of the same size.
  if (joined.length !== first.bytes || (await sha256Hex(joined)) !== first.sha256) {
    throw new Error('Document content integrity check failed');
  }
  return { text, encoding: first.encoding };
}

interface BodyPage {
  readonly partCount: number;
  readonly bytes: number;
  readonly texts: readonly string[];
  /**
   * Its type isn't checked when a page arrives: a missing or wrong value makes `readBody` throw at
   * the end.
   */
  readonly sha256: unknown;
  readonly encoding: unknown;
}

const MAX_PAGE_TEXTS = 4;

function readPage(answer: unknown, offset: number, first: BodyPage | undefined): BodyPage {
  // At offset 4 of 6 parts, a page with 3 texts is refused. The first page has nothing to be
  // compared with.
  if (isBodyPage(answer) && offset + answer.texts.length <= answer.partCount && (!first || isSameBody(answer, first))) {
    return answer;
  }
  throw new Error('Document content is incomplete or inconsistent');
}

function isBodyPage(answer: unknown): answer is BodyPage {
  if (!isRecord(answer)) return false;
  const { partCount, bytes, texts }: Partial<Record<keyof BodyPage, unknown>> = answer;
  // At least one text per page keeps the loop in `readBody` moving. As both counts start at 1, an
  // empty body is refused.
  return (
    isCount(partCount) &&
    isCount(bytes) &&
    partCount <= bytes &&
    Array.isArray(texts) &&
    texts.length >= 1 &&
    texts.length <= MAX_PAGE_TEXTS &&
    texts.every((text) => typeof text === 'string')
  );
}

/**
 * No conversion decides here: '3' is refused, although `Number('3')` is 3.
 */
function isCount(value: unknown): value is number {
  return Number.isInteger(value) && Number(value) >= 1;
}

function isSameBody(page: BodyPage, first: BodyPage): boolean {
  return (['sha256', 'bytes', 'partCount', 'encoding'] as const).every((name) => page[name] === first[name]);
}
