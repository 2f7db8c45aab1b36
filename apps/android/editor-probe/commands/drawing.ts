/** The app's commands for drawings. */
import { closeOpenDrawing, requestDrawingOpen } from '@/editor/plugins/drawing/open-request';
import { nearestNodeOfType } from '../blocks/at-selection';
import { sendEditorEvent } from '../bridge/events';
import { page } from '../page/state';
import type { CommandTable } from './command-table';

export const drawingCommands: CommandTable = {
  drawingOpen: ({ image }, { view }) => {
    if (!view.editable) page.setEditable(true);
    // Only `image: true` names a place, that of the nearest image node. Otherwise the position
    // stays undefined, and requestDrawingOpen decides without one.
    const pos = image === true ? nearestNodeOfType(view.state, 'image').pos : undefined;
    if (!requestDrawingOpen(view, pos)) throw new Error('drawing_unavailable');
  },
  drawingBack: async () => {
    // Sent only when closeOpenDrawing reports that it closed nothing, so that the app gets an
    // answer then too.
    if (!(await closeOpenDrawing())) sendEditorEvent('drawing', { open: false });
  },
};
