/** For tests of how quiet the stores are: `listenToStores()` in a page gives the names of those that tell their listeners something. */
import { useAuthStore } from '@/foundation/account/auth-store';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { useUiStore } from '@/foundation/screens/ui-store';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { useDocumentsStore } from '@/workspace/notes/documents-store';

declare global {
  interface Window {
    listenToStores(): readonly string[];
  }
}

const STORES = { useDocumentsStore, useUiStore, useNotificationsStore, useSettingsStore, useAuthStore };

window.listenToStores = () => {
  const told: string[] = [];
  for (const [name, store] of Object.entries(STORES)) store.subscribe(() => told.push(name));
  return told;
};
