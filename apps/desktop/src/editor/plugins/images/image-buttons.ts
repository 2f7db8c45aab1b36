/**
 * The buttons on a picture: one that lets the person edit it, what can be done with it then, and those that move its block.
 * Buttons that lead to something this screen doesn't have stay away.
 */
import type { IconName } from '@quenvarlis/design-tokens';
import type { EditorView } from '@milkdown/kit/prose/view';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '@/foundation/i18n/translate';
import { showIconInText } from '@/ui/Icon';
import { moveBlockByOne } from '../../blocks/block-commands';
import type { MoveDirection } from '../../blocks/block-moves';
import { keepTexts } from '../../document/control-texts';
import { startBlockHandleDrag } from '../../drag/block-drag';
import { blockButton } from '../block-button';
import { openImageCrop, openNoteGallery } from './image-requests';
import { cropOpenerOf, drawingOpenerOf, galleryOpenerOf } from './image-services';

/**
 * What the buttons ask of the picture they belong to. These are functions because the answers
 * change while the buttons live on.
 */
interface ControlledPicture {
  readonly editor: EditorView;
  /** Undefined once the picture is gone. */
  position(): number | undefined;
  isDrawing(): boolean;
  isEditing(): boolean;
  toggleEditing(): void;
}

/**
 * The owner places `elements`, which include `toggle`, and calls `update` whenever editability,
 * the edit state or the available openers may have changed.
 */
interface ImageButtons {
  readonly elements: readonly HTMLElement[];
  readonly toggle: HTMLButtonElement;
  /** Shows what can be done now. */
  update(): void;
}

export function imageButtons(target: ControlledPicture): ImageButtons {
  const { editor, position } = target;
  // Looks up the position at the press, not when the button is made, since edits in between may
  // have moved the picture. The check is against undefined because 0 is a valid position.
  const at = (act: (pos: number) => unknown) => () => {
    const pos = position();
    if (pos !== undefined) act(pos);
  };
  const openDrawing = at((pos) => drawingOpenerOf(editor)?.(pos));

  // A drawing has no edit state to switch on here: its toggle leads straight to the drawing's
  // opener.
  const toggle = blockButton('qv-image-edit', () => (target.isDrawing() ? openDrawing() : target.toggleEditing()));
  const drawing = actionButton('qv-image-drawing', 'draw', openDrawing);
  const view = actionButton(
    'qv-image-view',
    'zoom_out_map',
    at((pos) => openNoteGallery(editor, pos, view)),
  );
  const crop = actionButton(
    'qv-image-crop',
    'crop',
    at((pos) => openImageCrop(editor, pos, crop)),
  );
  const toolbar = document.createElement('span');
  toolbar.className = 'qv-image-actions';
  toolbar.role = 'toolbar';
  toolbar.append(drawing, view, crop);

  const grip = document.createElement('span');
  grip.className = 'qv-image-drag';
  grip.ariaHidden = 'true';
  showIconInText(grip, 'drag_indicator');
  // Hands over the lookup itself, so the drag can ask for the position again; a missing one
  // becomes null.
  grip.addEventListener('pointerdown', (press) => startBlockHandleDrag(editor, () => position() ?? null, press));

  const moveButton = (icon: IconName, label: TextKey, direction: MoveDirection) => {
    const button = blockButton(
      'qv-image-move',
      at((pos) => moveBlockByOne(editor, pos, direction)),
    );
    showIconInText(button, icon);
    keepTexts(button, () => (button.title = button.ariaLabel = translateNow(label)));
    return button;
  };
  const moveBar = document.createElement('span');
  moveBar.className = 'qv-image-movebar';
  moveBar.append(
    moveButton('keyboard_arrow_up', 'editor.node.moveUp', -1),
    moveButton('keyboard_arrow_down', 'editor.node.moveDown', 1),
  );

  const update = () => {
    const { editable } = editor;
    const [isDrawing, isEditing] = [target.isDrawing(), target.isEditing()];
    toggle.ariaExpanded = String(isEditing);
    showIconInText(toggle, isEditing ? 'check' : 'edit');
    // A drawing can be opened in a read-only note too, but drawing on an ordinary picture needs an
    // editable one.
    drawing.hidden = !drawingOpenerOf(editor) || (!isDrawing && !editable);
    view.hidden = !galleryOpenerOf(editor);
    crop.hidden = !editable || !cropOpenerOf(editor);
    // Has to come after the three lines that set `hidden`, which it reads. If only the gallery has
    // an opener, `view` alone keeps the toggle there in an editable note; with no opener at all
    // the toggle goes.
    const hasActions = [drawing, view, crop].some(({ hidden }) => !hidden);
    toggle.hidden = !editable || !hasActions;
    // A drawing shows its toolbar at all times, because its toggle never switches editing on.
    toolbar.hidden = !isEditing && !isDrawing;
    writeTexts();
  };
  // Apart from `update` so that `keepTexts` can write the words anew without touching what is
  // shown. It asks for the state itself instead of taking it from the last update.
  const writeTexts = () => {
    const { editable } = editor;
    const isDrawing = target.isDrawing();
    const editTitle = isDrawing ? 'editor.drawing.editTitle' : 'imageEdit.edit';
    nameControl(toggle, target.isEditing() ? 'imageEdit.done' : editTitle);
    nameControl(
      drawing,
      isDrawing ? (editable ? 'editor.drawing.editTitle' : 'editor.drawing.viewTitle') : 'editor.drawing.annotate',
    );
    nameControl(view, 'imageViewer.open');
    nameControl(crop, 'imageCrop.adjustCurrent');
    toolbar.ariaLabel = translateNow('imageEdit.actions');
    grip.title = translateNow('editor.node.drag');
  };
  keepTexts(toolbar, writeTexts);
  // Sets the icons, names and visibility once before the buttons are handed out, as the toggle,
  // for one, is made without any.
  update();
  return { elements: [toggle, toolbar, grip, moveBar], toggle, update };
}

function actionButton(className: string, icon: IconName, press: () => void): HTMLButtonElement {
  const button = blockButton(`qv-image-action ${className}`, press);
  showIconInText(button, icon);
  return button;
}

function nameControl(button: HTMLButtonElement, key: TextKey): void {
  button.title = button.ariaLabel = translateNow(key);
}
