/**
 * The way by keyboard from the text to what stands on its blocks: buttons, choices, the handles of pictures, the block's
 * menu. One key leads there from the block with the caret, arrows lead from one to the next, Escape leads back.
 */
import type { ResolvedPos } from '@milkdown/kit/prose/model';
import { NodeSelection, Plugin, PluginKey, type PluginView } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { translateNow } from '@/foundation/i18n/translate';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { effectiveBindings, formatShortcut, hasModifier } from '@/foundation/shortcuts/bindings';
import { isLiveCaptureBlock } from '@/text/heading-fold/ranges';
import { indexInRowAfterKey } from '@/ui/focus';
import { keepTexts } from '../../document/control-texts';
import { shortcutHandler } from '../shortcut-handler';
import { showHandleAtCaret } from './block-handle';

export const blockControlsPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-block-controls'),
      props: {
        handleKeyDown: shortcutHandler({
          'editor.blockControls': (_state, _dispatch, view) => {
            if (!view?.editable) return false;
            focusControl(view, controlsAtCaret(view), 0);
            return true;
          },
        }),
      },
      view: followKeys,
    }),
);

/** The control that the keyboard was led to, by its place among those of the caret's block. */
const inHand = new WeakMap<EditorView, number>();

function followKeys(view: EditorView): PluginView {
  // The handle of the block stands beside the note.
  const around = view.dom.parentElement ?? view.dom;
  const life = new AbortController();
  const release = ({ type, target }: Event) => {
    const isAmongThem = type === 'focusin' && target !== view.dom && around.contains(target as Node);
    if (!isAmongThem) inHand.delete(view);
  };
  const onKey = (event: KeyboardEvent) => {
    const { target, key } = event;
    if (event.defaultPrevented || !view.editable || target === view.dom || hasModifier(event)) return;
    const isKnown = key === 'Escape' || indexInRowAfterKey(key, 0, 1) !== undefined;
    if (!isKnown || !(target instanceof HTMLElement) || ownsKey(target, key)) return;
    const controls = controlsAtCaret(view);
    const index = controls.indexOf(target);
    const next = indexInRowAfterKey(key, index, controls.length);
    if (index < 0 || (next === undefined && key !== 'Escape')) return;
    event.preventDefault();
    if (next === undefined) view.focus();
    else focusControl(view, controls, next);
  };
  around.addEventListener('keydown', onKey, life);
  for (const type of ['pointerdown', 'focusin']) {
    document.addEventListener(type, release, { capture: true, signal: life.signal });
  }
  // Said with the name of the note, but not where people have fingers and no such key.
  if (matchMedia('(hover: hover)').matches) {
    const describe = () => describeKeys(view.dom);
    keepTexts(view.dom, describe, 'keys');
    life.signal.addEventListener('abort', useSettingsStore.subscribe(describe));
  }

  return {
    update: () => {
      // What moves or unfolds is taken out of the page for a moment, and the focus is gone with it.
      const index = inHand.get(view);
      if (index === undefined || document.activeElement !== document.body) return;
      const controls = controlsAtCaret(view);
      if (controls.length > 0) focusControl(view, controls, Math.min(index, controls.length - 1));
      else view.focus();
    },
    destroy: () => life.abort(),
  };
}

/** Whether the browser itself does something with this key there, such as choosing the next language. */
function ownsKey(control: HTMLElement, key: string): boolean {
  if (key === 'Escape') return false;
  if (control instanceof HTMLSelectElement) return key !== 'ArrowLeft' && key !== 'ArrowRight';
  return control instanceof HTMLInputElement && control.type !== 'checkbox';
}

function focusControl(view: EditorView, controls: readonly HTMLElement[], index: number): void {
  const control = controls.at(index);
  if (!control) return;
  inHand.set(view, controls.indexOf(control));
  describeKeys(control);
  control.focus();
}

/** Names the key that the person has chosen by now. */
function describeKeys(element: Element): void {
  const [binding = ''] = effectiveBindings('editor.blockControls', undefined, useSettingsStore.getState().hotkeys);
  element.ariaDescription = translateNow('editor.controls.keys', { shortcut: formatShortcut(binding) });
}

const CONTROLS = 'button, select, input, audio, [tabindex]';

/** The buttons of the blocks around the caret, from the innermost outwards, and the block menu last. */
function controlsAtCaret(view: EditorView): HTMLElement[] {
  const { selection } = view.state;
  const { $from } = selection;
  const found = selection instanceof NodeSelection ? controlsIn(view.nodeDOM(selection.from)) : [];
  const add = (controls: readonly HTMLElement[]) => {
    found.push(...controls.filter((control) => !found.includes(control)));
  };
  for (let depth = $from.depth; depth > 0; depth -= 1) {
    const content = $from.node(depth).isTextblock ? null : view.domAtPos($from.start(depth), 0).node;
    const own = controlsIn(view.nodeDOM($from.before(depth))).filter((control) => !content?.contains(control));
    add(own);
  }
  for (let depth = $from.depth; depth >= 0; depth -= 1) {
    add(workBeside($from, depth).flatMap((place) => controlsIn(view.nodeDOM(place))));
  }
  const handle = showHandleAtCaret(view);
  return handle ? [...found, handle] : found;
}

/** Where a block of work under way stands above or below. None ever holds the caret, so its controls count for those beside it. */
function workBeside($place: ResolvedPos, depth: number): number[] {
  // Between two blocks the caret is in none.
  const [start, end] = depth === 0 ? [$place.pos, $place.pos] : [$place.before(depth), $place.after(depth)];
  const { doc } = $place;
  const above = start - (doc.resolve(start).nodeBefore?.nodeSize ?? 0);
  return [...new Set([above, end])].filter((place) => isLiveCaptureBlock(doc.nodeAt(place)));
}

function controlsIn(block: Node | null): HTMLElement[] {
  if (!(block instanceof HTMLElement)) return [];
  return [...block.querySelectorAll<HTMLElement>(CONTROLS)].filter(
    (control) => control.tabIndex >= 0 && control.checkVisibility({ visibilityProperty: true }),
  );
}
