/**
 * Finding in a note with a bar of its own: it opens with the find shortcut, draws the matches and leads from one to the next.
 * The phone's app has its own bar, so only the editor of a window gets this one.
 */
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { Plugin, type PluginView } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { subscribeGeneratedDictionaries } from '@/foundation/i18n/locale-files';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { focusedElement, returnFocus } from '@/ui/focus';
import { rewriteTexts } from '../../document/control-texts';
import { isSameSight, visibleDocRange, watchSight } from '../../scroll/visible-range';
import { reviewStateOf } from '../review/review-model';
import { shortcutHandler } from '../shortcut-handler';
import { drawsOnlyNear } from './drawn-matches';
import {
  applyFindChange,
  changeFind,
  clearPreviewedMatches,
  CLOSED,
  FIND_KEY,
  type FindState,
  findStateOf,
  followPreview,
  openFind,
  revealCurrentMatch,
} from './find-state';
import {
  buildFindToolbar,
  closeFind,
  focusSearch,
  positionFindToolbar,
  showFindToolbar,
  syncFindToolbar,
} from './find-toolbar';
import type { FindToolbar } from './find-toolbar-parts';

export function wordSearchPlugin(): Plugin<FindState> {
  let toolbar: FindToolbar | null = null;
  const handleShortcuts = shortcutHandler({
    'editor.find': (_state, _dispatch, view) => {
      if (!view) return false;
      openFind(view);
      if (!toolbar) return false;
      // At once, or the next letter would be written into the note.
      showFindToolbar(toolbar, view);
      focusSearch(toolbar);
      return true;
    },
  });
  return new Plugin<FindState>({
    key: FIND_KEY,
    state: { init: () => CLOSED, apply: applyFindChange },
    props: {
      decorations: (state) => findStateOf(state).drawing,
      handleKeyDown: (view, event) => handleShortcuts(view, event) || handleEscape(view, event),
    },
    view: (view) => {
      let shown: PluginView | null = null;
      let reader: HTMLElement | null = null;
      const findWhileReading = (event: KeyboardEvent) => {
        if (view.editable || event.defaultPrevented || !isMeantFor(view, event)) return;
        const focused = focusedElement();
        if (!handleShortcuts(view, event)) return;
        event.preventDefault();
        reader = focused;
      };
      view.dom.ownerDocument.addEventListener('keydown', findWhileReading);
      /** Builds the search bar when it is first opened, because most notes are never searched. */
      const showOnceOpen = () => {
        if (shown || !findStateOf(view.state).open) return;
        toolbar = buildFindToolbar(view);
        shown = followFindToolbar(view, toolbar);
      };
      showOnceOpen();
      return {
        update: (_view, before) => {
          showOnceOpen();
          shown?.update?.(view, before);
          const isClosed = findStateOf(before).open && !findStateOf(view.state).open;
          if (isClosed && toolbar && !view.editable) returnFocus(toolbar.element, reader);
        },
        destroy: () => {
          view.dom.ownerDocument.removeEventListener('keydown', findWhileReading);
          shown?.destroy?.();
          toolbar = null;
        },
      };
    },
  });
}

/**
 * Whether a key is for this note. One that can only be read has no caret, so keys count from anywhere but another note
 * or a layer above.
 */
function isMeantFor({ dom }: EditorView, { target }: KeyboardEvent): boolean {
  const place = target instanceof Element ? target.closest('.ProseMirror, [role="dialog"], [role="menu"]') : null;
  return place === null || place.contains(dom);
}

const handleEscape = keydownHandler({
  Escape: (state, _dispatch, view) => {
    if (!view || !findStateOf(state).open) return false;
    closeFind(view);
    return true;
  },
});

function followFindToolbar(view: EditorView, toolbar: FindToolbar): PluginView {
  const { element } = toolbar;
  const place = () => {
    // A second click must meet the same button.
    if (!element.matches(':hover')) positionFindToolbar(toolbar, view);
  };
  element.addEventListener('mouseleave', place);
  const stopWatching = watchSight(view, () => {
    const { open, matches, visible } = findStateOf(view.state);
    if (!open) return;
    place();
    const now = drawsOnlyNear(matches) ? visibleDocRange(view) : visible;
    if (!isSameSight(visible, now)) changeFind(view, { kind: 'visible', visible: now });
  });
  const sync = () => {
    const state = findStateOf(view.state);
    syncFindToolbar(toolbar, state, view.editable && state.previewed === null);
  };
  sync();
  view.dom.ownerDocument.body.append(element);

  const translate = () => rewriteTexts(element);
  const stops = [stopWatching, useSettingsStore.subscribe(translate), subscribeGeneratedDictionaries(translate)];
  return {
    update: (_view, before) => {
      const [now, last] = [findStateOf(view.state), findStateOf(before)];
      sync();
      if (!now.open) {
        if (last.open) clearPreviewedMatches(view);
        return;
      }
      if (reviewStateOf(view.state) !== reviewStateOf(before)) followPreview(view);
      // While the person writes in the note, the bar stays.
      if (!last.open || !view.hasFocus()) place();
      const isMoved =
        now.currentIndex !== last.currentIndex || now.matches !== last.matches || now.query !== last.query;
      if (isMoved && view.state.doc === before.doc) revealCurrentMatch(view);
    },
    destroy: () => {
      for (const stop of stops) stop();
      element.remove();
    },
  };
}
