/** Measures, while the person pauses, the sections whose text waits for a verdict, in slices that no key stroke notices. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { advanceUntil, type Resumable } from '@/domain/resumable';
import { COMPOSITION_CHECK_MS } from '../upkeep-plugin';
import { isSameText, type LinkMeasurement, measureTranscriptLink, type SectionLink } from './link-measurement';

const LINK_RULE_SLICE_BUDGET_MS = 6;
const LINK_RULE_EDIT_DELAY_MS = 300;

interface Task {
  readonly link: SectionLink;
  readonly readyAt: number;
  readonly measurement: Resumable<LinkMeasurement>;
}

/** `deliver` gets the verdicts, never while a word is composed. */
export function linkMeasurer(view: EditorView, deliver: (results: readonly LinkMeasurement[]) => void) {
  let tasks: readonly Task[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;

  const schedule = () => {
    clearTimeout(timer);
    const readyAt = Math.min(...tasks.map((task) => task.readyAt));
    if (tasks.length > 0) timer = setTimeout(runSlice, readyAt - performance.now());
  };

  const runSlice = () => {
    if (view.composing) {
      timer = setTimeout(runSlice, COMPOSITION_CHECK_MS);
      return;
    }
    const start = performance.now();
    const results: LinkMeasurement[] = [];
    for (const task of tasks.filter(({ readyAt }) => readyAt <= start)) {
      const result = advanceUntil(task.measurement, start + LINK_RULE_SLICE_BUDGET_MS);
      if (!result) break;
      results.push(result);
      tasks = tasks.filter((other) => other !== task);
    }
    if (results.length > 0) deliver(results);
    schedule();
  };

  return {
    /** Takes all that wait now. The measurement of a text that already waited goes on. */
    follow(links: ReadonlyMap<number, SectionLink>): void {
      const now = performance.now();
      tasks = Array.from(links.values())
        .filter(({ pending }) => pending)
        .map((link) => tasks.find((task) => isSameText(task.link.node, link.node)) ?? newTask(link, now));
      schedule();
    },
    stop(): void {
      tasks = [];
      clearTimeout(timer);
    },
  };
}

function newTask(link: SectionLink, now: number): Task {
  const readyAt = link.edited ? now + LINK_RULE_EDIT_DELAY_MS : now;
  return { link, readyAt, measurement: measureTranscriptLink(link.node, link) };
}
