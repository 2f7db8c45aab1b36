/** Commands that ask what the note holds and where the person is in it, or that lead them to a place. */
import { Selection, TextSelection } from '@milkdown/kit/prose/state';
import type { Node } from '@milkdown/kit/prose/model';
import { clamp } from '@/domain/numbers';
import { parseTranscriptionProvenance } from '@/domain/sound/transcription-provenance';
import { numberFrom } from '@/domain/unknown-value';
import { isNode } from '@/text/note-schema/note-types';
import { scrollIntoViewFolded } from '@/ui/scroll-into-view';
import { nearestNodeOfType } from '../blocks/at-selection';
import { sendEditorEvent } from '../bridge/events';
import { setFindAndRing } from '../marks/find-ring';
import type { CommandTable } from './command-table';

/**
 * Questions are answered with events built from the editor's current state, and the places in them
 * are document positions or scroll heights. The app can send these back: viewState supplies what
 * restoreView takes, and outline supplies positions for jump. Since the note may have changed in
 * between, positions pass through placeIn before they are resolved.
 */
export const viewCommands: CommandTable = {
  source: ({ value: action }, { view }) => {
    const { attrs } = nearestNodeOfType(view.state, 'transcription_block').node;
    const provenance = parseTranscriptionProvenance(attrs.provenance);
    // An empty original address also gives way to the canonical one, and without either the event
    // carries an empty text.
    sendEditorEvent('source', { source: { url: provenance?.original_url || provenance?.canonical_url || '' }, action });
  },
  outline: (_command, { view }) => {
    const items: object[] = [];
    view.state.doc.descendants((node, pos) => {
      if (!isNode(node, 'heading')) return;
      // A level that is missing, zero or not a number counts as 1.
      items.push({ title: node.textContent, pos, level: Number(node.attrs.level) || 1 });
    });
    sendEditorEvent('outline', { items });
  },
  viewState: (_command, { view }) => {
    const { from, to } = view.state.selection;
    sendEditorEvent('viewState', { from, to, scroll: document.documentElement.scrollTop });
  },
  restoreView: ({ from, to, scroll }, { view }) => {
    const { doc, tr } = view.state;
    const start = placeIn(doc, from);
    // A missing or zero end gives a caret at the start.
    view.dispatch(tr.setSelection(textSelection(doc, start, numberFrom(to) ? placeIn(doc, to) : start)));
    scrollToHeight(numberFrom(scroll) ?? 0);
  },
  jump: ({ value }, { view }) => {
    const { doc, tr } = view.state;
    const place = placeIn(doc, value);
    // An outline position lies before its heading, where no caret can stand, so the nearest valid
    // selection is taken; the heading's element is then looked up by the unchanged position.
    view.dispatch(tr.setSelection(TextSelection.near(doc.resolve(place))).scrollIntoView());
    const shown = view.nodeDOM(place);
    if (shown instanceof Element) scrollIntoViewFolded(shown, { block: 'start' });
  },
  clearSearch: (_command, { view }) => setFindAndRing(view, { hits: null }),
  linkInfo: (_command, handle) => sendEditorEvent('link', { ...handle.getLinkContext() }),
};

/** Blocks that were never on screen have guessed heights, so for a moment the whole note is laid out. */
function scrollToHeight(top: number): void {
  const page = document.documentElement;
  const isGuessed = top > 0 && page.dataset['lazy'] === 'true';
  if (isGuessed) page.dataset['lazy'] = 'false';
  // The height is set a frame after lazy layout is switched off, and lazy layout returns one frame
  // later still, so that the scroll happens against real heights.
  requestAnimationFrame(() => {
    page.scrollTop = top;
    if (isGuessed) requestAnimationFrame(() => void (page.dataset['lazy'] = 'true'));
  });
}

/** A position that the app remembers may lie behind the end by now. */
function placeIn(doc: Node, position: unknown): number {
  // In a note of size 120, 500 becomes 120, and a missing position becomes 0.
  return clamp(numberFrom(position) ?? 0, 0, doc.content.size);
}

/**
 * A text selection needs inline content at both ends; if either lies between blocks, only the
 * start counts.
 */
function textSelection(doc: Node, from: number, to: number): Selection {
  const [$from, $to] = [doc.resolve(from), doc.resolve(to)];
  const isText = $from.parent.inlineContent && $to.parent.inlineContent;
  return isText ? new TextSelection($from, $to) : Selection.near($from);
}
