/** What a person does with a picture in the note: opens it large, resizes, crops and moves it. Loaded on first use. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { translateNow } from '@/foundation/i18n/translate';
import type { ImageCropGeometry } from '@/text/images/image-crop';
import { type NoteImage, sizeAttrs } from '@/text/images/note-image';
import { isNode } from '@/text/note-schema/note-types';
import { applyAsOwnStep, updateAttributes } from '../../document/changes';
import { isDrawingTitle } from './drawing-title';
import { imageButtons } from './image-buttons';
import { type ImageFrame, showCrop, showImage } from './image-frame';
import { imageHandles } from './image-handles';
import { openNoteGallery } from './image-requests';
import { drawingOpenerOf } from './image-services';
import { measureImage } from './measure-image';

/** In pixels, side by side. */
const CONTROLS_WIDTH = 168;

interface ControlledImage {
  /**
   * These are functions, not values: the note changes while the controls live, so position and
   * attributes are asked for anew at each use.
   */
  readonly editor: EditorView;
  /** Undefined once the picture is gone. */
  readonly position: () => number | undefined;
  readonly image: () => NoteImage;
  readonly dom: HTMLElement;
  readonly drawn: ImageFrame;
}

export interface ImageControls {
  /** Shows what can be done with the picture as it is now. */
  update(): void;
  isDragging(): boolean;
  destroy(): void;
}

export function imageControls({ editor, position, image, dom, drawn }: ControlledImage): ImageControls {
  const { picture } = drawn;
  /** While the person edits the picture. */
  let editing: AbortController | null = null;
  // Both must hold. A title that marks a drawing isn't enough in an editor that has no opener for
  // drawings; there it is handled like any other picture.
  const isDrawing = () => isDrawingTitle(image().title) && drawingOpenerOf(editor) !== undefined;

  // Writes a size or crop that has been chosen into the note. The position is looked up only
  // inside the step, and the node there is checked again: if the picture is gone or something else
  // lies there, null comes back instead of a changed transaction.
  const commit = (geometry: ImageCropGeometry) => {
    applyAsOwnStep(editor, ({ doc, tr }) => {
      const at = position();
      const node = at === undefined ? null : doc.nodeAt(at);
      if (at === undefined || !isNode(node, 'image')) return null;
      updateAttributes(tr, at, node, sizeAttrs(geometry));
      return tr;
    });
  };
  const badge = document.createElement('span');
  badge.className = 'qv-image-crop-badge';
  badge.role = 'status';
  const handles = imageHandles({
    // Null in an editor that is only read. The handles then ignore presses and arrow keys, so they
    // need no check of their own.
    measure: () => (editor.editable ? measureImage(drawn, image()) : null),
    // Null means that nothing is being tried out, so the picture is drawn again from what the note
    // holds.
    preview: (geometry) => (geometry ? showCrop(drawn, geometry) : showImage(drawn, image())),
    commit,
    showDrag: (mode) => {
      dom.classList.toggle('qv-image-wrapper--dragging', mode !== null);
      badge.textContent = mode === 'crop' ? translateNow('editor.image.cropBadge') : '';
    },
  });
  const buttons = imageButtons({
    editor,
    position,
    isDrawing,
    isEditing: () => editing !== null,
    toggleEditing: () => (editing ? stopEditing() : startEditing()),
  });

  // Editing lasts until a press outside the picture, Escape, the toggle, or the editor becoming
  // read-only. The controller stands for the whole stretch: aborting it removes the listener on
  // the document.
  const startEditing = () => {
    editing = new AbortController();
    const { signal } = editing;
    const leave = ({ target }: Event) => {
      if (!(target instanceof Node && dom.contains(target))) stopEditing();
    };
    // Capturing lets this see the press even where something further down stops the event from
    // bubbling.
    document.addEventListener('pointerdown', leave, { capture: true, signal });
    update();
  };
  const stopEditing = () => {
    editing?.abort();
    editing = null;
    update();
  };
  const update = () => {
    // Editing can't go on once the note is only read. stopEditing calls update again, this time
    // with editing at null, so that second pass does the rest and the first one returns.
    if (editing && !editor.editable) {
      stopEditing();
      return;
    }
    dom.classList.toggle('qv-image-wrapper--editing', editing !== null);
    dom.classList.toggle('qv-image-wrapper--drawing', isDrawing());
    // A frame of 167 pixels counts as narrow, one of 168 doesn't.
    dom.classList.toggle('qv-image-wrapper--narrow', drawn.frame.offsetWidth < CONTROLS_WIDTH);
    handles.describe(image());
    buttons.update();
    // Tab stops at the handles only while the picture is edited or is a drawing; otherwise a note
    // with many pictures would have several stops for each.
    const tabIndex = editing || isDrawing() ? 0 : -1;
    for (const control of dom.querySelectorAll<HTMLElement>('.qv-image-handle, .qv-image-move')) {
      control.tabIndex = tabIndex;
    }
  };

  const view = () => {
    const at = position();
    return at !== undefined && openNoteGallery(editor, at, picture);
  };
  picture.addEventListener('dblclick', view);
  picture.addEventListener('keydown', (event) => {
    // The key is used up only if a gallery did open. Otherwise it keeps its usual effect.
    if ((event.key === 'Enter' || event.key === ' ') && view()) event.preventDefault();
  });
  dom.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape' || !editing) return;
    event.preventDefault();
    // A running drag is cancelled first, so that its preview gives way to the size in the note
    // before the editing state goes.
    handles.cancel();
    stopEditing();
    // The handle that had the focus may just have left the tab order, so the focus goes to the
    // toggle.
    buttons.toggle.focus();
  });
  // The controls leave the focus where it is, and undo would go elsewhere. A finger would bring up the keyboard.
  dom.addEventListener('pointerdown', ({ pointerType, target }) => {
    if (pointerType === 'mouse' && target !== picture && editor.editable && !editor.hasFocus()) editor.focus();
  });
  // Each is a block. Right behind one, Chromium breaks off a word that is composed.
  drawn.frame.before(...buttons.elements, badge, ...handles.elements);
  // Must come after the insertion, since it finds the handles by searching dom.
  update();

  return {
    update,
    isDragging: handles.isDragging,
    // The listener for presses outside hangs on the document and would outlive the picture, so it
    // is aborted here, and a drag that still runs is given up.
    destroy: () => {
      editing?.abort();
      handles.cancel();
    },
  };
}
