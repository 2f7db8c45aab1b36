/** A drawing is stored like any other picture, and its title alone tells that it is one. */
const MARKER = 'quenvarlis-drawing:';

export function isDrawingTitle(title: string): boolean {
  return title.startsWith(MARKER);
}

export function drawingTitle(id: string): string {
  return MARKER + id;
}
