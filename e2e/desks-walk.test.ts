/** A person writes at several windows while all goes wrong that can, and each sentence is found again. */
import { afterAll, beforeAll, test } from 'vitest';
import { walkDesks } from '../dev/walk/desks/walk';
import { type DeskWorld, openDesks } from '../dev/walk/desks/world';
import { walkedSeeds, walkedSteps } from '../dev/walk/settings';

let world: DeskWorld;

/** It builds the pages, too. */
beforeAll(async () => {
  world = await openDesks();
}, 180_000);
afterAll(() => world.close());

const PLACES = ['cloud', 'vault', 'both'] as const;

/**
 * Short ones, for each opens a dozen windows. By hand, `WALK_SEED=1-40 WALK_STEPS=60` takes many and long ones,
 * `WALK_WITHOUT=crash,rename` leaves out what hides a fault, and `WALK_TELL=1` tells each step as it is taken.
 */
const { WALK_WITHOUT = '', WALK_TELL } = process.env;

test.each(walkedSeeds(1).flatMap((seed) => PLACES.map((notes) => ({ seed, notes }))))(
  'whatever happens to notes in $notes, each sentence is there in the end, once (seed $seed)',
  async (each) => {
    const tell = WALK_TELL ? console.log : undefined;
    await walkDesks(world, {
      ...each,
      steps: walkedSteps(20),
      without: WALK_WITHOUT.split(','),
      ...(tell && { tell }),
    });
  },
  600_000,
);
