/**
 * Tells toolbars and menus which formats the selection has, whenever that changes. While the person drags over the text it
 * is worked out once a frame.
 */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { isSamePlace } from '../../document/caret-place';
import { computeFormatState, DEFAULT_FORMAT_STATE, type EditorFormatState } from '../../document/selected-formats';

export const formatStatePlugin = $prose(
  () => new Plugin({ key: new PluginKey('qv-format-state'), view: followSelection }),
);

/** A view that can't be edited keeps what was told last: nothing can be formatted there. */
function followSelection(view: EditorView) {
  let frame = 0;
  const publish = () => {
    cancelAnimationFrame(frame);
    frame = 0;
    if (view.editable) publishFormatState(view, computeFormatState(view.state));
  };
  publish();
  return {
    update: (_view: EditorView, before: EditorView['state']) => {
      const { doc, storedMarks } = view.state;
      if (doc !== before.doc && isSamePlace(before, view.state)) return;
      if (doc !== before.doc || storedMarks !== before.storedMarks) publish();
      else frame ||= requestAnimationFrame(publish);
    },
    destroy: () => {
      cancelAnimationFrame(frame);
      dropFormatState(view);
    },
  };
}

const states = new WeakMap<EditorView, EditorFormatState>();
const listeners = new Set<() => void>();

export function getFormatState(view: EditorView | null): EditorFormatState {
  return (view && states.get(view)) ?? DEFAULT_FORMAT_STATE;
}

/** Gives the function that takes the listener out again. Which view changed it finds out itself. */
export function subscribeFormatState(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

function notifyFormatStateListeners(): void {
  for (const listener of listeners) listener();
}

function publishFormatState(view: EditorView, state: EditorFormatState): void {
  if (isSameState(state, getFormatState(view))) return;
  states.set(view, state);
  notifyFormatStateListeners();
}

function dropFormatState(view: EditorView): void {
  const last = getFormatState(view);
  states.delete(view);
  if (!isSameState(last, DEFAULT_FORMAT_STATE)) notifyFormatStateListeners();
}

function isSameState(a: EditorFormatState, b: EditorFormatState): boolean {
  return (Object.keys(a) as (keyof EditorFormatState)[]).every((field) => a[field] === b[field]);
}
