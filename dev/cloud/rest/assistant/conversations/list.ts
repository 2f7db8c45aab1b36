/** What the played model knows to talk about. The workbench offers these. */
import type { Conversation } from '../conversation';
import * as answers from './answers';
import * as changes from './changes';
import * as earlier from './earlier';
import * as editing from './editing';
import * as files from './files';
import * as lookups from './garden';
import * as helpers from './helpers';
import * as mistakes from './mistakes';
import * as openNote from './open-note';
import * as plans from './plan';

/**
 * Gathers the conversations of each topic into one flat list, topic by topic. Object.values takes
 * in every export of the listed modules, so whatever they export has to be a Conversation. The
 * module `earlier` is in that list, but not among the re-exported ones.
 */
export { answers, changes, editing, files, helpers, lookups, mistakes, openNote, plans };

export const CONVERSATIONS: readonly Conversation[] = [
  lookups,
  changes,
  plans,
  answers,
  mistakes,
  editing,
  files,
  openNote,
  earlier,
  helpers,
].flatMap((module) => Object.values(module));
