/**
 * Where the sentences of a reading stand in the note, and which of them is heard. People write while they listen, so the places
 * move with each edit, and what was changed is read anew when its turn comes.
 */
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorView } from '@milkdown/kit/prose/view';
import { create } from 'zustand';
import type { TextRange } from '@/domain/text-ranges';

interface ReadAlong {
  readonly status: 'idle' | 'loading' | 'playing' | 'paused';
  readonly sentences: readonly TextRange[];
  /** -1: none. */
  readonly current: number;
  /** Playback waits for words that couldn't be spoken. */
  readonly waiting: boolean;
  readonly error: string | null;
  /** In seconds. */
  readonly elapsed: number;
  readonly duration: number;
  readonly rate: number;
  /** Grows when the places of the sentences may have moved on the screen. */
  readonly layout: number;
}

export const NOTHING_READ: ReadAlong = {
  status: 'idle',
  sentences: [],
  current: -1,
  waiting: false,
  error: null,
  elapsed: 0,
  duration: 0,
  rate: 1,
  layout: 0,
};

export const useReadAlongStore = create<ReadAlong>()(() => NOTHING_READ);

/** From where the words have to be made again. */
interface ReadAlongRestart {
  /** The first sentence that is no longer what the voice knows. */
  readonly trigger: number;
  /** Whether to begin anew when that sentence is reached; otherwise when it ends. */
  readonly reach: boolean;
  readonly pos: number;
}

export const readAlong: { view: EditorView | null; restart: ReadAlongRestart | null } = { view: null, restart: null };

/** For the editor, after each change of a note. */
export function remapReadAlongAfterEdit(view: EditorView, before: Node): void {
  const { sentences, current, layout } = useReadAlongStore.getState();
  const { doc } = view.state;
  const change = view === readAlong.view && sentences.length > 0 ? documentChangeRange(before, doc) : null;
  if (!change) return;
  const { start, endA, endB } = change;
  if (endA === endB && isSameButForFolds(before, doc, start, endA)) {
    return useReadAlongStore.setState({ layout: layout + 1 });
  }

  const moved = (position: number) => {
    if (position <= start) return position;
    return position >= endA ? position + endB - endA : Math.min(position, start + Math.max(0, endB - start));
  };
  // What is typed right before a sentence doesn't belong to it.
  const isTyped = endA === start;
  const mapped = sentences.map(({ from, to }) => ({
    from: isTyped && from === start ? from + endB - start : moved(from),
    to: moved(to),
  }));
  const { restart } = readAlong;
  if (restart) readAlong.restart = { ...restart, pos: moved(restart.pos) };

  const heard = sentences[current];
  if (heard && endA > heard.from) {
    const found = sentences.findIndex(({ to }, index) => index >= current && to >= start);
    const trigger = found < 0 ? sentences.length : found;
    const isHeard = trigger === current;
    const pos = moved((isHeard ? heard.to : (sentences[trigger]?.from ?? sentences.at(-1)?.to)) ?? start);
    if (!restart || trigger < restart.trigger) readAlong.restart = { trigger, reach: !isHeard, pos };
  }
  useReadAlongStore.setState({ sentences: mapped, layout: layout + 1 });
}

/** The range that differs: from `start` to `endA` in the old document, and to `endB` in the new one. */
function documentChangeRange(
  before: Node,
  after: Node,
): { readonly start: number; readonly endA: number; readonly endB: number } | null {
  const start = before.content.findDiffStart(after.content);
  if (start === null) return null;
  const { a, b } = before.content.findDiffEnd(after.content) ?? { a: before.content.size, b: after.content.size };
  // Among equal words both searches run past each other.
  const overlap = Math.max(0, start - Math.min(a, b));
  return { start, endA: a + overlap, endB: b + overlap };
}

const FOLD_ATTRIBUTES = new Set(['collapsed', 'foldSize', 'id']);

function isSameButForFolds(before: Node, after: Node, from: number, to: number): boolean {
  const [one, two] = [before, after].map((document) => {
    const nodes: string[] = [];
    document.nodesBetween(from, to, (node) => {
      const attributes = Object.entries(node.attrs).filter(([name]) => !FOLD_ATTRIBUTES.has(name));
      nodes.push(JSON.stringify([node.type.name, node.text, attributes]));
    });
    return nodes.join('\n');
  });
  return one === two;
}
