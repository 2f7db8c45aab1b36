/**
 * Lets changes from outside the editors happen one after another, and never where somebody is writing. Each note, task and card has a
 * queue of its own; who needs several takes them in one order, so that no two wait for each other.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { waitWhile } from '@/foundation/failures/abort';
import { translateNow } from '@/workspace/translate';
import {
  editorsOf,
  entityKey,
  type EntityTarget,
  type ExternalMutation,
  holdEditors,
  whenEditorsSaved,
  withReadOnlyEditors,
} from './open-editors';

/** Somebody is writing there, so nothing was changed. */
export class AssistantEntityConflictError extends Error {
  override readonly name = 'AssistantEntityConflictError';

  constructor() {
    super(translateNow('assistantText.entityConflict'));
  }
}

export type LockRelease = 'cancelled' | 'offline' | 'user';

/** What held the lock goes on, and nobody knows yet how it ends. */
export class AssistantEntityLockReleasedError extends Error {
  override readonly name = 'AssistantEntityLockReleasedError';

  constructor(readonly release: LockRelease) {
    super(
      `The notes were freed before the action finished (${release}). It keeps running and its result is not confirmed yet.`,
    );
  }
}

type Targets = readonly EntityTarget[];

/** Fails with an `AssistantEntityConflictError` where an open editor has words that aren't saved. */
export async function withEntityLock<Result>(targets: Targets, run: () => Promise<Result>): Promise<Result> {
  refuseWhereWritten(targets);
  return serializeEntityWork(targets, async () => {
    refuseWhereWritten(targets);
    const hold = holdEditors(targets.flatMap(editorsOf), targets);
    try {
      return await run();
    } finally {
      hold.letGo();
    }
  });
}

interface HeldLock extends Pick<ExternalMutation, 'reason'> {
  readonly signal?: AbortSignal;
}

/**
 * The same for what may take long: the person can have the editors back before it ends, and they come back by themselves when the
 * line is lost.
 */
export async function holdEntityLock<Result>(
  targets: Targets,
  run: () => Promise<Result>,
  { reason, signal }: HeldLock,
): Promise<Result> {
  refuseWhereWritten(targets);
  return serializeEntityWork(targets, async () => {
    if (signal?.aborted) throw new AssistantEntityLockReleasedError('cancelled');
    refuseWhereWritten(targets);
    let end: (released: AssistantEntityLockReleasedError) => void = () => undefined;
    const released = new Promise<never>((_, reject) => {
      end = reject;
    });
    const release = (by: LockRelease) => () => end(new AssistantEntityLockReleasedError(by));
    const [cancel, loseLine] = [release('cancelled'), release('offline')];
    signal?.addEventListener('abort', cancel);
    window.addEventListener('offline', loseLine);
    const hold = holdEditors(targets.flatMap(editorsOf), targets, { reason, release: release('user') });
    try {
      return await Promise.race([run(), released]);
    } finally {
      signal?.removeEventListener('abort', cancel);
      window.removeEventListener('offline', loseLine);
      hold.letGo();
    }
  });
}

/** For what takes a note elsewhere, with all that somebody wrote: that is saved before. */
export function withHeldEditors<Result>(target: EntityTarget, run: () => Promise<Result>): Promise<Result> {
  return serializeEntityWork([target], () =>
    withReadOnlyEditors(target, async () => {
      await whenEditorsSaved(target);
      return run();
    }),
  );
}

const SHOWN_WITHIN_MS = 5000;

/**
 * For words that come into an open editor by themselves, as those of a recording do: once it shows what is being changed there from
 * outside.
 */
export function addToOpenEditor<Result>(
  target: EntityTarget,
  editor: Pick<EditorView, 'editable' | 'dom'>,
  run: () => Promise<Result>,
): Promise<Result> {
  // One that was closed shows nothing any more.
  const isWaiting = () => !editor.editable && editor.dom.isConnected;
  const isHeld = isWaiting();
  return serializeEntityWork([target], async () => {
    if (isHeld) {
      await waitWhile(isWaiting, SHOWN_WITHIN_MS);
      await whenEditorsSaved(target);
    }
    return run();
  });
}

function refuseWhereWritten(targets: Targets): void {
  if (targets.flatMap(editorsOf).some((editor) => editor.isDirty())) throw new AssistantEntityConflictError();
}

// The queues

/** Ends with the last work that was asked for. */
const lastWork = new Map<string, Promise<unknown>>();

/** For what takes no words away, whoever is writing. */
export function serializeEntityWork<Result>(targets: Targets, run: () => Promise<Result>): Promise<Result> {
  const keys = [...new Set(targets.filter(({ id }) => id !== '').map(entityKey))].toSorted();
  return keys.reduceRight((next, key) => () => inTurn(key, next), run)();
}

async function inTurn<Result>(key: string, run: () => Promise<Result>): Promise<Result> {
  const before = lastWork.get(key);
  const working = before ? before.then(run, run) : run();
  lastWork.set(key, working);
  try {
    return await working;
  } finally {
    if (lastWork.get(key) === working) lastWork.delete(key);
  }
}
