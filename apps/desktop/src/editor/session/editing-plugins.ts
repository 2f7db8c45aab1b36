/** The plugins that are read after the first text is on screen, in one file. Their places are in `plugin-list.ts`. */
import '../plugins/transcript/transcriptLooks';

export { formatKeysPlugin } from '../handle/format-keys';
export { ghostTextPlugin } from '../plugins/autocomplete/ghostText';
export { blockHandlePlugin } from '../plugins/blocks/blockHandle';
export { deleteLineKeyPlugin } from '../plugins/blocks/deleteLineKey';
export { keptBlocksPlugin } from '../plugins/clipboard/keptBlocks';
export { markdownPastePlugin } from '../plugins/clipboard/markdownPaste';
export { portableClipboardPlugin } from '../plugins/clipboard/portableClipboard';
export { codeBlockExitPlugin } from '../plugins/code/codeBlockExit';
export { dropCursorPlugin } from '../plugins/dropCursor';
export { headingFoldKeymapPlugin } from '../plugins/fold/headingFoldKeymap';
export { formatWhileComposingPlugin } from '../plugins/formats/formatWhileComposing';
export { linkKeymapPlugin } from '../plugins/formats/linkKeymap';
export { historyKeysPlugin } from '../plugins/historyKeys';
export { besideImagePlugin } from '../plugins/images/besideImage';
export { imageDropPlugin } from '../plugins/images/imageDrop';
export { emptyListItemPlugin } from '../plugins/lists/emptyListItem';
export { listKeymapPlugin } from '../plugins/lists/listKeymap';
export { composeOverNodesPlugin } from '../plugins/selection/composeOverNodes';
export { columnResizePlugin } from '../plugins/tables/columnResize';
export { tablePastePlugin } from '../plugins/tables/tablePaste';
export { toggleListKeymapPlugin } from '../plugins/toggle/toggleListKeymap';
export { turnKeysPlugin } from '../plugins/transcript/turns/turnKeys';
export { boxLinesPlugin } from '../plugins/typing/boxLines';
export { dividerKeysPlugin } from '../plugins/typing/dividerKeys';
export { joinKeysPlugin } from '../plugins/typing/joinKeys';
export { screenKeyboardPlugin } from '../plugins/typing/screenKeyboard';
