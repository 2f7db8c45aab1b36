/** Opens the workbench as a window of the app: the host first, because some modules look for it only while they load. */
import { createRoot } from 'react-dom/client';
import { hostBridge } from './host';
import '@/ui/kit.css';
import './workbench.css';

if (hostBridge) Object.assign(window, { quenvarlis: hostBridge });

const [{ startWindow }, { Workbench }, { greetPerson }] = await Promise.all([
  import('@/window/start-list'),
  import('./Workbench'),
  import('./person'),
]);
await startWindow();
await greetPerson();

const root = document.getElementById('workbench');
if (root) createRoot(root).render(<Workbench />);
