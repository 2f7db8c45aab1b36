import { afterEach, expect, test, vi } from 'vitest';
import { openWindow as openAnyWindow } from '@dev/testing/window';
import type * as Processes from './processes-store';

afterEach(() => document.body.replaceChildren());

const STORE = 'apps/desktop/src/workspace/processes/processes-store.ts';

async function openWindow() {
  const { page, processes } = await openAnyWindow<{ processes: typeof Processes }>({ processes: STORE });
  const store = processes.useProcessesStore.getState;
  store().switchIdentity('ana');
  const statusOf = (id: string) => store().localProcesses.find((process) => process.id === id)?.status;
  return { page, store, statusOf };
}

/** Word from another window takes long when the machine is busy. */
const soon = (assertion: () => void) => vi.waitFor(assertion, { timeout: 10_000, interval: 10 });

test('a second window lists what runs in the first, until it ends there or the first is closed', async () => {
  const bystander = await openWindow();
  const first = await openWindow();
  const dictation = first.store().start({ type: 'dictation', title: 'Memo', stageLabelKey: '' });
  const talk = first.store().start({ type: 'transcribe_file', title: 'Talk', stageLabelKey: '' });
  const second = await openWindow();
  // The first finds this list stored, and not the one in which the second gave up the two.
  const own = bystander.store().start({ type: 'ai_edit', title: 'Shorten', stageLabelKey: '' });
  const shown = () => [dictation, talk].map(second.statusOf);
  await soon(() => expect(shown()).toEqual(['running', 'running']));
  expect([dictation, talk].map(first.statusOf)).toEqual(['running', 'running']);

  first.store().complete(dictation);
  await soon(() => expect(shown()).toEqual(['completed', 'running']));
  second.store().remove(dictation);
  first.store().setStatus(talk, 'paused');
  await soon(() => expect(shown()).toEqual([undefined, 'paused']));
  first.store().setStatus(talk, 'running');
  await soon(() => expect(shown()).toEqual([undefined, 'running']));

  // Each window writes its whole list, and the last one holds the work of all.
  await soon(() => expect(bystander.statusOf(talk)).toBe('running'));
  bystander.store().complete(own);
  first.page.frameElement?.remove();
  const third = await openWindow();
  expect([own, talk].map(third.statusOf)).toEqual(['completed', 'failed']);
  await soon(() => expect(second.statusOf(talk)).toBe('failed'));
});
