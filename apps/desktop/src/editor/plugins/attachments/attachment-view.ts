/** Shows an attached file as a tile: what it is, how large, and buttons to move it, look at it and download it. */
import type { IconName } from '@quenvarlis/design-tokens';
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { EditorView, NodeViewConstructor } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '@/foundation/i18n/translate';
import { formatByteSize } from '@/text/note-text/byte-size';
import { showIcon } from '@/ui/Icon';
import { fileKindIcon } from '@/workspace/files/file-kind-icon';
import { drawnElement } from '../drawn-element';
import { moveBlockByOne } from '../../blocks/block-commands';
import { keepTexts } from '../../document/control-texts';
import { startBlockHandleDrag } from '../../drag/block-drag';
import { type Attachment, attachmentOf, isImageAttachment, isSafeAttachmentUrl } from '../../schema/attachment-block';
import { blockButton, isButtonEvent } from '../block-button';
import { openNoteGallery } from '../images/image-requests';
import { resolveImageDisplaySrc, resolveVaultAddress, watchImageAddresses } from '../images/image-services';

/**
 * Every `attachment_block` node is drawn by `attachmentTile`. That constant is declared further
 * down, which works because it is read only when the factory runs, after the module has loaded.
 */
export const attachmentViewPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-attachment-view'),
      props: { nodeViews: { attachment_block: attachmentTile } },
    }),
);

/** Another file in its place gets a tile of its own. */
const attachmentTile: NodeViewConstructor = (node, editor, getPos) => {
  const file = attachmentOf(node);
  const name = file.name || 'file';
  // The address goes in as `src` too, so the image check judges the address that the thumbnail
  // will load. If either check fails, there is no thumbnail and no view button, and a double click
  // does nothing.
  const isImage = isSafeAttachmentUrl(file.url) && isImageAttachment({ ...file, src: file.url });
  // Wraps an action so that the position is read at the press, not when the tile is drawn. Text
  // typed above shifts the tile: drawn at 12, it may stand at 15 by then. Without a position the
  // press does nothing.
  const at = (act: (position: number) => unknown) => () => {
    const position = getPos();
    if (position !== undefined) act(position);
  };
  const move = (direction: -1 | 1) => at((position) => editor.editable && moveBlockByOne(editor, position, direction));
  // `viewButton` is declared below; it is read only when the gallery opens, so the order does no
  // harm.
  const openGallery = at((position) => openNoteGallery(editor, position, viewButton));
  const download = async () => {
    // Loaded at the press, so that notes which are only read don't pay for it.
    const { downloadAttachment } = await import('./download-attachment');
    // `name` replaces the stored one, which may be empty: `downloadAttachment` needs a name. The
    // address is resolved at the press as well.
    await downloadAttachment({ ...file, name, url: resolveVaultAddress(editor, file.url) });
  };

  // A click on the grip does nothing. Dragging starts with the pointer going down, before there is
  // a click.
  const grip = tileButton('qv-attachment-move qv-attachment-drag', 'drag_indicator', 'editor.node.drag', () => {});
  // Out of the tab order, as it serves a pointer only; the up and down buttons do the move by
  // keyboard.
  grip.tabIndex = -1;
  grip.addEventListener('pointerdown', (press) => {
    if (editor.editable) startBlockHandleDrag(editor, () => getPos() ?? null, press);
  });
  // Made for every file, but put into the tile only for pictures.
  const viewButton = tileButton('qv-attachment-view', 'zoom_out_map', 'imageViewer.open', openGallery);
  const icon = iconOf(file);
  const tile = drawnElement(
    'div',
    'qv-attachment-tile',
    icon,
    drawnElement('div', 'qv-attachment-meta', drawnElement('div', 'qv-attachment-name', name), subLine(file)),
    drawnElement(
      'div',
      'qv-attachment-actions',
      grip,
      tileButton('qv-attachment-move qv-attachment-up', 'keyboard_arrow_up', 'editor.node.moveUp', move(-1)),
      tileButton('qv-attachment-move qv-attachment-down', 'keyboard_arrow_down', 'editor.node.moveDown', move(1)),
      ...(isImage ? [viewButton] : []),
      tileButton('qv-attachment-dl', 'download', 'editor.attach.download', () => void download()),
    ),
  );
  tile.dataset['source'] = file.source;
  // The buttons of all files are called alike.
  tile.role = 'group';
  tile.ariaLabel = name;
  // Two quick presses on a button are a double click too, and must not open the gallery.
  tile.addEventListener('dblclick', (event) => {
    if (isImage && !isButtonEvent(event)) openGallery();
  });
  const destroy = isImage ? showThumbnail(icon, editor, file.url) : () => {};
  // ProseMirror leaves events on the buttons alone. It also ignores changes inside the tile, since
  // the thumbnail and the labels change the DOM by themselves; read as edits, they would make it
  // redraw the node.
  return { dom: tile, stopEvent: isButtonEvent, ignoreMutation: ({ type }) => type !== 'selection', destroy };
};

/**
 * The kind is told by the name, or by the MIME type if the name is empty. The glyph is hidden from
 * screen readers, as the tile's label names the file.
 */
function iconOf({ name, mime }: Attachment): HTMLElement {
  const { icon, tint } = fileKindIcon(name || mime);
  const glyph = document.createElement('span');
  glyph.ariaHidden = 'true';
  showIcon(glyph, icon);
  return drawnElement('div', `qv-attachment-ico qv-attachment-ico--${tint}`, glyph);
}

/** A picture shows itself, and its icon while it can't be loaded. Gives what ends it. */
function showThumbnail(icon: HTMLElement, editor: EditorView, url: string): () => void {
  // A copy, because `children` is live and would be empty after `replaceChildren`. The error
  // handler needs these elements to put them back.
  const glyphs = [...icon.children];
  const picture = document.createElement('img');
  picture.className = 'qv-attachment-thumbnail';
  picture.alt = '';
  picture.draggable = false;
  picture.decoding = 'async';
  // It stays in the page, which may load it again.
  picture.addEventListener('error', () => {
    picture.hidden = true;
    // Moves the same elements, so several errors in a row don't double the icon.
    icon.prepend(...glyphs);
  });
  picture.addEventListener('load', () => {
    picture.hidden = false;
    // On a first load the glyphs are out of the page already, and removing them again does
    // nothing.
    for (const glyph of glyphs) glyph.remove();
  });
  const show = () => (picture.src = resolveImageDisplaySrc(editor, url));
  icon.replaceChildren(picture);
  // Comes after both listeners are set. The same function runs again when the watcher reports, so
  // a new address gets a new attempt.
  show();
  return watchImageAddresses(editor, show);
}

/** Where the file lies, and how large it is. */
function subLine({ source, size }: Attachment): HTMLElement {
  const isInVault = source === 'vault';
  const place = document.createElement('span');
  if (isInVault) place.className = 'qv-attachment-pill';
  keepTexts(place, () => {
    place.textContent = translateNow(isInVault ? 'editor.attach.vault' : 'editor.attach.uploaded');
  });
  // The size is given only for files outside the vault. When the text for it is empty, the
  // separator goes too and the place stands alone.
  const known = isInVault ? '' : formatByteSize(size);
  return drawnElement('div', 'qv-attachment-sub', ...(known ? [`${known} · `] : []), place);
}

/**
 * The button holds only an icon, so the label serves both as tooltip and as accessible name.
 */
function tileButton(className: string, icon: IconName, label: TextKey, press: () => void): HTMLButtonElement {
  const button = blockButton(`qv-attachment-act ${className}`, press);
  showIcon(button, icon);
  keepTexts(button, () => (button.title = button.ariaLabel = translateNow(label)));
  return button;
}
