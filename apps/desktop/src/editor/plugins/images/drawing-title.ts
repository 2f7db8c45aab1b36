/** Whether a picture is a drawing: it is stored like any other, and its title alone tells. */
const MARKER = 'quenvarlis-drawing:';

export function isDrawingTitle(title: string): boolean {
  return title.startsWith(MARKER);
}

export function drawingTitle(id: string): string {
  return MARKER + id;
}
