/** Starts the workbench as a window of the app starts: host, settings and language first, then the sign-in. */
import { createRoot } from 'react-dom/client';
import { hostBridge } from './host';
import '@/ui/kit.css';
import './workbench.css';

if (hostBridge) Object.assign(window, { quenvarlis: hostBridge });

const [
  { useSettingsStore },
  { prepareUiLocale },
  { startUiLocaleSync },
  { startSignIn },
  { Workbench },
  { useModulesStore },
  { storeBeforeClosing },
] = await Promise.all([
  import('@/foundation/settings/settings-store'),
  import('@/foundation/i18n/initial-language'),
  import('@/foundation/i18n/locale-sync'),
  import('@/foundation/account/wiring'),
  import('./Workbench'),
  import('@/foundation/screens/modules-store'),
  import('@/window/close-list'),
  // Each sign-in takes over what other devices changed.
  import('@/workspace/preferences/cloud-preferences'),
  // Links lead to flows and tasks on every page.
  import('@/workspace/crm/flow-places'),
  import('@/workspace/tasks/task-places'),
]);

void useSettingsStore.getState().load();
useModulesStore.getState().load();
await prepareUiLocale();
startUiLocaleSync();
startSignIn();
storeBeforeClosing();

const root = document.getElementById('workbench');
if (root) createRoot(root).render(<Workbench />);
