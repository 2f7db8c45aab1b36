/*
 * Holds the ids in the JSON list against those in the menus' command tables, in both directions:
 * an id that only one side has fails the test.
 */
import { expect, test } from 'vitest';
import functions from '../editor-functions.json';
import { imageCommands } from './images';
import { menuBlockCommands } from './menu-blocks';
import { menuClipboardCommands } from './menu-clipboard';
import { menuFindCommands } from './menu-find';
import { menuFormatCommands } from './menu-formats';
import { menuInsertCommands } from './menu-insert';
import { menuTableCommands } from './menu-tables';
import { menuTranscriptCommands } from './menu-transcripts';

test('the app offers exactly what the page can do', () => {
  const tables = [
    menuFormatCommands,
    menuInsertCommands,
    menuClipboardCommands,
    menuBlockCommands,
    menuTableCommands,
    menuFindCommands,
    menuTranscriptCommands,
    imageCommands,
  ];
  // The tables also hold commands such as `gallery` and `imageCrop`, which have no number and
  // would not match the list, so they are filtered out.
  const known = tables
    .flatMap(Object.keys)
    .filter((id) => id.startsWith('AND-'))
    .toSorted();
  // The gallery's own, which the app names by their numbers.
  const gallery = ['AND-199', 'AND-200', 'AND-201', 'AND-202', 'AND-203'];
  // Sorting makes the order irrelevant, but an id that stands twice on one side still fails.
  expect(functions.map(({ id }) => id).toSorted()).toEqual([...known, ...gallery].toSorted());
});
