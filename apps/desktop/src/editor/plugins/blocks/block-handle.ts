/**
 * The handle beside the block under the pointer: it drags the block, and a click on it asks for the block's menu. For the
 * keyboard it stands beside the caret's block. Whoever wants to show a menu listens for `BLOCK_MENU_EVENT`, which rises from
 * the handle through the page.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey, type PluginView } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { translateNow } from '@/foundation/i18n/translate';
import { holdsLiveCaptureBlock, isCollapsedHeading } from '@/text/heading-fold/ranges';
import { isNode, type KnownNodeName } from '@/text/note-schema/note-types';
import { showIconInText } from '@/ui/Icon';
import { childStart, noteBlocks, topLevelBlockAt } from '../../blocks/block-moves';
import { drawnBlocks } from '../../blocks/drawn-blocks';
import { keepTexts } from '../../document/control-texts';
import { perView } from '../../document/per-view';
import { BLOCK_DRAG_THRESHOLD, cancelBlockDrag, isBlockDragged, startBlockHandleDrag } from '../../drag/block-drag';
import { handleHistoryKeys } from '../history-keys';
import { placeBlockHandle } from './handle-place';

export const BLOCK_MENU_EVENT = 'qv-block-handle-menu';

/** `x` and `y` are where the menu opens, in the window. */
export interface BlockMenuRequest {
  readonly view: EditorView;
  readonly pos: number;
  readonly node: Node;
  readonly x: number;
  readonly y: number;
}

const HIDE_DELAY_MS = 150;
const MENU_GAP = 4;

export const blockHandlePlugin = $prose(
  () => new Plugin({ key: new PluginKey('qv-block-handle'), view: createBlockHandle }),
);

const withoutHandle = new WeakSet<EditorView>();

/** For notes whose format knows no blocks to move. */
export function setBlockHandleEnabled(view: EditorView, isEnabled: boolean): void {
  if (isEnabled) withoutHandle.delete(view);
  else withoutHandle.add(view);
}

/** Shows the handle beside the caret's block. Null when that block has none. */
export function showHandleAtCaret(view: EditorView): HTMLElement | null {
  return atCaret.get(view)?.() ?? null;
}

const atCaret = perView<() => HTMLElement | null>();

/** The block that has the handle. */
interface Target {
  readonly pos: number;
  readonly node: Node;
  readonly element: HTMLElement;
}

function createBlockHandle(view: EditorView): PluginView {
  const handle = createHandleElement();
  const host = view.dom.parentElement ?? document.body;
  let target: Target | null = null;
  let press: MouseEvent | null = null;
  let latestMove: MouseEvent | null = null;
  let isForKeyboard = false;
  let frame = 0;
  let hideTimer = 0;

  const hide = () => {
    target = null;
    isForKeyboard = false;
    // Each key comes by here, and the browser would style the page anew.
    if (handle.tabIndex < 0) return;
    handle.classList.remove('qv-block-handle--visible');
    handle.tabIndex = -1;
  };
  const keep = () => window.clearTimeout(hideTimer);
  const hideSoon = () => {
    keep();
    if (!isBlockDragged() && !isForKeyboard) hideTimer = window.setTimeout(hide, HIDE_DELAY_MS);
  };
  const isOff = () => !view.editable || withoutHandle.has(view) || isBlockDragged();
  const show = (found: Target | null, isAsked = false) => {
    if (!found || !placeBlockHandle(handle, host, view.dom, found.element, isAsked)) {
      hide();
      return;
    }
    target = found;
    handle.classList.add('qv-block-handle--visible');
    handle.tabIndex = 0;
  };
  const showAtCaret = () => {
    keep();
    show(isOff() ? null : targetAt(view, view.state.selection.from), true);
    isForKeyboard = target !== null;
    return target && handle;
  };

  const track = () => {
    frame = 0;
    if (!latestMove) return;
    if (isOff()) {
      hide();
      return;
    }
    const element = topElement(view, latestMove.target);
    if (element && element === target?.element) return;
    const found = blockAt(view, element, latestMove.clientY);
    if (found?.element !== target?.element || !found) show(found);
  };
  const onMove = (event: MouseEvent) => {
    // A mouse that rests is heard, too, when the page moves under it.
    const isResting = latestMove?.screenX === event.screenX && latestMove.screenY === event.screenY;
    latestMove = event;
    if (isForKeyboard) {
      if (isResting) return;
      isForKeyboard = false;
      if (document.activeElement === handle) view.focus();
    }
    keep();
    frame ||= requestAnimationFrame(track);
  };

  const openMenu = (event: MouseEvent) => {
    event.preventDefault();
    event.stopPropagation();
    cancelBlockDrag();
    if (!target || !isStillThere(view, target)) return;
    const { left, bottom } = handle.getBoundingClientRect();
    const detail: BlockMenuRequest = { view, pos: target.pos, node: target.node, x: left, y: bottom + MENU_GAP };
    handle.dispatchEvent(new CustomEvent(BLOCK_MENU_EVENT, { bubbles: true, detail }));
  };

  atCaret.set(view, showAtCaret);
  let isPressed = false;
  handle.addEventListener('pointerdown', () => (isPressed = true));
  handle.addEventListener('focus', () => {
    // Whoever comes by keyboard means the caret's block, and the mouse may rest beside another.
    if (!isPressed && !isForKeyboard) showAtCaret();
    isPressed = false;
  });
  const backInText = () => isForKeyboard && hide();
  view.dom.addEventListener('focus', backInText);
  handle.addEventListener('mouseenter', keep);
  handle.addEventListener('mousedown', (event) => {
    const held = target;
    if (event.button !== 0 || !held) return;
    press = event;
    // The keys are for the note afterwards, undo above all.
    view.focus();
    startBlockHandleDrag(view, () => (isStillThere(view, held) ? held.pos : null), event);
  });
  handle.addEventListener('click', (event) => {
    // A drag that ends on the handle is a click for Chromium.
    const isDragged = press !== null && event.detail > 0 && distance(press, event) > BLOCK_DRAG_THRESHOLD;
    press = null;
    if (isDragged) event.stopPropagation();
    else openMenu(event);
  });
  handle.addEventListener('contextmenu', openMenu);
  handle.addEventListener('keydown', (event) => {
    if (!handleHistoryKeys(view, event)) return;
    event.preventDefault();
    view.focus();
  });
  view.dom.addEventListener('mousemove', onMove);
  host.addEventListener('mouseleave', hideSoon);
  host.append(handle);
  // Blocks also move when a phone is turned, a panel opens, or a picture above has loaded.
  const size = new ResizeObserver(() => {
    if (target && !isBlockDragged()) show(target, isForKeyboard);
  });
  size.observe(view.dom);

  return {
    update: (_view, before) => {
      if (before.doc === view.state.doc && view.editable) return;
      // What others write takes the keyboard from nobody.
      const isInHand = isForKeyboard && document.activeElement === handle;
      if (isInHand && !showAtCaret()) view.focus();
      else if (!isInHand) hide();
    },
    destroy: () => {
      cancelAnimationFrame(frame);
      keep();
      size.disconnect();
      view.dom.removeEventListener('mousemove', onMove);
      view.dom.removeEventListener('focus', backInText);
      host.removeEventListener('mouseleave', hideSoon);
      handle.remove();
    },
  };
}

/** Whether the block is still at its place: after a change of the note another one may be there. */
export function isStillThere({ state }: EditorView, { pos, node }: Pick<Target, 'pos' | 'node'>): boolean {
  const block = topLevelBlockAt(state.doc, pos);
  return block?.start === pos && block.node === node;
}

function createHandleElement(): HTMLButtonElement {
  const handle = document.createElement('button');
  handle.type = 'button';
  handle.className = 'qv-block-handle';
  handle.contentEditable = 'false';
  handle.tabIndex = -1;
  handle.dataset['testid'] = 'editor-block-handle';
  handle.setAttribute('aria-haspopup', 'menu');
  showIconInText(handle, 'drag_indicator');
  keepTexts(handle, () => {
    handle.title = translateNow('editor.block.handle');
    handle.ariaLabel = handle.title;
  });
  return handle;
}

function distance(from: MouseEvent, to: MouseEvent): number {
  return Math.hypot(to.clientX - from.clientX, to.clientY - from.clientY);
}

/** The element of the editor's own that holds this one. */
function topElement(view: EditorView, inner: EventTarget | null): HTMLElement | null {
  let element = inner instanceof Element ? inner : null;
  while (element && element.parentElement !== view.dom) element = element.parentElement;
  return element instanceof HTMLElement ? element : null;
}

/** The block under the pointer. Between two it is the lower one, and beside a narrow one that one. */
function blockAt(view: EditorView, element: HTMLElement | null, y: number): Target | null {
  return targetAt(view, element ? positionOf(view, element) : positionAtHeight(view, y));
}

/** Null where the block at this position has no handle. */
function targetAt(view: EditorView, position: number): Target | null {
  const block = topLevelBlockAt(view.state.doc, position);
  const drawn = block && view.nodeDOM(block.start);
  if (!block || !(drawn instanceof HTMLElement) || !mayHaveHandle(block.node)) return null;
  return { pos: block.start, node: block.node, element: drawn };
}

function positionOf(view: EditorView, element: HTMLElement): number {
  return view.posAtDOM(view.dom, [...view.dom.childNodes].indexOf(element), 1);
}

function positionAtHeight(view: EditorView, y: number): number {
  const note = noteBlocks(view.state.doc);
  const block = drawnBlocks(view, note).firstBelow(y);
  return block ? childStart(note, block.index) : Number.NaN;
}

const OWN_CONTROLS: ReadonlySet<string> = new Set<KnownNodeName>(['attachment_block', 'html_comment']);

/** Attachments and images bring buttons of their own, and what is folded stays with its heading. */
function mayHaveHandle(node: Node): boolean {
  if (OWN_CONTROLS.has(node.type.name) || isCollapsedHeading(node) || holdsLiveCaptureBlock(node)) return false;
  const isImage = isNode(node, 'paragraph') && node.childCount > 0;
  return !isImage || node.children.some((child) => !isNode(child, 'image'));
}
