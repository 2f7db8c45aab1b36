/**
 * Gathers many blocks that stand side by side in runs. Browsers go over all of them whenever one changes or the page is
 * scrolled; a run that is off the screen is one box to them. The runs stand in a shadow tree, so the note's own elements, its
 * selections, a search in the page and screen readers find every block where it always was.
 */
interface Run {
  /** Stands directly in the shadow tree: Chromium extends no selection from a slot in one element to one in another. */
  readonly slot: HTMLSlotElement;
  blocks: readonly ChildNode[];
}

const NEW_RUN_BLOCKS = 32;
const LONGEST_RUN_BLOCKS = 64;

export interface BlockRuns {
  /** For when blocks came or went, before the caret goes there. */
  readonly gatherChanged: () => void;
  /** For every change of the note and its selection. */
  readonly update: () => void;
  readonly stop: () => void;
}

/** Tells on the slot of a run what the height of its blocks can be guessed from, as long as they aren't laid out. */
type MeasureRun = (slot: HTMLElement, blocks: readonly ChildNode[]) => void;

/** `container` is the editor, or an element in it. */
export function gatherRuns(container: HTMLElement, measure?: MeasureRun): BlockRuns {
  const shadow = container.shadowRoot ?? container.attachShadow({ mode: 'open', slotAssignment: 'manual' });
  shadow.replaceChildren();
  const runOf = new WeakMap<Node, Run>();
  let runs: readonly Run[] = [];
  let kept: ReadonlySet<Run | undefined> = new Set();

  const gather = () => {
    const next = inRuns(container.childNodes, runOf, measure);
    const stay = new Set(next);
    for (const run of runs) if (!stay.has(run)) run.slot.remove();
    let place = shadow.firstChild;
    for (const { slot } of next) {
      if (slot === place) place = place.nextSibling;
      else shadow.insertBefore(slot, place);
    }
    runs = next;
  };

  /** Keys move a selection only through what is laid out: the runs around its ends, and those at the note's ends. */
  const keep = () => {
    // To tell where a selection is, the browser lays out the page: not while a long note is still coming in.
    const isOpen = container.closest<HTMLElement>('[contenteditable]')?.contentEditable === 'true';
    const selection = isOpen ? getSelection() : null;
    const next = new Set([runs[0], runs.at(-1)]);
    for (const end of [selection?.anchorNode, selection?.focusNode]) {
      const own = runOf.get(blockAround(end, container) ?? container);
      const at = own ? runs.indexOf(own) : 0;
      for (const near of runs.slice(Math.max(0, at - 1), at + 2)) next.add(near);
    }
    for (const run of kept) if (!next.has(run)) run?.slot.part.remove('kept');
    for (const run of next) if (!kept.has(run)) run?.slot.part.add('kept');
    kept = next;
  };

  const changes = new MutationObserver(() => {
    gather();
    keep();
  });
  changes.observe(container, { childList: true });
  gather();

  const gatherChanged = () => {
    if (changes.takeRecords().length > 0) gather();
  };

  return {
    gatherChanged,
    update: () => {
      gatherChanged();
      keep();
    },
    stop: () => changes.disconnect(),
  };
}

/** Blocks stay in the run where they are; new ones join the run before them while it has room. */
function inRuns(nodes: Iterable<ChildNode>, runOf: WeakMap<Node, Run>, measure?: MeasureRun): Run[] {
  const gathered = new Map<Run, ChildNode[]>();
  let run: Run | undefined;
  let blocks: ChildNode[] = [];
  for (const node of nodes) {
    const own = runOf.get(node);
    const hasRoom = blocks.length < (own || hasSpaceAbove(node) ? LONGEST_RUN_BLOCKS : NEW_RUN_BLOCKS);
    const joins = hasRoom && (!own || gathered.has(own));
    if (!run || !joins) {
      run = own && !gathered.has(own) ? own : createRun();
      blocks = [];
      gathered.set(run, blocks);
    }
    runOf.set(node, run);
    blocks.push(node);
  }
  for (const [changed, next] of gathered) {
    if (fill(changed, next)) measure?.(changed.slot, next);
  }
  return [...gathered.keys()];
}

/** That space would add to the one above it if a run began here. */
function hasSpaceAbove(node: ChildNode): boolean {
  return node instanceof Element && node.matches('h1, h2, h3, h4, h5, h6, hr');
}

function createRun(): Run {
  const slot = document.createElement('slot');
  slot.part.add('run');
  return { slot, blocks: [] };
}

/** Answers whether the run had other blocks before. */
function fill(run: Run, blocks: readonly ChildNode[]): boolean {
  const isSame = blocks.length === run.blocks.length && blocks.every((block, index) => block === run.blocks[index]);
  if (isSame) return false;
  run.blocks = blocks;
  run.slot.assign(...blocks.filter((block) => block instanceof Element || block instanceof Text));
  return true;
}

function blockAround(place: Node | null | undefined, container: Element): Node | null {
  let node = place ?? null;
  while (node && node.parentNode !== container) node = node.parentNode;
  return node;
}
