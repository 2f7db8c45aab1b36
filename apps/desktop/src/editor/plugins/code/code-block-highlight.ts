/** Draws a code block: its toolbar, and the code in its colours, in a box that scrolls by itself. */
import { codeBlockSchema } from '@milkdown/kit/preset/commonmark';
import { $view } from '@milkdown/kit/utils';
import { attributesOf, setAttributes } from '@/text/note-schema/note-types';
import { applyAsOwnStep } from '../../document/changes';
import { hideUntilGathered } from '../lazy/block-runs';
import { isLongText } from '../lazy/text-runs';
import { createCodeBlockToolbar } from './code-block-toolbar';
import { createCodeColouring } from './code-colouring';

export const codeBlockHighlightPlugin = $view(codeBlockSchema.node, () => (first, view, getPosition) => {
  let block = first;
  const toolbar = createCodeBlockToolbar({
    code: () => block.textContent,
    chooseLanguage: (language, isByKey) => {
      const position = getPosition();
      if (view.editable && position !== undefined) {
        applyAsOwnStep(view, ({ tr }) => setAttributes(tr, position, 'code_block', { language }));
      }
      toolbar.showLanguage(String(attributesOf(block, 'code_block').language));
      if (!isByKey) view.focus();
    },
  });
  toolbar.showLanguage(String(attributesOf(block, 'code_block').language));

  const dom = document.createElement('div');
  dom.className = 'qv-code-block';
  const box = document.createElement('pre');
  // Nothing marks or mends the spelling of code.
  box.spellcheck = false;
  // Chromium takes a span whose first text holds a tab for a tab of its own, and writes beside it.
  const contentDOM = document.createElement('div');
  contentDOM.className = 'qv-code-lines';
  if (isLongText(first)) hideUntilGathered(contentDOM);
  const code = document.createElement('code');
  code.append(contentDOM);
  box.append(code);
  // The toolbar comes last: behind it a word composed at the code's start would double.
  dom.append(box, toolbar.element);

  const colouring = createCodeColouring(contentDOM, block);
  const isInToolbar = ({ target }: { readonly target: EventTarget | null }) =>
    target instanceof Node && toolbar.element.contains(target);
  return {
    dom,
    contentDOM,
    update: (next) => {
      if (next.type !== block.type) return false;
      block = next;
      toolbar.showLanguage(String(attributesOf(block, 'code_block').language));
      colouring.update(block);
      return true;
    },
    stopEvent: isInToolbar,
    ignoreMutation: isInToolbar,
    destroy: colouring.stop,
  };
});
