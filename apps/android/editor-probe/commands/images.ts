/** The app's commands for pictures. What they need is loaded with the first one, so that no note waits for it. */
import type { EditorView } from '@milkdown/kit/prose/view';
import type { UnknownRecord } from '@/domain/unknown-value';
import type { CommandTable } from './command-table';

export const imageCommands: CommandTable = {
  gallery: (command, { view }) => showGallery(view, Number(command['value']), command),
  closeGallery: () => document.querySelector('.editor-gallery')?.remove(),
  'AND-1266': (command, { view }) => showGallery(view, 1266, command),
  imageCrop: async (_command, { view }) => (await loadMenu()).sendImageCrop(view),
  'AND-196': async ({ value }, { view }) => (await loadMenu()).resizeImage(view, value),
  'AND-197': async (command, { view }) => (await loadMenu()).cropImage(view, command),
  'AND-198': async ({ value }, { view }) => (await loadMenu()).captionImage(view, String(value)),
};

/** Opens the picture gallery. `code` is the number of the choice in the app's menu. */
async function showGallery(view: EditorView, code: number, command: UnknownRecord): Promise<void> {
  const { showImageGallery } = await import('../images/gallery');
  showImageGallery(view, code, command);
}

const loadMenu = () => import('../images/image-menu');
