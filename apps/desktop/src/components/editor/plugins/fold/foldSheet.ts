/** Long folds are hidden by a style sheet, not block by block. */

/** The blocks that the sheet hides now, by the editor's root element; for whoever draws only what is visible. */
const hiddenBlocks = new WeakMap<Element, ReadonlySet<Element>>();

export function blocksHiddenBySheet(editor: Element): ReadonlySet<Element> {
  return hiddenBlocks.get(editor) ?? new Set();
}
