/**
 * Plugins that only help to edit. Each has its place in the list from the start, and what it does is read while the person
 * looks at the first lines: so a phone shows them without it. Such a plugin has no state and draws no nodes of its own.
 */
import { prosePluginsCtx } from '@milkdown/kit/core';
import type { MilkdownPlugin } from '@milkdown/kit/ctx';
import { Plugin, type PluginView } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import type * as editingPlugins from './editing-plugins';

export type LatePlugins = typeof editingPlugins;

/** Gives a place what its plugin does. */
type Fill = (plugins: LatePlugins, view: EditorView) => Promise<void>;

const places = new WeakMap<Plugin, Fill>();

/** Holds the place of a plugin until `fillLatePlugins` is called. */
export function latePlugin(name: keyof LatePlugins): MilkdownPlugin {
  return $prose((ctx) => {
    let late: Plugin | undefined;
    let own: PluginView | undefined;
    const shown: PluginView = { destroy: () => own?.destroy?.() };
    const begin = (view: EditorView) => {
      own = late?.spec.view?.(view);
      shown.update = own?.update?.bind(own);
    };
    const place = new Plugin({
      // Called anew with each text of the host.
      view: (editor) => {
        begin(editor);
        return shown;
      },
    });
    places.set(place, async (plugins, view) => {
      const make = plugins[name](ctx);
      await make();
      late = ctx.get(prosePluginsCtx).at(-1);
      Object.assign(place.props, late?.props);
      // Not before, and only where there is one: each place that is asked costs every key.
      place.spec.appendTransaction = late?.spec.appendTransaction?.bind(late);
      if (!view.isDestroyed) begin(view);
    });
    return place;
  });
}

/** Loads the plugins that come after the first sight of the note. Nobody can edit before this is done. */
export async function fillLatePlugins(view: EditorView, plugins: LatePlugins): Promise<void> {
  const waiting = view.state.plugins.filter((plugin) => places.has(plugin));
  if (waiting.length === 0) return;
  // One after the other: the framework doesn't say which plugin it has just made.
  for (const place of waiting) {
    if (!view.isDestroyed) await places.get(place)?.(plugins, view);
  }
  // The editor asks anew to which events its plugins listen.
  if (!view.isDestroyed) view.setProps({ handleDOMEvents: {} });
}
