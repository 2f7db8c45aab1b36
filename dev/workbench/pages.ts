/** The pages of the workbench. A new one is a module in `pages` that exports its component, and a line here. */
import { type ComponentType, lazy } from 'react';

export const PAGES: Readonly<Record<string, ComponentType>> = {
  'UI kit': lazy(() => import('./pages/kit')),
  Notes: lazy(() => import('./pages/notes')),
  Folders: lazy(() => import('./pages/folders')),
  Flows: lazy(() => import('./pages/flows')),
  Note: lazy(() => import('./pages/note')),
  Tasks: lazy(() => import('./pages/tasks')),
  Review: lazy(() => import('./pages/review')),
  Actions: lazy(() => import('./pages/actions')),
  'Bar of a note': lazy(() => import('./pages/bar')),
  Processes: lazy(() => import('./pages/processes')),
  Recordings: lazy(() => import('./pages/recordings')),
  Clipboard: lazy(() => import('./pages/clipboard')),
  Transcript: lazy(() => import('./pages/transcript')),
  Formulas: lazy(() => import('./pages/formulas')),
  Guide: lazy(() => import('./pages/guide')),
  Places: lazy(() => import('./pages/places')),
  Preferences: lazy(() => import('./pages/preferences')),
  Settings: lazy(() => import('./pages/settings')),
  Texts: lazy(() => import('./pages/texts')),
  'Numbers and times': lazy(() => import('./pages/numbers')),
  Failures: lazy(() => import('./pages/failures')),
  'Text in pictures': lazy(() => import('./pages/pictures')),
  Account: lazy(() => import('./pages/account')),
  Host: lazy(() => import('./pages/host')),
};
