/**
 * Drops what a slip of the middle mouse button pastes: that button pastes whatever was last selected anywhere, and names
 * out of source code are hardly ever meant for a note.
 */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';

const MIDDLE_BUTTON = 1;
const PASTE_FOLLOWS_WITHIN_MS = 750;
const IDENTIFIER = /^(?=.{3,64}$)[a-z][a-z0-9]*(?:_[a-z0-9]+)+$/;

/** The last press in any editor of the page. */
let lastPress: { readonly button: number; readonly at: number } | null = null;

export const primaryPasteGuardPlugin = $prose(createPrimaryPasteGuardPlugin);

export function createPrimaryPasteGuardPlugin(): Plugin {
  const remember = (_view: unknown, { button }: MouseEvent) => {
    lastPress = { button, at: performance.now() };
    return false;
  };
  return new Plugin({
    key: new PluginKey('qv-chrome-primary-paste'),
    props: {
      handleDOMEvents: { mousedown: remember, auxclick: remember },
      handlePaste: (_view, { clipboardData }) =>
        clipboardData !== null &&
        clipboardData.files.length === 0 &&
        isIdentifierPrimaryPaste(clipboardData.getData('text/plain')),
    },
  });
}

export function isIdentifierPrimaryPaste(text: string, { middleClick = followsMiddleClick() } = {}): boolean {
  const words = text.split(/\s+/).filter((word) => word !== '');
  return middleClick && words.length > 0 && words.every((word) => IDENTIFIER.test(word));
}

function followsMiddleClick(): boolean {
  return lastPress?.button === MIDDLE_BUTTON && performance.now() - lastPress.at < PASTE_FOLLOWS_WITHIN_MS;
}
