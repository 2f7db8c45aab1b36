import { afterEach, expect, test } from 'vitest';
import { openWindow } from '@dev/testing/window';
import type * as Links from '@/editor/plugins/wiki/wiki-services';
import type * as Account from '@/foundation/account/account-session';
import type * as Notices from '@/foundation/failures/notifications';
import type * as Processes from '@/workspace/processes/processes-store';
import type * as StartList from './start-list';

interface Modules {
  readonly start: typeof StartList;
  readonly account: typeof Account;
  readonly notices: typeof Notices;
  readonly links: typeof Links;
  readonly processes: typeof Processes;
}

const PATHS = {
  start: 'apps/desktop/src/window/start-list.ts',
  account: 'apps/desktop/src/foundation/account/account-session.ts',
  notices: 'apps/desktop/src/foundation/failures/notifications.ts',
  links: 'apps/desktop/src/editor/plugins/wiki/wiki-services.ts',
  processes: 'apps/desktop/src/workspace/processes/processes-store.ts',
};

async function startedWindow(host?: object) {
  const modules = await openWindow<Modules>(PATHS, (page) => Object.assign(page, { quenvarlis: host }));
  await modules.start.startWindow();
  await modules.account.setAccountSession({ ownerId: 'ana', token: 'a' });
  return { ...modules, processes: modules.processes.useProcessesStore.getState };
}

afterEach(() => document.body.replaceChildren());

test('what can’t be started keeps nothing else from it, and a window that is closed stores what waited', async () => {
  const onChanged = () => {
    throw new Error('This shell knows no vaults');
  };
  const first = await startedWindow({ vault: { onChanged } });
  const { items } = first.notices.useNotificationsStore.getState();
  expect(items.map(({ context }) => context)).toContain('window.start');
  expect(first.links.useWikiServices.getState().wikiSearchProvider).toBeDefined();
  const id = first.processes().start({ type: 'ai_edit', title: 'Shorten', stageLabelKey: '', total: 10 });
  first.processes().setProgress(id, 7);
  first.page.frameElement?.remove();

  const second = await startedWindow();
  expect(second.processes().localProcesses).toMatchObject([{ id, done: 7 }]);
});
