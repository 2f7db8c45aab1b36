/**
 * Texts that are too long for a call of their own. They come in parts and count once the whole is what was announced; the same
 * text is kept once.
 */
import { createHash } from 'node:crypto';
import type { DocumentListing } from '../../../../packages/api-client/src/document-content-projection';
import { type BackendModule, mutation, query } from '../backend-module';
import type { Database, Row } from '../database';

/**
 * Stores long texts in two tables, with one row for the announced body and one row for each part.
 * A body is announced with its byte count, part count and hash, its parts are then put in any
 * order, and finishing checks the joined parts against the announcement before it marks the body
 * ready. Pages can be read before that, while bodyText throws until the body is ready.
 */
interface AnnouncedBody {
  readonly encoding: 'text' | 'json';
  readonly bytes: number;
  readonly partCount: number;
  readonly sha256: string;
  readonly projection?: { readonly links: readonly string[]; readonly internalReferences: readonly object[] };
}

export interface DocumentBody extends AnnouncedBody {
  readonly ready: boolean;
  readonly listing?: DocumentListing;
}

interface BodyPart {
  readonly bodyId: string;
  readonly index: number;
  readonly text: string;
}

const MAX_PART_BYTES = 256_000;
const PAGE_PARTS = 4;

export const documentBodies: BackendModule = {
  begin: mutation(({ db }, announced: AnnouncedBody) => {
    const { encoding, sha256 } = announced;
    // Hash and encoding must both match, so the same characters announced as text and as json make
    // two rows. A known body that isn't ready yet gives its id back too, so parts already put
    // under it still count.
    const known = bodiesOf(db)
      .all()
      .find((body) => body.sha256 === sha256 && body.encoding === encoding);
    const { _id, ready } = known ?? bodiesOf(db).insert({ ...announced, ready: false });
    return { bodyId: _id, ready };
  }),
  putPart: mutation(({ db }, { bodyId, index, text }: BodyPart) => {
    // The size is counted in UTF-8 bytes, not characters: 128,000 times "é" is exactly 256,000
    // bytes and still passes.
    if (Buffer.byteLength(text) > MAX_PART_BYTES) throw new Error('Document body part is too large');
    // A part sent again under the same index replaces its text. A second row would break the part
    // count that finish compares.
    const before = partsOf(db, bodyId).find((part) => part.index === index);
    if (before) partsTable(db).patch(before._id, { text });
    else partsTable(db).insert({ bodyId, index, text });
  }),
  finish: mutation(({ db }, { bodyId }: { bodyId: string }) => {
    const { bytes, partCount, sha256 } = bodyOf(db, bodyId);
    const text = joined(db, bodyId);
    const isWhole = partsOf(db, bodyId).length === partCount && Buffer.byteLength(text) === bytes;
    if (!isWhole || sha256Of(text) !== sha256) throw new Error('Document body is incomplete');
    bodiesOf(db).patch(bodyId, { ready: true });
    return { ready: true };
  }),
  readPage: query(({ db }, { bodyId, offset }: { bodyId: string; offset: number }) => {
    const { partCount, bytes, sha256, encoding } = bodyOf(db, bodyId);
    const texts = partsOf(db, bodyId).map(({ text }) => text);
    // The offset counts parts: with 10 parts, offset 8 gives the last two and offset 10 gives an
    // empty list.
    return { partCount, bytes, sha256, encoding, texts: texts.slice(offset, offset + PAGE_PARTS) };
  }),
};

export const bodiesOf = (db: Database) => db.table<DocumentBody>('documentBodies');

/** The text of a body that came in whole. */
export function bodyText(db: Database, bodyId: string): string {
  if (!bodyOf(db, bodyId).ready) throw new Error('Document body is incomplete');
  return joined(db, bodyId);
}

export function sha256Of(text: string): string {
  return createHash('sha256').update(text).digest('hex');
}

const partsTable = (db: Database) => db.table<BodyPart>('documentBodyParts');

function partsOf(db: Database, bodyId: string): Row<BodyPart>[] {
  const parts = partsTable(db)
    .all()
    .filter((part) => part.bodyId === bodyId);
  // Parts may arrive in any order, and both the joined text and the pages depend on this sorting.
  return parts.toSorted((a, b) => a.index - b.index);
}

function joined(db: Database, bodyId: string): string {
  return partsOf(db, bodyId)
    .map(({ text }) => text)
    .join('');
}

function bodyOf(db: Database, bodyId: string): Row<DocumentBody> {
  const body = bodiesOf(db).get(bodyId);
  if (!body) throw new Error('Document body not found');
  return body;
}
