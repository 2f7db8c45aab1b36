/**
 * The element that all floating surfaces stand in, beside the page's own. React listens to every event of an element that it
 * draws into: in the page's body each letter that somebody types would reach it twice.
 */
let place: HTMLElement | undefined;

export function overlayPlace(): HTMLElement {
  if (place?.isConnected) return place;
  place = document.createElement('div');
  place.style.display = 'contents';
  document.body.append(place);
  return place;
}
