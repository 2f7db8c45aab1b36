/** The page on which features without a screen of their own can be tried: a list of pages, who is signed in, and a host. */
import { Suspense, useState, useSyncExternalStore } from 'react';
import { host, switchHost } from './host';
import { PAGES } from './pages';
import { PEOPLE, chosenPerson, signInAs } from './person';

export function Workbench() {
  const hash = useSyncExternalStore(onHashChange, () => decodeURIComponent(location.hash.slice(1)));
  const name = Object.hasOwn(PAGES, hash) ? hash : Object.keys(PAGES)[0];
  const Page = PAGES[name ?? ''];
  return (
    <>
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
        <label>
          <input type="checkbox" checked={host !== undefined} onChange={(event) => switchHost(event.target.checked)} />
          Desktop host
        </label>
      </nav>
      <main>
        <Suspense>{Page && <Page />}</Suspense>
      </main>
    </>
  );
}

function PersonSwitch() {
  const [person, setPerson] = useState(chosenPerson);
  const choose = (name: string) => {
    setPerson(name);
    void signInAs(name);
  };
  return (
    <fieldset>
      <legend>Signed in</legend>
      {PEOPLE.map((name) => (
        <label key={name}>
          <input type="radio" name="person" checked={name === person} onChange={() => choose(name)} />
          {name}
        </label>
      ))}
    </fieldset>
  );
}

function onHashChange(listener: () => void): () => void {
  window.addEventListener('hashchange', listener);
  return () => window.removeEventListener('hashchange', listener);
}
