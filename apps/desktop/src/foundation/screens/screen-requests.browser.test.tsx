/*
 * Checks that requests wait for their screen, reach it as one and are handed over once.
 * `flushSync` finishes each render and its effects before the next expectation.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { type ScreenRequest, useScreenRequest, useScreenRequestsStore } from './screen-requests';

test('a screen gets what was asked of it, once, whenever it shows', () => {
  const { request, take } = useScreenRequestsStore.getState();
  const seen: [string, ScreenRequest][] = [];
  function Tasks({ name }: { readonly name: string }) {
    useScreenRequest('tasks', (asked) => seen.push([name, asked]));
    return null;
  }
  const root = createRoot(document.createElement('div'));
  request('tasks', { filter: 'open', view: 'list' });
  request('tasks', { view: 'board' });
  request('notes', { filter: 'all' });

  flushSync(() => root.render(<Tasks name="first" />));
  expect(seen).toEqual([['first', { filter: 'open', view: 'board' }]]);

  // With nothing pending, a new render hands over nothing. The request after it goes to the
  // handler of the latest render, although the effect didn't run again for the new name.
  flushSync(() => root.render(<Tasks name="second" />));
  flushSync(() => request('tasks', { filter: 'done' }));
  expect(seen.slice(1)).toEqual([['second', { filter: 'done' }]]);

  // The component has already taken the one for `tasks`; `notes` had no screen, so its request
  // still waits.
  expect([take('tasks'), take('notes'), take('notes')]).toEqual([null, { filter: 'all' }, null]);
});
