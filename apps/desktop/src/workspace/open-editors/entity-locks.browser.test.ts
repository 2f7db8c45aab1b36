/*
 * Runs the queues and locks of entities against editors opened for the test. Most tests hold a
 * piece of work open with `step`, look at what waits or is refused meanwhile, and then end it. The
 * queues outlive a single test, so work that holds one has to finish or let go before the next
 * test can use the same targets.
 */
import { expect, test, vi } from 'vitest';
import { openEditor } from '@dev/testing/open-editor';
import { randomFrom } from '@dev/testing/random';
import {
  addToOpenEditor,
  AssistantEntityConflictError,
  AssistantEntityLockReleasedError,
  holdEntityLock,
  serializeEntityWork,
  withEntityLock,
  withHeldEditors,
} from './entity-locks';
import { noteTarget } from './open-editors';

const [a, b, c] = ['a', 'b', 'c'].map(noteTarget) as [Target, Target, Target];
type Target = ReturnType<typeof noteTarget>;

/**
 * A promise that the test ends by hand, so that work lasts exactly until `end` is called.
 */
function step() {
  let end: () => void = () => undefined;
  const ended = new Promise<void>((resolve) => (end = resolve));
  return { ended, end };
}

test('work on one thing runs in its order, other work at once, and nothing waits in a circle', async () => {
  const random = randomFrom(7);
  const running = new Set<Target>();
  const works = Array.from({ length: 200 }, async () => {
    // A random choice in a random order, possibly empty. Two works may name the same targets the
    // other way round, which would lock them up if the queues were taken in the order given.
    const targets = [a, b, c].filter(() => random(2) === 0).toSorted(() => random(3) - 1);
    const fails = random(5) === 0;
    const work = serializeEntityWork(targets, async () => {
      for (const target of targets) {
        expect(running.has(target)).toBe(false);
        running.add(target);
      }
      // Gives up to three turns to the other works, so that an overlap would show in `running`.
      for (let waits = random(4); waits > 0; waits -= 1) await Promise.resolve();
      for (const target of targets) running.delete(target);
      if (fails) throw new Error('This one fails');
    });
    // A failure has to reach its own caller and nobody else: the work queued behind it still runs.
    // An overlap shows here too, as a rejection that wasn't planned.
    await expect(
      work.then(
        () => false,
        () => true,
      ),
    ).resolves.toBe(fails);
  });
  await Promise.all(works);
});

test('words that come by themselves wait until their editor shows what was changed, and for none that was closed', async () => {
  const view = { editable: false, dom: document.body.appendChild(document.createElement('div')) };
  const change = step();
  const changing = withEntityLock([a], () => change.ended);
  // Whether it has to wait for the editor is noted at this call, while the view is still
  // read-only; the work itself queues behind the change.
  const isShown = addToOpenEditor(a, view, async () => view.editable);
  change.end();
  await changing;
  // The page draws it a moment later.
  setTimeout(() => (view.editable = true), 20);
  expect(await isShown).toBe(true);

  view.editable = false;
  view.dom.remove();
  const closedAt = Date.now();
  // A view that has left the page counts as closed. Waiting for it to become editable would take
  // up to 5 seconds.
  expect((await addToOpenEditor(a, view, async () => Date.now())) - closedAt).toBeLessThan(1000);
});

test('nothing is written where somebody began to write while it waited, and the next one runs', async () => {
  const editor = openEditor(a);
  const first = step();
  const order: string[] = [];
  const writes = [
    withEntityLock([a], async () => {
      await first.ended;
      order.push('first');
    }),
    withEntityLock([a, b], async () => void order.push('second')),
  ];
  const settled = Promise.allSettled(writes);
  await withEntityLock([c], async () => void order.push('elsewhere'));
  // The second write passed its first check while the editor was clean and now waits for `a`. It
  // is checked again when its turn comes, and fails there; the call below is refused before it
  // queues at all.
  editor.dirty = true;
  await expect(withEntityLock([a], async () => undefined)).rejects.toThrow(AssistantEntityConflictError);
  first.end();
  const [, second] = await settled;
  expect(second).toMatchObject({ reason: expect.any(AssistantEntityConflictError) as Error });
  editor.dirty = false;
  await withEntityLock([a], async () => void order.push('third'));
  expect(order).toEqual(['elsewhere', 'first', 'third']);
});

test('an editor is free again once the last who holds it lets go, also one that was opened meanwhile', async () => {
  const open = openEditor(a);
  const [move, write] = [step(), step()];
  const moving = withHeldEditors(a, async () => {
    await move.ended;
    throw new Error('The move failed');
  });
  const writing = withEntityLock([a], () => write.ended);
  // Opened while the move holds the note, so it has to be held from the start.
  const late = openEditor(a);
  expect([open.pending, late.pending]).toEqual([true, true]);
  move.end();
  await expect(moving).rejects.toThrow('The move failed');
  // The write takes its hold only after the failed move has left the queue, so the editors may be
  // free for a moment in between.
  await vi.waitFor(() => expect([open.pending, late.pending]).toEqual([true, true]));
  write.end();
  await writing;
  expect([open.pending, late.pending]).toEqual([false, false]);
});

test.each(['user', 'offline', 'cancelled'])('what is held for long lets go: %s', async (release) => {
  const editor = openEditor(a);
  const [work, cancel] = [step(), new AbortController()];
  const held = holdEntityLock([a, b], () => work.ended, { reason: 'combine', signal: cancel.signal });
  const released = expect(held).rejects.toMatchObject({ name: AssistantEntityLockReleasedError.name, release });
  // The hold begins after both listeners are in place, so once its reason is seen, none of the
  // three ways to let go can be missed.
  await vi.waitFor(() => expect(editor.info?.reason).toBe('combine'));
  if (release === 'user') editor.info?.release();
  if (release === 'offline') window.dispatchEvent(new Event('offline'));
  if (release === 'cancelled') cancel.abort();
  await released;
  expect(editor.pending).toBe(false);
  // The work goes on, and nobody waits for it.
  expect(await withEntityLock([b, a], async () => 'written')).toBe('written');
  work.end();
});
