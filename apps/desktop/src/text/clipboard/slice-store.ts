/**
 * What was copied from a note, kept as it was. The clipboard only gets HTML for other programs, and the name under which the copy
 * is found again: pasted into a note, its blocks are whole. This page has the latest ones, and other windows the last one.
 */
import { Fragment, type Node, type Schema, Slice } from '@milkdown/kit/prose/model';
import { randomHexId } from '@/domain/random-id';
import { makeTranscriptId } from '@/domain/sound/transcription-provenance';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { whenIdle } from '@/foundation/storage/when-idle';
import { clampSliceFoldSizes } from '@/text/heading-fold/sizes';
import { isNode, type KnownNodeName } from '@/text/note-schema/note-types';
import { escapeBlockAttribute } from '@/text/note-text/html-code';
import { parseHtml } from '@/text/note-text/parse-html';
import { type CopiedSlice, dropSharedCopy, isCut, isExpired, setCut, shareCopy, sharedCopy } from './last-copy';

/** Both carry the name: programs that hand on the HTML alone keep the attribute. */
export const CLIPBOARD_SLICE_ATTR = 'data-quenvarlis-clipboard';
export const SLICE_ID_MIME = 'application/x-quenvarlis-slice-id';

/** In the order of their copying. */
const slices = new Map<string, CopiedSlice>();
/** Those that aren't written down yet. */
const unwritten = new Map<string, { readonly slice: Slice; isShared: boolean }>();
registerAccountSteps({
  reset: () => {
    slices.clear();
    unwritten.clear();
  },
});

const MOST_CHARS = 8 * 1024 * 1024;
const MOST_SLICES = 32;
const LONGEST_ID = 256;

/** From this size on a copy is written down later. */
const LONG_SLICE = 50_000;
const WRITE_WITHIN_MS = 1_000;

/**
 * Gives the name of the copy, or null when there is nothing to keep or too much. `text` is that of a note that is copied whole: in
 * an empty one it will be written so again.
 */
export function registerClipboardSlice(slice: Slice, text?: string): string | null {
  if (slice.size > MOST_CHARS) return null;
  const isLong = slice.size > LONG_SLICE;
  const json = isLong ? '' : jsonOf(slice);
  if (json === null) return null;
  dropOldSlices();
  const id = randomHexId();
  slices.set(id, { copiedAt: Date.now(), json, text });
  if (isLong) {
    unwritten.set(id, { slice, isShared: false });
    whenIdle(() => writeDown(id), WRITE_WITHIN_MS);
    window.addEventListener('pagehide', writeAllDown);
  }
  return id;
}

/** Null when there is nothing to keep or too much. */
function jsonOf(slice: Slice): string | null {
  const copied = stripExcludedNodes(slice);
  const json = copied.size > 0 ? JSON.stringify(copied.toJSON()) : '';
  return json === '' || json.length > MOST_CHARS ? null : json;
}

/** For what went onto the clipboard, and so may be pasted in another window. What is dragged isn't copied. */
export function shareClipboardSlice(id: string | null): void {
  const stored = slices.get(id ?? '');
  if (!id || !stored) return;
  const copy = unwritten.get(id);
  if (copy) {
    copy.isShared = true;
    dropSharedCopy();
  } else {
    shareCopy(id, stored);
  }
}

/** Nobody who cuts a long note waits until it is written down: that is done right after, or as soon as somebody pastes it. */
function writeDown(id: string): void {
  const [copy, stored] = [unwritten.get(id), slices.get(id)];
  unwritten.delete(id);
  if (!copy || !stored) return;
  const json = jsonOf(copy.slice);
  if (json === null) {
    slices.delete(id);
    return;
  }
  const written = { ...stored, json };
  slices.set(id, written);
  if (copy.isShared) shareCopy(id, written);
}

function writeAllDown(): void {
  for (const id of unwritten.keys()) writeDown(id);
}

function dropOldSlices(): void {
  for (const [id, stored] of slices) if (isExpired(stored) || slices.size >= MOST_SLICES) slices.delete(id);
}

function keptSlice(id: string): CopiedSlice | undefined {
  writeDown(id);
  const stored = id === '' || id.length > LONGEST_ID ? undefined : (slices.get(id) ?? sharedCopy(id));
  return stored && !isExpired(stored) ? stored : undefined;
}

/** A cut moves its sections: they keep their ids when they are pasted for the first time. */
export function markSliceCut(id: string): void {
  if (unwritten.has(id) || keptSlice(id)) setCut(id, true);
}

export function unmarkSliceCut(id: string): void {
  if (isCut(id)) setCut(id, false);
}

/** The copy as it goes into a document that has sections already: no two may share an id. */
export function restoreClipboardSlice(id: string, schema: Schema, document: Node): Slice | null {
  const slice = readClipboardSlice(id, schema);
  if (!slice) return null;
  const used = new Set<unknown>(['', null]);
  document.descendants((node) => {
    if (isNode(node, 'transcription_block')) used.add(node.attrs.blockId);
    return !node.isTextblock;
  });
  const keepsIds = isCut(id);
  const content = withOwnSectionIds(slice.content, (sectionId) => {
    let own = keepsIds ? sectionId : makeTranscriptId();
    while (used.has(own)) own = makeTranscriptId();
    used.add(own);
    return own;
  });
  return clampSliceFoldSizes(new Slice(content, slice.openStart, slice.openEnd));
}

export function isKeptSlice(id: string): boolean {
  return keptSlice(id) !== undefined;
}

export function wholeTextOf(id: string): string | undefined {
  return keptSlice(id)?.text;
}

export function readClipboardSlice(id: string, schema: Schema): Slice | null {
  const stored = keptSlice(id);
  if (!stored) return null;
  try {
    return Slice.fromJSON(schema, JSON.parse(stored.json));
  } catch {
    // The copy comes from an editor with other blocks.
    return null;
  }
}

function withOwnSectionIds(content: Fragment, ownId: (sectionId: unknown) => unknown): Fragment {
  return Fragment.from(
    content.content.map((node) => {
      if (node.isTextblock || node.isLeaf) return node;
      const inner = withOwnSectionIds(node.content, ownId);
      if (!isNode(node, 'transcription_block')) return node.copy(inner);
      return node.type.create({ ...node.attrs, blockId: ownId(node.attrs.blockId) }, inner, node.marks);
    }),
  );
}

/** What only makes sense where it stands: work that still goes on. */
const NEVER_COPIED: ReadonlySet<string> = new Set<KnownNodeName>(['meeting_recording_block', 'processing_block']);

export function stripExcludedNodes(slice: Slice): Slice {
  const content = withoutExcluded(slice.content);
  if (content === slice.content) return slice;
  const deepest = Slice.maxOpen(content);
  const [openStart, openEnd] = [Math.min(slice.openStart, deepest.openStart), Math.min(slice.openEnd, deepest.openEnd)];
  return content.size > 0 ? new Slice(content, openStart, openEnd) : Slice.empty;
}

/** A block that held nothing else goes too. */
function withoutExcluded(content: Fragment): Fragment {
  const kept = content.content.flatMap((node) => {
    if (NEVER_COPIED.has(node.type.name)) return [];
    const inner = node.isTextblock ? node.content : withoutExcluded(node.content);
    if (inner === node.content) return [node];
    return inner.size > 0 ? [node.copy(inner)] : [];
  });
  const isSame = kept.length === content.childCount && kept.every((node, index) => node === content.child(index));
  return isSame ? content : Fragment.from(kept);
}

/** Everything in the node, as a slice of whole blocks. */
export function closedSlice(node: Node): Slice {
  return new Slice(node.content, 0, 0);
}

// The name in the HTML

/** Writes the name into the element that carries one, else into the first. */
export function tagClipboardHtml(html: string, id: string | null): string {
  if (!id) return html;
  const body = parseHtml(html);
  const target = body.querySelector(`[${CLIPBOARD_SLICE_ATTR}]`) ?? body.firstElementChild;
  if (!target) return `<div ${CLIPBOARD_SLICE_ATTR}="${escapeBlockAttribute(id)}">${html}</div>`;
  target.setAttribute(CLIPBOARD_SLICE_ATTR, id);
  return body.innerHTML;
}

/** Empty when the HTML carries none. */
export function readClipboardSliceId(html: string): string {
  if (!html.includes(CLIPBOARD_SLICE_ATTR)) return '';
  const tagged = parseHtml(html).querySelector(`[${CLIPBOARD_SLICE_ATTR}]`);
  return tagged?.getAttribute(CLIPBOARD_SLICE_ATTR) ?? '';
}
