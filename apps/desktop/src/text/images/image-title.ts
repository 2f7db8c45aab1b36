/** What the title of a picture says to people: drawings and screenshots of meetings are known by markers in it. */
const MARKERS = /quenvarlis-(?:drawing|meeting-shot):\S*/g;

export function titleWithoutMarkers(title: string): string {
  return title.replace(MARKERS, '').trim();
}
