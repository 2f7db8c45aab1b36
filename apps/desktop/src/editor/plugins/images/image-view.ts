/**
 * A picture as the note shows it. Its controls are loaded when somebody first comes near a picture, so that a note full of
 * them opens as fast as one without.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { EditorView, NodeView } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/foundation/i18n/translate';
import { titleWithoutMarkers } from '@/text/images/image-title';
import { type NoteImage, readImageNode, shownImageUrl } from '@/text/images/note-image';
import { isNode } from '@/text/note-schema/note-types';
import { hasMeetingShotMarker } from '@/text/transcript/shots/marker';
import { keepTexts } from '../../document/control-texts';
import { isDrawingTitle } from './drawing-title';
import type { ImageControls } from './image-controls';
import { type ImageFrame, showImage } from './image-frame';
import { resolveImageDisplaySrc, watchImageAddresses } from './image-services';

export const imageViewPlugin = $prose(() => {
  const shown = new Set<ImageView>();
  return new Plugin({
    key: new PluginKey('qv-image-view'),
    props: {
      nodeViews: {
        image: (node, editor, getPos) => {
          const view = imageView(node, editor, getPos);
          shown.add(view);
          const destroy = () => {
            shown.delete(view);
            view.destroy();
          };
          return { ...view, destroy };
        },
      },
    },
    view: (view) => {
      const refresh = () => shown.forEach((image) => image.refresh());
      const destroy = watchImageAddresses(view, refresh);
      let wasEditable = view.editable;
      return {
        update: ({ editable }) => {
          if (editable !== wasEditable) refresh();
          wasEditable = editable;
        },
        destroy,
      };
    },
  });
});

interface ImageView extends NodeView {
  /** The picture is the same, but not what is around it. */
  refresh(): void;
  destroy(): void;
}

function imageView(node: Node, editor: EditorView, position: () => number | undefined): ImageView {
  let image = readImageNode(node);
  let shownSrc = '';
  let controls: ImageControls | null = null;
  const life = new AbortController();

  const dom = document.createElement('span');
  dom.className = 'qv-image-wrapper';
  dom.dir = 'ltr';
  const drawn = createFrame();
  const { frame, picture } = drawn;
  dom.append(frame);

  const show = () => {
    const src = shownImageUrl({ ...image, src: resolveImageDisplaySrc(editor, image.src) });
    // The page may have added to the address, to load it anew.
    if (src !== shownSrc) picture.src = shownSrc = src;
    picture.alt = image.alt;
    const isMarked = isDrawingTitle(image.title) || hasMeetingShotMarker(image.title);
    picture.title = isMarked ? '' : image.title;
    showCaption(dom, image);
    name();
    if (!controls?.isDragging()) showImage(drawn, image);
    controls?.update();
  };
  const name = () => {
    const label = translateNow('imageViewer.open');
    picture.ariaLabel = image.alt ? `${label}: ${image.alt}` : label;
  };

  const approach = async () => {
    if (!controls) {
      const { imageControls } = await import('./image-controls');
      if (!life.signal.aborted) controls ??= imageControls({ editor, position, image: () => image, dom, drawn });
    }
    controls?.update();
  };
  const approached = () => void approach().catch((failure: unknown) => reportError('editor.image', failure));
  dom.addEventListener('pointerenter', approached);
  dom.addEventListener('focusin', approached);
  keepTexts(picture, name);
  show();

  return {
    dom,
    update: (next) => {
      if (!isNode(next, 'image')) return false;
      image = readImageNode(next);
      show();
      return true;
    },
    selectNode: () => {
      dom.classList.add('ProseMirror-selectednode');
      approached();
    },
    deselectNode: () => dom.classList.remove('ProseMirror-selectednode'),
    stopEvent: ({ target, type }) =>
      (target !== picture && target !== frame && target !== dom) || type.startsWith('key'),
    refresh: show,
    destroy: () => {
      life.abort();
      controls?.destroy();
    },
  };
}

/** Drawn by the style sheet: an element there would take the caret, and break off words that are composed beside it. */
function showCaption(dom: HTMLElement, { alt, title }: NoteImage): void {
  const words = titleWithoutMarkers(title);
  // Pasted pictures repeat there what they are called.
  if (alt.toLowerCase().includes(words.toLowerCase())) delete dom.dataset['qvCaption'];
  else dom.dataset['qvCaption'] = words;
}

function createFrame(): ImageFrame {
  const frame = document.createElement('span');
  frame.className = 'qv-image-frame';
  const picture = document.createElement('img');
  picture.draggable = false;
  picture.tabIndex = 0;
  picture.role = 'button';
  // Far from the screen it is neither fetched nor kept decoded.
  picture.decoding = 'async';
  picture.loading = 'lazy';
  frame.append(picture);
  return { frame, picture };
}
