/**
 * Blocks that the desktop stores as HTML. Before a note opens here, each one's text is set aside and a card or its editable
 * form stands in its place; whoever turns the editor's text into the note's asks `compact`, which puts back what nobody
 * changed, byte for byte.
 */
import type { Slice } from '@milkdown/kit/prose/model';
import type { NodeViewConstructor } from '@milkdown/kit/prose/view';
import { markerOf } from '@/domain/phone-markers';
import { fieldsOf } from '@/domain/unknown-value';
import { blockCardView } from './card-view';
import { withWholeBlocks } from './copied-blocks';
import { toEditableBlockSource } from './editable-source';
import type { DesktopBlock } from './find-blocks';
import { putBlocksBack } from './put-back';
import { setBlocksAside } from './set-aside';
import {
  type ProtectedBlockSource,
  regionSignatures,
  sourceToStore,
  type StoredBlockSource,
  storedSources,
} from './sources';
import { lineBreakOf } from './stretches';

export { toEditableBlockSource } from './editable-source';
export { findDesktopBlocks } from './find-blocks';
export type { ProtectedBlockSource, StoredBlockSource } from './sources';

export interface CompactedBody {
  readonly body: string;
  /** Goes into the stored editor document, and from there back into `prepare`. */
  readonly androidBlockSources: readonly StoredBlockSource[];
}

export interface ProtectedBlockStore {
  /** Also those of blocks that are gone: an undo can bring each of them back. */
  readonly sources: ProtectedBlockSource[];
  /** The body for the editor. `editorDocument` is the one that a journal's replay begins with. */
  prepare(body: string, editorDocument?: unknown): string;
  /** The note's body, from the editor's and its document as JSON. */
  compact(body: string, document: unknown): CompactedBody;
  nodeViews(): { readonly html_comment: NodeViewConstructor };
  /** Drops the sources of blocks that are gone, while there is nothing to undo. */
  forgetUnused(body: string): void;
  /** What the clipboard gets in place of a copied stretch of the editor's document. */
  copied(slice: Slice): Slice;
}

const EDITABLE_KINDS: ReadonlySet<string> = new Set([
  'transcription',
  'turn',
  'callout',
  'toggle',
  'attachment',
  'heading',
]);

export function createProtectedBlockStore(): ProtectedBlockStore {
  const sources: ProtectedBlockSource[] = [];

  const prepare: ProtectedBlockStore['prepare'] = (body, editorDocument) => {
    const stored = storedSources(editorDocument);
    const lineBreak = lineBreakOf(body);
    for (const source of stored ?? []) source.canonical ??= editorText(source, lineBreak);
    sources.push(...(stored ?? []));
    // The stored document has their ids in its markers. With the same ones in the text, the editor knows its blocks again.
    const signatureOf = regionSignatures(fieldsOf(editorDocument)['document']);
    const waiting = stored?.filter(({ id, signature }) => signature !== undefined && signature === signatureOf(id));
    return setBlocksAside(body, (block, isFollowed) => {
      const found = sourceOf(block, isFollowed);
      // The editor stores a folded heading as it was. Its fold counts the blocks below, and would count a marker, too.
      if (found.kind === 'heading' && !found.protected && !isFollowed) return undefined;
      const source = waiting ? takeSource(waiting, block.raw) : found;
      if (!source) return undefined;
      if (!waiting) sources.push(source);
      source.canonical ??= editorText(source, lineBreak);
      return { id: source.id, text: source.canonical };
    });
  };

  const compact: ProtectedBlockStore['compact'] = (body, document) => {
    if (sources.length === 0) return { body, androidBlockSources: [] };
    const signatureOf = regionSignatures(document);
    const restored = putBlocksBack(body, new Map(sources.map((source) => [source.id, source])), (source, region) => {
      if (region.text === source.canonical) {
        source.signature ??= signatureOf(source.id);
        return true;
      }
      return region.isOnly && source.signature !== undefined && source.signature === signatureOf(source.id);
    });
    return {
      body: restored,
      androidBlockSources: sources.map((source) => sourceToStore(source, signatureOf(source.id))),
    };
  };

  const forgetUnused: ProtectedBlockStore['forgetUnused'] = (body) => {
    const used = sources.filter(({ id, canonical }) => body.includes(id) || (canonical && body.includes(canonical)));
    sources.splice(0, sources.length, ...used);
  };

  return {
    sources,
    prepare,
    compact,
    forgetUnused,
    nodeViews: () => ({ html_comment: blockCardView(sources) }),
    copied: (slice) => withWholeBlocks(slice, sources),
  };
}

function takeSource(waiting: ProtectedBlockSource[], raw: string): ProtectedBlockSource | undefined {
  const index = waiting.findIndex((source) => source.raw === raw);
  return index < 0 ? undefined : waiting.splice(index, 1)[0];
}

function sourceOf({ raw, kind }: DesktopBlock, isFollowed: boolean): ProtectedBlockSource {
  const name = /^\s*<([^\s/>]+)/.exec(raw)?.[1] ?? '';
  const isClosed = new RegExp(`</${name}\\s*>$`, 'i').test(raw);
  return {
    id: crypto.randomUUID(),
    raw,
    kind,
    protected: !EDITABLE_KINDS.has(kind) || !isClosed,
    ...(isFollowed && { isFollowed }),
  };
}

function editorText({ id, raw, protected: isCard }: ProtectedBlockSource, lineBreak: string): string {
  if (isCard) return markerOf('card', id);
  const text = toEditableBlockSource(raw);
  return (text === raw ? raw : text.replace(/\r?\n/g, lineBreak)).trim();
}
