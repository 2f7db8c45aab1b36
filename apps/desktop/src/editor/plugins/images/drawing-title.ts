/** Whether a picture is a drawing: it is stored like any other, and its title alone tells. */
export function isDrawingTitle(title: string): boolean {
  return title.startsWith('quenvarlis-drawing:');
}
