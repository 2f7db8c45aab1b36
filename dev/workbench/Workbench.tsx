/** The page on which features without a screen of their own can be tried: a list of pages, who is signed in, and a host. */
import { Suspense, useSyncExternalStore } from 'react';
import { useAuthStore } from '@/foundation/account/auth-store';
import { backendDeploymentUrl } from '@/foundation/cloud/backend/deployment-url';
import { Checkbox, Radio } from '@/ui/Choice';
import { MotionProvider } from '@/ui/motion/MotionProvider';
import { CaptureQuestions } from './CaptureQuestions';
import { Hint } from './Hint';
import { host, switchHost } from './host';
import { PAGES } from './pages';
import { PEOPLE, signInAs } from './person';
import { UndoNotices } from './UndoNotices';
import './listen-to-stores';
import './shell';

export function Workbench() {
  const hash = useSyncExternalStore(onHashChange, () => decodeURIComponent(location.hash.slice(1)));
  const name = Object.hasOwn(PAGES, hash) ? hash : Object.keys(PAGES)[0];
  const Page = PAGES[name ?? ''];
  return (
    <MotionProvider>
      <nav>
        <h1>Workbench</h1>
        <ul>
          {Object.keys(PAGES).map((page) => (
            <li key={page}>
              <a href={`#${page}`} aria-current={page === name ? 'page' : undefined}>
                {page}
              </a>
            </li>
          ))}
        </ul>
        <PersonSwitch />
        <Checkbox label="Desktop host" checked={host !== undefined} onChange={switchHost} />
      </nav>
      <main>
        <CaptureQuestions />
        <Suspense>{Page && <Page />}</Suspense>
        <Hint />
        <UndoNotices />
      </main>
    </MotionProvider>
  );
}

function PersonSwitch() {
  const email = useAuthStore(({ user }) => user?.email);
  return (
    <fieldset>
      <legend>Signed in</legend>
      {Object.entries(PEOPLE).map(([name, address]) => (
        <Radio
          key={name}
          name="person"
          label={name}
          checked={address === email}
          disabled={!backendDeploymentUrl()}
          onChange={() => void signInAs(address)}
        />
      ))}
    </fieldset>
  );
}

function onHashChange(listener: () => void): () => void {
  window.addEventListener('hashchange', listener);
  return () => window.removeEventListener('hashchange', listener);
}
