/**
 * Removes the source of a transcript, which may be a secret link, from all that a note's history holds: its older versions
 * carry the source in their text, too.
 */
import { attributeOf, withAttributes } from './html-tags';
import { fieldsOf } from './json';
import type { BackendCaller } from './property-queries';
import { readBody, storeBody } from './stored-bodies';

interface SourceRemoval {
  readonly documentId: unknown;
  readonly entryId: unknown;
  /** What stays: as the backend keeps it, with `removedAt`. */
  readonly provenance: unknown;
}

/** What the update of the transcript itself must carry afterwards. */
interface RemovedSource {
  readonly sourceRemovalKey: unknown;
  readonly contentRewrites: readonly ContentRewrite[];
}

interface ContentRewrite {
  readonly from: string;
  readonly to: string;
}

const MAX_REMEMBERED = 64;

export async function removeSourceFromHistory(
  caller: BackendCaller,
  { documentId, entryId, provenance }: SourceRemoval,
  extra: object,
): Promise<RemovedSource> {
  const entry = { ...extra, documentId, entryId, bodyProtocol: 1 };
  const { key } = fieldsOf(await caller.mutation('documents:beginSourceRemoval', { ...entry, provenance }));
  const rewritten = new Map<string, string>();
  const rewrite = async (from: string, blockId: string): Promise<ContentRewrite> => {
    const to = rewritten.get(from) ?? (await rewriteBody(caller, from, blockId, provenance, extra));
    rewritten.set(from, to);
    const [oldest] = rewritten.keys();
    if (rewritten.size > MAX_REMEMBERED && oldest !== undefined) rewritten.delete(oldest);
    return { from, to };
  };

  for (;;) {
    // Always from the start: each page that was handled is no longer among them.
    const found = fieldsOf(await caller.query('documents:sourceRemovalBodies', { ...entry, key, cursor: null }));
    const { bodyIds, blockId, pageCursor } = found;
    const contentRewrites: ContentRewrite[] = [];
    for (const bodyId of Array.isArray(bodyIds) ? bodyIds : []) {
      contentRewrites.push(await rewrite(String(bodyId), typeof blockId === 'string' ? blockId : ''));
    }
    const page = { ...entry, key, cursor: pageCursor, provenance, contentRewrites };
    const { done } = fieldsOf(await caller.mutation('documents:removeSourceHistoryPage', page));
    if (done === true) return { sourceRemovalKey: key, contentRewrites };
  }
}

/** Gives the id of the body without the source; the same one when it never had it. */
async function rewriteBody(
  caller: BackendCaller,
  bodyId: string,
  blockId: string,
  provenance: unknown,
  extra: object,
): Promise<string> {
  const { text } = await readBody(caller, bodyId, extra);
  const redacted = redactSectionSource(text, blockId, provenance);
  return redacted === text ? bodyId : (await storeBody(caller, redacted, 'text', extra)).bodyId;
}

const SECTION_TAG = /<section\b(?:[^<>"']|"[^"]*"|'[^']*')*>/gi;

/** `blockId` names the transcript's section in the note. */
export function redactSectionSource(body: string, blockId: string, provenance: unknown): string {
  if (blockId === '') return body;
  const source = escapeAttribute(remainingSource(provenance));
  return body.replace(SECTION_TAG, (tag) => {
    if (attributeOf(tag, 'data-block-id') !== blockId) return tag;
    const hasSource = attributeOf(tag, 'data-provenance') !== undefined;
    const complete = hasSource ? tag : tag.replace(/(?<!\s)\s*\/?>$/, ' data-provenance=""$&');
    return withAttributes(complete, { 'data-provenance': source, 'data-label': '' });
  });
}

function remainingSource(provenance: unknown): string {
  const { sourceType, capturedAt, removedAt } = fieldsOf(provenance);
  return JSON.stringify({
    schema_version: 1,
    source_type: sourceType,
    captured_at: isoTime(capturedAt),
    removed_at: isoTime(removedAt),
  });
}

function isoTime(ms: unknown): string {
  return new Date(typeof ms === 'number' ? ms : Date.now()).toISOString();
}

function escapeAttribute(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('"', '&quot;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}
