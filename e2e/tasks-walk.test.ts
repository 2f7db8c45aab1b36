/** Several windows write into tasks at random, and everything that was typed is found again. */
import { afterAll, beforeAll, test } from 'vitest';
import { notesOf } from '../dev/cloud/backend/notes/stored-notes';
import { removedTasksOf, tasksOf } from '../dev/cloud/backend/tasks/stored-tasks';
import { openWorld, type World } from '../dev/walk/pages';
import { walkedSeeds, walkedSteps } from '../dev/walk/settings';
import { type StoredKind, walk } from '../dev/walk/walk';

/** Of a short text that another one was faster than, the person is told in a notification; a longer one is kept. */
const LONG = 'What has to be done in the garden this year, week by week, with all that is needed for it. '.repeat(2);

const tasks: StoredKind = {
  calls: ['tasks:update', 'tasks:update', 'tasks:get', 'properties:editReceipt'],
  create: (db) =>
    tasksOf(db).insert({ title: 'Plans', body: LONG, status: 'inbox', orderIndex: 1, userId: '', metadata: {} })._id,
  has: (db, id) => tasksOf(db).get(id) !== undefined,
  texts: (db) => [
    ...[...tasksOf(db).all(), ...removedTasksOf(db).all()].map(({ body = '' }) => body),
    ...notesOf(db)
      .all()
      .map(({ content }) => content),
  ],
};

let world: World;

beforeAll(async () => {
  world = await openWorld('task');
});
afterAll(() => world.close());

test.each(walkedSeeds(1, 2))(
  'whatever happens to tasks, all that was typed is there in the end (seed %i)',
  async (each) => {
    await walk(world, tasks, { seed: each, steps: walkedSteps(60) });
  },
  180_000,
);
