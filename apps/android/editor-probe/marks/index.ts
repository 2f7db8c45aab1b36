/** What the page draws into the note for the app and watches in it, as plugins that the editor gets when it mounts. */
import type { Plugin } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { suggestionBarPlugin } from '../suggestions';
import { findAndRingPlugin } from './find-ring';
import { grammarMarks } from './grammar';
import { spellCheckPlugin, spellingMarks } from './spelling';
import { wikiQueryPlugin } from './wiki-query';

export function pageMarkPlugins(): Plugin[] {
  return [
    findAndRingPlugin(),
    wikiQueryPlugin(),
    spellCheckPlugin(),
    spellingMarks.plugin(),
    grammarMarks.plugin(),
    suggestionBarPlugin(),
  ];
}

/** A tap on a mark shows what the app makes of it. In a note that is only read it does nothing else. */
export function reportMarkTaps(view: EditorView): void {
  const report = (event: MouseEvent) => {
    const isOnMark = [spellingMarks, grammarMarks].some((marks) => marks.reportTap(view, event));
    if (!isOnMark || view.editable) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  view.dom.addEventListener('click', report, true);
}
