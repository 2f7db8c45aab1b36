import { afterEach, expect, test, vi } from 'vitest';
import { openWindow } from '@dev/testing/window';
import type * as Account from '@/foundation/account/account-session';
import type * as History from './clipboard-history';

const MODULES = {
  account: 'apps/desktop/src/foundation/account/account-session.ts',
  history: 'apps/desktop/src/workspace/clipboard-history/clipboard-history.ts',
};

/** What lies on the system's clipboard. */
let clipboard = 'before';
const host = { readClipboard: async () => clipboard };

/** Opens the app, which forgets what it has seen on the clipboard. */
async function start() {
  document.body.replaceChildren();
  const { account, history } = await openWindow<{ account: typeof Account; history: typeof History }>(MODULES, (page) =>
    Object.assign(page, { quenvarlis: host }),
  );
  await account.setAccountSession({ ownerId: 'ana', token: 'a' });
  const store = history.useClipboardHistoryStore.getState;
  let stop = () => {};
  return {
    store,
    texts: () => store().entries.map(({ text }) => text),
    /** The first look of each polling comes at once. */
    async look(text = clipboard) {
      stop();
      clipboard = text;
      stop = store().startPolling();
      await vi.waitFor(() => expect(store().lastSystemText).toBe(text));
    },
  };
}

afterEach(() => document.body.replaceChildren());

test('a removed text doesn’t come back with the next start; one that was copied while the app was closed comes', async () => {
  const first = await start();
  await first.look();
  await first.look('password');
  await vi.waitFor(() => expect(first.texts()).toEqual(['password']));
  first.store().remove(first.store().entries[0]?.id ?? '');

  const second = await start();
  await second.look();
  await second.look('letter');
  await vi.waitFor(() => expect(second.texts()).toEqual(['letter']));

  clipboard = 'copied while closed';
  const third = await start();
  await third.look();
  await vi.waitFor(() => expect(third.texts()).toEqual(['copied while closed', 'letter']));
  third.store().clear();
  const fourth = await start();
  await fourth.look();
  await fourth.look('plan');
  await vi.waitFor(() => expect(fourth.texts()).toEqual(['plan']));
});
