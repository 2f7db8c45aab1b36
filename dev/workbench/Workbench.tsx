/**
 * The page on which the program can be tried: whole, on a desk, or each feature alone, beside a list of pages, who is signed in, and a
 * host.
 */
import { Suspense, useSyncExternalStore } from 'react';
import { Checkbox } from '@/ui/Choice';
import { MotionProvider } from '@/ui/motion/MotionProvider';
import { CaptureQuestions } from './CaptureQuestions';
import { Hint } from './Hint';
import { host, switchHost } from './host';
import { DESK, GROUPS, PAGES } from './pages';
import { PersonSwitch } from './PersonSwitch';
import { UndoNotices } from './UndoNotices';
import './listen-to-stores';
import './shell';
import { onHashChange } from './on-hash-change';

export function Workbench() {
  const hash = useSyncExternalStore(onHashChange, () => decodeURIComponent(location.hash.slice(1)));
  // The desk's address goes on with what is open there.
  const [asked = ''] = hash.split('/');
  const name = Object.hasOwn(PAGES, asked) ? asked : DESK;
  const Page = PAGES[name];
  const page = <Suspense>{Page && <Page />}</Suspense>;
  if (name === DESK) return <MotionProvider>{page}</MotionProvider>;
  return (
    <MotionProvider>
      <nav>
        <h1>Workbench</h1>
        {Object.entries(GROUPS).map(([group, pages]) => (
          <PageList key={group} label={group} pages={Object.keys(pages)} open={name} />
        ))}
        <PersonSwitch />
        <Checkbox label="Desktop host" checked={host !== undefined} onChange={switchHost} />
      </nav>
      <main>
        <CaptureQuestions />
        {page}
        <Hint />
        <UndoNotices />
      </main>
    </MotionProvider>
  );
}

interface PageListProps {
  readonly label: string;
  readonly pages: readonly string[];
  readonly open: string;
}

function PageList({ label, pages, open }: PageListProps) {
  return (
    <section>
      {label && <h2>{label}</h2>}
      <ul>
        {pages.map((page) => (
          <li key={page}>
            <a href={`#${page}`} aria-current={page === open ? 'page' : undefined}>
              {page}
            </a>
          </li>
        ))}
      </ul>
    </section>
  );
}
