/**
 * One drawing as it is drawn: opens or restores it, hands each change to the journal, and walks through its steps. While an
 * error shows nothing more is taken, for a later change would follow on one that is missing.
 */
import type { DrawingElement, DrawingJournalSession, DrawingPatch, DrawingScene } from '@host-shared/drawing';
import { CaptureUpdateAction } from '@excalidraw/excalidraw';
import type { ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { plainText } from '@/foundation/failures/technical-text';
import { classifyDrawingError } from '@/text/images/drawing-error';
import type { DrawingContext } from './drawing-context';
import {
  drawingPalette,
  ensureDrawingFont,
  isEmptyDrawing,
  readDrawingPng,
  sceneFromImage,
  whiteboardElements,
} from './drawing-engine';
import { type DrawingHistory, historyOf, isSameElement, moveInHistory, pushScene } from './drawing-history';
import { callDrawingStore, DrawingJournal, findDrawingSession } from './drawing-journal';
import { ANNOTATED_TYPES, fetchDrawingSource } from './drawing-source';
import { type DrawingAnchor, setDrawingAnchor } from './drawing-anchor';
import { drawingTargetAt, findDrawingTarget } from './drawing-target';

export interface DrawingSession {
  /** Null until the drawing is open. */
  readonly journal: DrawingJournal | null;
  /** The drawing was begun before, and goes on. */
  readonly recovered: boolean;
  readonly api: ExcalidrawImperativeAPI | null;
  /** Changes wait for the store. */
  readonly pending: boolean;
  readonly empty: boolean;
  /** Of the last failure; empty for none. */
  readonly error: string;
  readonly errorCode: ReturnType<typeof classifyDrawingError>;
  readonly canUndo: boolean;
  readonly canRedo: boolean;

  open(signal: AbortSignal): Promise<void>;
  setApi(api: ExcalidrawImperativeAPI): void;
  /** Takes what the whiteboard shows now. `isStepDone` tells that the person has finished a stroke, or anything like it. */
  change(elements: readonly DrawingElement[], isStepDone: boolean): void;
  undo(): void;
  redo(): void;
  /** Ends the step and answers the scene, which stays as it is whatever is drawn on. */
  settle(): DrawingScene;
  /** Resolves when the store has everything. */
  flush(): Promise<void>;
  /** Goes on after a failure, with what is on the screen. */
  retry(): Promise<void>;
  report(error: unknown): void;
  clearError(): void;
}

const STORE_DELAY_MS = 80;
const NOTHING: DrawingScene = { elements: [], background: '' };

export function createDrawingSession(context: DrawingContext): StoreApi<DrawingSession> {
  /** What the screen shows; its elements are the whiteboard's own, and change in place. */
  let scene = NOTHING;
  const notice = noticeChanges();
  let history: DrawingHistory = { scenes: [], index: 0 };
  /** Something has changed since the last step. */
  let isDirty = false;
  /** The step is done, but not stored yet. */
  let isStepDone = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  /** The last change that the store holds as part of a whole scene. */
  let checkpoint = 0;

  return createStore<DrawingSession>()((setState, get) => {
    /** The screen draws itself anew with each change of the state, and strokes change much that it doesn't show. */
    const set = (changes: Partial<DrawingSession>) => {
      const before: Partial<Record<string, unknown>> = { ...get() };
      if (Object.entries(changes).some(([name, value]) => before[name] !== value)) setState(changes);
    };

    const showHistory = (next: DrawingHistory) => {
      history = next;
      set({ canUndo: next.index > 0, canRedo: next.index < next.scenes.length - 1 });
    };

    const store = (journal: DrawingJournal) => {
      clearTimeout(timer);
      timer = undefined;
      journal.append(scene, isStepDone);
      if (isStepDone) {
        showHistory(pushScene(history, journal.scene));
        isDirty = false;
      }
      isStepDone = false;
    };

    /** The journal, while changes are taken. */
    const openJournal = () => (get().error === '' ? get().journal : null);

    const move = (direction: NonNullable<DrawingPatch['history']>) => {
      const { api, settle, report } = get();
      const journal = openJournal();
      if (!journal || !api) return;
      try {
        settle();
        const moved = moveInHistory(history, direction);
        const next = moved?.scenes[moved.index];
        if (!moved || !next) return;
        journal.append(next, true, direction);
        showHistory(moved);
        scene = next;
        notice(next.elements);
        set({ empty: isEmptyDrawing(next) });
        show(api, next);
      } catch (failure) {
        report(failure);
      }
    };

    return {
      journal: null,
      recovered: false,
      api: null,
      pending: false,
      empty: true,
      error: '',
      errorCode: 'other',
      canUndo: false,
      canRedo: false,

      open: async (signal) => {
        try {
          const session = await openSession(context, signal);
          const anchor = await anchorOf(context, session);
          if (signal.aborted) return;
          setDrawingAnchor(context.view, anchor);
          const journal = new DrawingJournal(session, (isPending, failure) => {
            set({ pending: isPending || timer !== undefined });
            if (failure !== undefined) get().report(failure);
          });
          scene = session.scene;
          notice(scene.elements);
          showHistory(historyOf(session));
          set({ journal, recovered: session.records.length > 0, empty: isEmptyDrawing(scene) });
        } catch (failure) {
          if (!signal.aborted) get().report(failure);
        }
      },

      setApi: (api) => set({ api }),

      change: (elements, isDone) => {
        const journal = openJournal();
        if (!journal) return;
        if (!notice(elements) && !(isDone && isDirty && !isStepDone)) return;
        try {
          // Whoever draws fast begins the next stroke before the last one is stored. Each is a step of its own.
          if (isStepDone && !isDone) store(journal);
          scene = { ...scene, elements };
          isDirty = true;
          isStepDone ||= isDone;
          timer ??= setTimeout(() => {
            try {
              store(journal);
            } catch (failure) {
              get().report(failure);
            }
          }, STORE_DELAY_MS);
          set({ pending: true, empty: isEmptyDrawing(scene) });
        } catch (failure) {
          get().report(failure);
        }
      },

      undo: () => move('undo'),
      redo: () => move('redo'),

      settle: () => {
        const { journal } = get();
        if (!journal) return scene;
        if (isDirty) {
          isStepDone = true;
          store(journal);
        }
        return journal.scene;
      },

      flush: async () => {
        const { journal, settle } = get();
        if (!journal) return;
        settle();
        await journal.flush();
        const { seq, queue } = journal.session;
        if (seq === checkpoint || queue?.status === 'confirmed') return;
        await journal.checkpoint();
        checkpoint = seq;
      },

      retry: async () => {
        const { journal, clearError } = get();
        if (!journal) return;
        clearTimeout(timer);
        timer = undefined;
        await journal.retry(scene);
        showHistory(pushScene(history, journal.scene));
        isDirty = false;
        isStepDone = false;
        clearError();
      },

      report: (failure) =>
        set({ error: plainText(failure) || String(failure), errorCode: classifyDrawingError(failure) }),
      clearError: () => set({ error: '', errorCode: 'other' }),
    };
  });
}

async function openSession(context: DrawingContext, signal: AbortSignal): Promise<DrawingJournalSession> {
  const { owner, source, pos, view } = context;
  await ensureDrawingFont();
  const target = await drawingTargetAt(view.state.doc, pos, source);
  const found = await findDrawingSession(owner, source);
  // Where nothing was drawn yet, the drawing begins now.
  if (found) return found.records.length > 0 ? found : { ...found, target };
  const scene = await startingScene(context, signal);
  return callDrawingStore({ kind: 'open', owner, target, scene });
}

async function startingScene(context: DrawingContext, signal: AbortSignal): Promise<DrawingScene> {
  const { source, annotate } = context;
  if (source === null) return { elements: [], background: drawingPalette().paper };
  const bytes = await fetchDrawingSource(context, source, signal, annotate ? ANNOTATED_TYPES : undefined);
  return annotate ? sceneFromImage(bytes) : readDrawingPng(new Blob([bytes]));
}

/** A picture is replaced where it stands now. A new drawing goes where it was begun, however the note has changed since. */
async function anchorOf(
  { view, source, pos }: DrawingContext,
  { target, records: [first] }: DrawingJournalSession,
): Promise<DrawingAnchor> {
  if (source !== null || !first) return { pos, source, missing: false };
  const found = await findDrawingTarget(view.state.doc, first.target ?? target);
  return { pos: found ?? 0, source, missing: found === null };
}

/** Elements that stay the same keep their objects, and with them what the whiteboard has drawn of them. */
function show(api: ExcalidrawImperativeAPI, { elements }: DrawingScene): void {
  const shown = new Map(api.getSceneElementsIncludingDeleted().map((element) => [element.id, element]));
  const next = whiteboardElements(elements).map((element) => {
    const twin = shown.get(element.id);
    return twin && isSameElement(twin, element) ? twin : structuredClone(element);
  });
  api.updateScene({ elements: next, captureUpdate: CaptureUpdateAction.NEVER });
}

/**
 * Answers whether elements have changed since the last call. The whiteboard asks with each move of a finger and changes elements
 * in place, so their versions are noted.
 */
function noticeChanges(): (elements: readonly DrawingElement[]) => boolean {
  const seen: Pick<DrawingElement, 'id' | 'version'>[] = [];
  return (elements) => {
    let hasChanged = seen.length !== elements.length;
    seen.length = elements.length;
    elements.forEach(({ id, version }, index) => {
      if (seen[index]?.id === id && seen[index].version === version) return;
      seen[index] = { id, version };
      hasChanged = true;
    });
    return hasChanged;
  };
}
