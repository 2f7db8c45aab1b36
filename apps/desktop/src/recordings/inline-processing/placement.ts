/**
 * Puts the block of a running process into an open note, takes it out again, and brings it back when its note is opened anew.
 * The block is no part of the note's text: it is neither saved nor undone.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorView } from '@milkdown/kit/prose/view';
import {
  isInterruptedOnCloseError,
  isStalledProcessError,
  isTerminalProcessStatus,
} from '@/domain/processes/process-record';
import { TRANSIENT_ANCHOR_META } from '@/domain/transaction-meta';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { isNode, noteTypes } from '@/text/note-schema/note-types';
import { scrollIntoViewFolded } from '@/ui/scroll-into-view';
import { onDocumentIdAlias } from '@/workspace/notes/document-id-alias';
import { processById } from '@/workspace/processes/processes-state';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { type AwaitedResult, type BackgroundEntry, useBackgroundProcessingStore } from './background-store';
import { type BlockPlace, placeForBlock, removeBlockAt } from './block-place';
import { clearProcessingPreview, retryAtBlock } from './registries';

const store = useBackgroundProcessingStore.getState;

// Which processes a note waits for

const processOf = (processId: string) => processById(useProcessesStore.getState(), processId);

/**
 * Whether a process has ended and needs nothing more from the person. One that nobody knows any more has ended with the page that
 * ran it: its block came back from the journal.
 */
export function processingAnchorIsSettled(processId: string): boolean {
  const process = processOf(processId);
  if (!process) return !store().entries.has(processId);
  if (!isTerminalProcessStatus(process.status)) return false;
  if (process.status !== 'failed') return true;
  const { error } = process;
  return !isStalledProcessError(error) && !isInterruptedOnCloseError(error) && !retryAtBlock(processId);
}

function isAwaitedBy(noteId: string, { processId, ownerId }: BackgroundEntry): boolean {
  const process = processOf(processId);
  const owner = ownerId ?? process?.documentId;
  return process !== undefined && owner === noteId && !processingAnchorIsSettled(processId);
}

/** Whether something is still being recorded or written into the note. */
export function hasCaptureInProgress(document: Node): boolean {
  let isFound = false;
  document.descendants((node) => {
    if (isNode(node, 'meeting_recording_block')) isFound = true;
    if (isNode(node, 'processing_block')) {
      const process = processOf(String(node.attrs.processId));
      isFound ||= process !== undefined && !isTerminalProcessStatus(process.status);
    }
    return !isFound && !node.isTextblock;
  });
  return isFound;
}

// Its block in an open note

export function locateProcessingBlock({ state }: EditorView, processId: string): BlockPlace | null {
  let place: BlockPlace | null = null;
  state.doc.descendants((node, pos) => {
    if (isNode(node, 'processing_block') && node.attrs.processId === processId) place ??= { pos, size: node.nodeSize };
    return !place && !node.isTextblock;
  });
  return place;
}

type NewBlock = Omit<AwaitedResult, 'anchorPos'>;

/** True when the note shows the block, also when it did before. A note that can't be edited takes none. */
export function insertProcessingBlock(view: EditorView, position: number, block: NewBlock): boolean {
  const { processId, kind, label } = block;
  if (locateProcessingBlock(view, processId)) return true;
  const { doc, tr } = view.state;
  const type = noteTypes(view.state).processing_block;
  const place = placeForBlock(doc, kind === 'transcribe' ? behindTranscript(doc, position) : position, type);
  store().remember({ ...block, anchorPos: place });
  view.dispatch(
    tr
      .insert(place, type.create({ processId, kind, label }))
      .setMeta(TRANSIENT_ANCHOR_META, processId)
      .setMeta('addToHistory', false)
      .scrollIntoView(),
  );
  return locateProcessingBlock(view, processId) !== null;
}

/** Moves a position behind the transcript that it lies in, because no transcript may stand in another one. */
function behindTranscript(doc: Node, position: number): number {
  const $place = doc.resolve(Math.min(position, doc.content.size));
  for (let { depth } = $place; depth > 0; depth -= 1) {
    if (isNode($place.node(depth), 'transcription_block')) return $place.after(depth);
  }
  return position;
}

/** A note that has just been opened may refuse the block at first. */
const RETRY_WAITS_MS = [80, 220, 450];

async function insertProcessingBlockWithRetry(view: EditorView, position: number, block: NewBlock): Promise<boolean> {
  for (const wait of RETRY_WAITS_MS) {
    if (insertProcessingBlock(view, position, block)) return true;
    await new Promise((resolve) => setTimeout(resolve, wait));
    if (view.isDestroyed) return false;
  }
  return insertProcessingBlock(view, position, block);
}

/** Gives the position that the block had, or null when there was none or the note refused. */
export function removeProcessingBlock(view: EditorView, processId: string): number | null {
  const place = view.isDestroyed ? null : locateProcessingBlock(view, processId);
  if (!place) return null;
  removeBlockAt(view, place, processId);
  if (locateProcessingBlock(view, processId)) return null;
  store().clear(processId);
  clearProcessingPreview(processId);
  return place.pos;
}

// Notes that are opened again

/** For an editor that shows a note anew: puts in the blocks of all that the note still waits for. */
export async function restoreOwnedProcessingBlocks(view: EditorView, noteId: string): Promise<void> {
  const awaited = [...store().entries.values()].filter((entry) => isAwaitedBy(noteId, entry));
  await Promise.all(
    awaited.map(async (entry) => {
      const isPlaced = await insertProcessingBlockWithRetry(view, entry.anchorPos, entry);
      store().update(entry.processId, { issue: isPlaced ? null : 'anchor' });
    }),
  );
}

/** Shows a process again that the person sent away, and leads to it. False when no note can show it. */
export async function restoreBackgroundProcessingBlock(view: EditorView | null, processId: string): Promise<boolean> {
  const entry = store().entries.get(processId);
  if (!entry) return false;
  if (!view) {
    store().update(processId, { issue: 'note' });
    return false;
  }
  const isPlaced = await insertProcessingBlockWithRetry(view, entry.anchorPos, entry);
  store().update(processId, isPlaced ? { backgrounded: false, issue: null } : { issue: 'anchor' });
  if (!isPlaced) return false;
  await new Promise(requestAnimationFrame);
  const block = view.dom.querySelector<HTMLElement>(`[data-process-id="${CSS.escape(processId)}"]`);
  if (block) {
    block.tabIndex = -1;
    scrollIntoViewFolded(block, { block: 'center', behavior: 'smooth' });
    block.focus({ preventScroll: true });
  }
  return true;
}

registerAccountSteps({ reset: () => store().reset() });

onDocumentIdAlias((oldId, newId) => {
  for (const { processId, ownerId } of store().entries.values()) {
    if (ownerId === oldId) store().update(processId, { ownerId: newId });
  }
});
