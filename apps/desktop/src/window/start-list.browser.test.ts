import { afterEach, expect, test } from 'vitest';
import { openWindow } from '@dev/testing/window';
import type * as Links from '@/editor/plugins/wiki/wiki-services';
import type * as Account from '@/foundation/account/account-session';
import type * as Notices from '@/foundation/failures/notifications';
import type * as Processes from '@/workspace/processes/processes-store';
import type * as StartList from './start-list';

const PATHS = {
  account: 'apps/desktop/src/foundation/account/account-session.ts',
  notices: 'apps/desktop/src/foundation/failures/notifications.ts',
  links: 'apps/desktop/src/editor/plugins/wiki/wiki-services.ts',
  processes: 'apps/desktop/src/workspace/processes/processes-store.ts',
};

interface Modules {
  readonly account: typeof Account;
  readonly notices: typeof Notices;
  readonly links: typeof Links;
  readonly processes: typeof Processes;
}

afterEach(() => document.body.replaceChildren());

test('what can’t be started keeps nothing else from it, and a window that is closed stores what waited', async () => {
  const onChanged = () => {
    throw new Error('This shell knows no vaults');
  };
  const first = await openWindow<Modules & { readonly start: typeof StartList }>(
    { ...PATHS, start: 'apps/desktop/src/window/start-list.ts' },
    (page) => Object.assign(page, { quenvarlis: { vault: { onChanged } } }),
  );
  await first.start.startWindow();
  const { items } = first.notices.useNotificationsStore.getState();
  expect(items.map(({ context }) => context)).toContain('window.start');
  expect(first.links.useWikiServices.getState().wikiSearchProvider).toBeDefined();

  await first.account.setAccountSession({ ownerId: 'ana', token: 'a' });
  const { start, setProgress } = first.processes.useProcessesStore.getState();
  const id = start({ type: 'ai_edit', title: 'Shorten', stageLabelKey: '', total: 10 });
  setProgress(id, 7);
  first.page.frameElement?.remove();

  const second = await openWindow<Modules>(PATHS);
  await second.account.setAccountSession({ ownerId: 'ana', token: 'a' });
  expect(second.processes.useProcessesStore.getState().localProcesses).toMatchObject([{ id, done: 7 }]);
});
