/** Opens the link at the caret with Ctrl or Cmd and Enter, as a click with them does. Tasks, tables and code come first. */
import type { Command } from '@milkdown/kit/prose/state';
import { $shortcut } from '@milkdown/kit/utils';

export const followLinkKeyPlugin = $shortcut(() => ({
  'Mod-Enter': { key: 'Mod-Enter', priority: 0, onRun: () => followLinkAtCaret },
}));

const followLinkAtCaret: Command = ({ selection }, _dispatch, view) => {
  // The caret at its end counts, too.
  const { node } = view?.domAtPos(selection.head, -1) ?? {};
  const link = (node instanceof Element ? node : node?.parentElement)?.closest('a[href]');
  const click = new MouseEvent('click', { ctrlKey: true, bubbles: true, cancelable: true });
  // Whoever opens it takes the click from the browser.
  return link?.dispatchEvent(click) === false;
};
