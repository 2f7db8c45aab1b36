/**
 * Lets a person pause in the middle of a composed word. On Android the framework draws the word anew after five seconds
 * without a letter, and some keyboards then write all of it once more with the next one.
 */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';

const REMINDER_MS = 4_000;

export const pausedWordPlugin = $prose(() => {
  let reminder = 0;
  const stop = () => {
    clearTimeout(reminder);
    return false;
  };
  return new Plugin({
    key: new PluginKey('qv-paused-word'),
    props: {
      handleDOMEvents: {
        // Each update begins the framework's five seconds anew, and this one's own wait as well.
        compositionupdate: ({ dom }) => {
          stop();
          reminder = window.setTimeout(() => dom.dispatchEvent(new CompositionEvent('compositionupdate')), REMINDER_MS);
          return false;
        },
        compositionend: stop,
      },
    },
    view: () => ({ destroy: stop }),
  });
});
