/** A folder that is dragged over the tree, as the browser carries it. Its id can be read only where it is dropped. */
import { setDragEffect } from '@/ui/drag/drag-effect';

const FOLDER_DRAG_TYPE = 'application/x-quenvarlis-folder';

type Transfer = DataTransfer | null | undefined;

export function setDraggedFolderId(transfer: Transfer, id: string): void {
  transfer?.setData(FOLDER_DRAG_TYPE, id);
  setDragEffect(transfer, 'move');
}

export function hasDraggedFolderId(transfer: Transfer): boolean {
  return transfer?.types.includes(FOLDER_DRAG_TYPE) ?? false;
}

export function getDraggedFolderId(transfer: Transfer): string | null {
  return transfer?.getData(FOLDER_DRAG_TYPE) || null;
}
