/**
 * Gathers many blocks that stand side by side in runs. Browsers go over all of them whenever one changes or the page is
 * scrolled; a run that is off the screen is one box to them. The runs stand in a shadow tree, so the note's own elements, its
 * selections, a search in the page and screen readers find every block where it always was.
 */
import { drawLater, isSlottable } from './draw-later';

interface Run {
  /** Stands directly in the shadow tree: Chromium extends no selection from a slot in one element to one in another. */
  readonly slot: HTMLSlotElement;
  /** With some rules its slot holds also those of the runs that follow, or none. */
  blocks: readonly ChildNode[];
}

/** What a run may hold. */
export interface RunRule {
  /** Where new nodes begin another run. Those that come into it later make it up to twice as large. */
  readonly newSize: number;
  readonly sizeOf: (node: ChildNode) => number;
  readonly mayEndWith: (node: ChildNode) => boolean;
  /** Nobody sees where a run ends. Then those around the selection are drawn as one, for keys can't tell a run from a block. */
  readonly isSeamless?: boolean;
  /** Tells on the slot of a run what the height of its nodes can be guessed from, as long as they aren't laid out. */
  readonly measure?: (slot: HTMLElement, nodes: readonly ChildNode[]) => void;
}

export const blocks: RunRule = { newSize: 32, sizeOf: () => 1, mayEndWith: () => true };

export interface BlockRuns {
  /** For when blocks came or went, before the caret goes into this place. */
  readonly prepare: (findCaret: () => Node) => void;
  /** For before the selection grows to much of them, or shrinks again. */
  readonly selectMuch: (isMuch: boolean) => void;
  /** For every change of the note and its selection. */
  readonly update: () => void;
  readonly stop: () => void;
}

/** `container` is the editor, or an element in it. */
export function gatherRuns(container: HTMLElement, rule = blocks): BlockRuns {
  const shadow = container.shadowRoot ?? hideUntilGathered(container);
  shadow.replaceChildren();
  const runOf = new WeakMap<Node, Run>();
  let runs: readonly Run[] = [];
  let kept: ReadonlySet<Run | undefined> = new Set();
  let joined: readonly Run[] = [];

  let drawAll = () => {};

  const gather = () => {
    drawAll();
    const next = inRuns(container.childNodes, runOf, rule);
    const stay = new Set(next);
    for (const run of runs) if (!stay.has(run)) run.slot.remove();
    let place = shadow.firstChild;
    for (const { slot } of next) {
      if (slot === place) place = place.nextSibling;
      else shadow.insertBefore(slot, place);
    }
    runs = next;
  };

  const selectionEnds = () => {
    // To tell where a selection is, the browser lays out the page: not while a long note is still coming in.
    const isOpen = container.closest<HTMLElement>('[contenteditable]')?.contentEditable === 'true';
    const selection = isOpen ? getSelection() : null;
    return [selection?.anchorNode, selection?.focusNode];
  };

  const runsAt = (places: readonly (Node | null | undefined)[]) => {
    const near = new Set<Run>();
    for (const end of places) {
      const own = runOf.get(blockAround(end, container) ?? container);
      const at = own ? runs.indexOf(own) : 0;
      for (const run of runs.slice(Math.max(0, at - 1), at + 2)) near.add(run);
    }
    return near;
  };

  /** Keys move a selection only through what is laid out: the runs around its ends, and those at the note's ends. */
  const keep = (ends = selectionEnds()) => {
    let near = runsAt(ends);
    if (rule.isSeamless && !isSame([...near], joined)) {
      // Lines may have come together while nobody saw that runs ended there.
      gather();
      near = runsAt(ends);
    }
    const next = new Set([runs[0], ...near, runs.at(-1)]);
    for (const run of kept) if (!next.has(run)) run?.slot.part.remove('kept');
    for (const run of next) if (!kept.has(run)) run?.slot.part.add('kept');
    kept = next;
    if (rule.isSeamless) joined = joinRuns(runs, near, joined);
  };

  const changes = new MutationObserver(() => {
    gather();
    keep();
  });
  changes.observe(container, { childList: true });
  gather();

  const gatherChanged = () => {
    const hasChanged = changes.takeRecords().length > 0;
    if (hasChanged) gather();
    return hasChanged;
  };

  return {
    prepare: (findCaret) => {
      if (gatherChanged()) keep([findCaret()]);
    },
    selectMuch: (isMuch) => {
      drawAll();
      if (!isMuch) return;
      const selection = getSelection();
      const isSelected = ({ blocks: [first] }: Run) => first !== undefined && selection?.containsNode(first, true);
      const others = runs.filter((run) => !kept.has(run));
      if (!others.some(isSelected)) drawAll = drawLater(others.map(({ slot }) => slot));
    },
    update: () => {
      gatherChanged();
      keep();
    },
    stop: () => {
      changes.disconnect();
      drawAll();
    },
  };
}

/** Hides the blocks until they are in runs, so that the browser doesn't lay out all of them first. */
export function hideUntilGathered(container: HTMLElement): ShadowRoot {
  return container.attachShadow({ mode: 'open', slotAssignment: 'manual' });
}

/** Draws those of the runs that are to be together as one. Answers all of these. */
function joinRuns(runs: readonly Run[], together: ReadonlySet<Run>, before: readonly Run[]): Run[] {
  for (const run of before) if (!together.has(run)) show(run, run.blocks);
  const groups: Run[][] = [];
  for (const [index, run] of runs.entries()) {
    if (!together.has(run)) continue;
    const above = runs[index - 1];
    if (above && groups.at(-1)?.includes(above)) groups.at(-1)?.push(run);
    else groups.push([run]);
  }
  for (const [first, ...others] of groups) {
    if (first)
      show(
        first,
        [first, ...others].flatMap(({ blocks }) => blocks),
      );
    for (const other of others) show(other, []);
  }
  return groups.flat();
}

/** Nodes stay in the run where they are; new ones join the run before them while it has room. */
function inRuns(nodes: Iterable<ChildNode>, runOf: WeakMap<Node, Run>, rule: RunRule): Run[] {
  const gathered = new Map<Run, ChildNode[]>();
  let run: Run | undefined;
  let held: ChildNode[] = [];
  let size = 0;
  for (const node of nodes) {
    const own = runOf.get(node);
    const hasRoom = size < (own || hasSpaceAbove(node) ? 2 * rule.newSize : rule.newSize);
    const joins = hasRoom && (!own || gathered.has(own));
    const last = held.at(-1);
    if (!run || !last || (!joins && rule.mayEndWith(last))) {
      run = own && !gathered.has(own) ? own : createRun();
      held = [];
      size = 0;
      gathered.set(run, held);
    }
    runOf.set(node, run);
    held.push(node);
    size += rule.sizeOf(node);
  }
  for (const [changed, next] of gathered) {
    if (fill(changed, next)) rule.measure?.(changed.slot, next);
  }
  return [...gathered.keys()];
}

/** Whether a block has space above it, which would add to that of the run before if a new one began here. */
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
  if (isSame(blocks, run.blocks)) return false;
  run.blocks = blocks;
  run.slot.assign(...blocks.filter(isSlottable));
  return true;
}

/** Asks the slot itself what it holds: another run may have taken its blocks. */
function show({ slot }: Run, blocks: readonly ChildNode[]): void {
  const shown = blocks.filter(isSlottable);
  if (!isSame(shown, slot.assignedNodes())) slot.assign(...shown);
}

function isSame(one: readonly unknown[], other: readonly unknown[]): boolean {
  return one.length === other.length && one.every((item, index) => item === other[index]);
}

function blockAround(place: Node | null | undefined, container: Element): Node | null {
  let node = place ?? null;
  while (node && node.parentNode !== container) node = node.parentNode;
  return node;
}
