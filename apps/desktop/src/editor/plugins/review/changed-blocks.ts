/** Marks what only one of two texts beside each other has, so that one sees at a glance what goes and what comes. */
const BLOCKS = 'p, h1, h2, h3, h4, h5, h6, pre, tr, hr';

export function markChangedBlocks(before: Element, after: Element): void {
  const [old, proposed] = [blocksOf(before), blocksOf(after)];
  mark(old, proposed, 'gone');
  mark(proposed, old, 'new');
}

type Blocks = ReadonlyMap<Element, string>;

function mark(blocks: Blocks, others: Blocks, change: 'gone' | 'new'): void {
  const known = new Set(others.values());
  for (const [block, look] of blocks) {
    if (!known.has(look)) block.setAttribute('data-change', change);
  }
}

/** The blocks with what they hold and what they are in: a line that became an item of a list is another one. */
function blocksOf(root: Element): Blocks {
  const blocks = new Map<Element, string>();
  for (const block of root.querySelectorAll(BLOCKS)) {
    // A row is compared as a whole.
    if (block.parentElement?.closest('tr')) continue;
    let look = block.innerHTML;
    for (let at: Element | null = block; at && at !== root; at = at.parentElement) look = `${at.localName} ${look}`;
    blocks.set(block, look);
  }
  return blocks;
}
