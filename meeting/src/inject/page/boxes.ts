/** The boxes around an element. The pages give few of them stable names, so they are told by what they hold. */
export function climb(from: Element, goesOn: (parent: Element) => boolean): Element {
  let box = from;
  while (box.parentElement && goesOn(box.parentElement)) box = box.parentElement;
  return box;
}

/** Beside the call's pictures, not around them. */
export const isAside = (box: Element) => box !== document.body && !box.querySelector('video');
