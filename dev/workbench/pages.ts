/** The pages of the workbench. A new one is a module in `pages` that exports its component, and a line in its group. */
import { type ComponentType, lazy } from 'react';

/**
 * From the name of a page to its component.
 */
type Pages = Readonly<Record<string, ComponentType>>;

/** The whole program comes first, then its pieces, each alone. */
export const DESK = 'Desk';

/**
 * Each import runs when its page is first rendered, so a page costs nothing until then, needs a
 * Suspense boundary above it and must be the default export of its module. The names are more than
 * labels: other modules write some of them into the address, such as "Notes", "Folders", "Places"
 * and "Assistant", so renaming one here means changing it there too.
 */
export const GROUPS: Readonly<Record<string, Pages>> = {
  '': { [DESK]: lazy(() => import('./desk/Desk')) },
  Write: {
    Notes: lazy(() => import('./pages/notes')),
    Note: lazy(() => import('./pages/note')),
    'Bar of a note': lazy(() => import('./pages/bar')),
    Review: lazy(() => import('./pages/review')),
    Formulas: lazy(() => import('./pages/formulas')),
    Transcript: lazy(() => import('./pages/transcript')),
    'Work in a note': lazy(() => import('./pages/work-in-note')),
    Clipboard: lazy(() => import('./pages/clipboard')),
  },
  Keep: {
    Folders: lazy(() => import('./pages/folders')),
    Tasks: lazy(() => import('./pages/tasks')),
    Flows: lazy(() => import('./pages/flows')),
    Places: lazy(() => import('./pages/places')),
    Processes: lazy(() => import('./pages/processes')),
    'Text in pictures': lazy(() => import('./pages/pictures')),
  },
  Speak: {
    Dictation: lazy(() => import('./pages/dictation')),
    Meeting: lazy(() => import('./pages/meeting')),
    Recordings: lazy(() => import('./pages/recordings')),
    Microphones: lazy(() => import('./pages/microphones')),
    Inputs: lazy(() => import('./pages/inputs')),
    'Sound of a call': lazy(() => import('./pages/call-sound')),
  },
  Ask: {
    Assistant: lazy(() => import('./pages/assistant')),
    Actions: lazy(() => import('./pages/actions')),
    Calls: lazy(() => import('./pages/calls')),
  },
  'Around them': {
    Account: lazy(() => import('./pages/account')),
    Settings: lazy(() => import('./pages/settings')),
    Preferences: lazy(() => import('./pages/preferences')),
    Guide: lazy(() => import('./pages/guide')),
    Failures: lazy(() => import('./pages/failures')),
    Texts: lazy(() => import('./pages/texts')),
    'Numbers and times': lazy(() => import('./pages/numbers')),
    Host: lazy(() => import('./pages/host')),
    'UI kit': lazy(() => import('./pages/kit')),
  },
};

/**
 * All groups flattened into one record for finding a page by its name. A name has to be unique
 * across the groups, because a later group replaces an equal name of an earlier one. Object.assign
 * gives any here, so the compiler does not check the result against Pages.
 */
export const PAGES: Pages = Object.assign({}, ...Object.values(GROUPS));
