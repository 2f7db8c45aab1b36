/** Cuts texts without leaving half an emoji, which strict readers of JSON refuse together with all that is around it. */

/** A place that lies inside a character moves back to where it begins. */
export function characterStart(text: string, place: number): number {
  const isInside = /^[\uD800-\uDBFF][\uDC00-\uDFFF]$/.test(text.slice(Math.max(0, place - 1), place + 1));
  return isInside ? place - 1 : place;
}

export function cutText(text: string, most: number): string {
  return text.slice(0, characterStart(text, most));
}
