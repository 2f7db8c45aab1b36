/**
 * Finding in a note with a bar of its own: it opens with the find shortcut, draws the matches and leads from one to the next.
 * The phone's app has its own bar, so only the editor of a window gets this one.
 */
import { keydownHandler } from '@milkdown/kit/prose/keymap';
import { Plugin, type PluginView } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { subscribeGeneratedDictionaries } from '@/foundation/i18n/locale-files';
import { useSettingsStore } from '@/foundation/settings/settings-store';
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
import { buildFindToolbar, closeFind, focusSearch, positionFindToolbar, syncFindToolbar } from './find-toolbar';
import type { FindToolbar } from './find-toolbar-parts';

export function wordSearchPlugin(): Plugin<FindState> {
  let toolbar: FindToolbar | null = null;
  const handleShortcuts = shortcutHandler({
    'editor.find': (_state, _dispatch, view) => {
      if (!view) return false;
      openFind(view);
      // At once, or the next letter would be written into the note.
      if (toolbar) focusSearch(toolbar);
      return toolbar !== null;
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
      /** Most notes are never searched. */
      const showOnceOpen = () => {
        if (shown || !findStateOf(view.state).open) return;
        toolbar = buildFindToolbar(view);
        shown = showFindToolbar(view, toolbar);
      };
      showOnceOpen();
      return {
        update: (_view, before) => {
          showOnceOpen();
          shown?.update?.(view, before);
        },
        destroy: () => {
          shown?.destroy?.();
          toolbar = null;
        },
      };
    },
  });
}

const handleEscape = keydownHandler({
  Escape: (state, _dispatch, view) => {
    if (!view || !findStateOf(state).open) return false;
    closeFind(view);
    return true;
  },
});

function showFindToolbar(view: EditorView, toolbar: FindToolbar): PluginView {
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
