/**
 * Lets a person write at random in several windows, on a bad line and with other programs in the files of their vault, and then
 * looks whether each sentence that nobody deleted is still there. The same seed takes the same steps.
 */
import fc from 'fast-check';
import type { Database } from '../../cloud/backend/database';
import { notesOf, noteVersionsOf, removedNotesOf, storedText } from '../../cloud/backend/notes/stored-notes';
import { type Act, ACTS, take } from './acts';
import { settle } from './findings';
import { createNeighbour } from './neighbour';
import { connectVault, signIn } from './person';
import { findable, type Seat, type Walk } from './places';
import { createSentences, type Sentences } from './sentences';
import type { DeskWorld } from './world';

/**
 * What a walk is drawn from. `notes` and `without` decide which acts can be drawn, so a seed gives
 * the same steps only along with the same values of these.
 */
export interface WalkOptions {
  readonly seed: number;
  readonly steps: number;
  /** Where the notes lie. */
  readonly notes: 'cloud' | 'vault' | 'both';
  /** Acts that aren't taken. */
  readonly without?: readonly string[];
  /** Hears of each step, and of what is found in the end. */
  readonly tell?: (line: string) => void;
}

/**
 * One drawn step. It holds no names of notes or places, only numbers, as what is there is known
 * only when its turn comes.
 */
interface Step {
  readonly act: Act;
  /** The window to which the person goes for it; undefined to stay where they are. */
  readonly seat: number | undefined;
  /**
   * From 0 to 99.
   */
  readonly choice: number;
  readonly pauseMs: number;
}

/** Throws what was lost, with the seed and the steps that led there. */
export async function walkDesks(world: DeskWorld, options: WalkOptions): Promise<void> {
  const { seed, steps, tell } = options;
  const walk = await begin(world, options);
  const start = Date.now();
  // Kept even when nobody listens through `tell`, because the error at the end lists them.
  const taken: string[] = [];
  const report = (line: string) => {
    taken.push(line);
    tell?.(line);
  };
  try {
    let [seat] = walk.seats;
    // All steps are drawn before the first is taken, so nothing that happens in a window can
    // change which come next.
    for (const [index, next] of fc.sample(anyStep(options), { numRuns: steps, seed }).entries()) {
      // The seat stays for later steps until another is drawn. A walk with notes in the vault
      // alone has two seats, so a drawn 2 becomes 2 % 2 = 0, the first desk.
      if (next.seat !== undefined) seat = walk.seats[next.seat % walk.seats.length];
      if (!seat) break;
      // A window behind another one draws nothing, and waits with much.
      await seat.page.bringToFront();
      const at = Date.now() - start;
      const outcome = await take(walk, seat, next.act, next.choice);
      report([`${index}.`, `${at} ms`, seat.name, next.act, next.choice, outcome].join(' '));
      await new Promise((resolve) => setTimeout(resolve, next.pauseMs));
    }
    // `settle` mends the line on each desk before it looks for anything.
    report('The line is back, and all is quiet.');
    await settle(walk);
    for (const line of shown(walk)) tell?.(line);
  } catch (failure) {
    const message = `The walk with seed ${seed} over notes in ${options.notes} failed. ${String(failure)}`;
    const again = `Again: WALK_SEED=${seed} WALK_STEPS=${steps} npm test -- e2e/desks-walk.test.ts`;
    throw new Error([message, again, ...taken, ...shown(walk)].join('\n'), { cause: failure });
  } finally {
    // Two windows share the first desk, so the set keeps it from being closed twice.
    for (const desk of new Set(walk.seats.map((each) => each.desk))) await desk.close();
  }
}

/**
 * Each act stands in the list as often as its weight says: with weights 3 and 1, the first is
 * drawn three times in four. A group that doesn't fit `notes` spreads `false`, which adds nothing.
 */
function anyStep({ notes, without = [] }: WalkOptions): fc.Arbitrary<Step> {
  const acts = {
    ...ACTS.anywhere,
    ...(notes !== 'vault' && ACTS.cloud),
    ...(notes !== 'cloud' && ACTS.vault),
    ...(notes === 'both' && ACTS.between),
  };
  const taken = Object.entries(acts).filter(([act]) => !without.includes(act));
  return fc.record({
    act: fc.constantFrom(...taken.flatMap(([act, weight]) => Array.from({ length: weight }, () => act as Act))),
    seat: fc.constantFrom(undefined, undefined, undefined, 0, 1, 2),
    choice: fc.nat(99),
    pauseMs: fc.constantFrom(0, 0, 0, 50, 250, 700),
  });
}

/**
 * Notes are laid down before any window opens. The first desk's first window must stay first among
 * the seats: the walk starts there, and `settle` reads the vault's titles from it.
 */
async function begin(world: DeskWorld, { notes }: WalkOptions): Promise<Walk> {
  const sentences = createSentences();
  const accounts = ['Ana', 'Ben'].map((name) => ({
    name,
    db: emptyDatabase(world, `${name.toLowerCase()}@example.org`),
  }));
  const vault = notes === 'cloud' ? undefined : world.newVault();
  const neighbour = vault === undefined ? undefined : createNeighbour(vault, sentences);
  for (const name of ['Apples.md', 'Birches.md']) neighbour?.create(name);
  if (notes !== 'vault') {
    for (const { db } of accounts) for (const title of ['Cherries', 'Daisies']) addNote(db, title, sentences);
  }

  // This clock runs 90 seconds ahead and the one elsewhere an hour behind, so the two desks are
  // 61.5 minutes apart.
  const desk = await world.desk({ vault, clockAhead: 90_000 });
  const first = { name: 'desk', desk, page: await desk.open() };
  await signIn(first.page, 'Ana');
  if (vault !== undefined) await connectVault(first.page);
  const [beside, elsewhere] = await Promise.all([
    desk.open(),
    Promise.all(notes === 'vault' ? [] : [openElsewhere(world)]),
  ]);
  const seats = [first, { name: 'beside', desk, page: beside }, ...elsewhere];
  return { world, accounts, sentences, vault, neighbour, seats };
}

async function openElsewhere(world: DeskWorld): Promise<Seat> {
  const desk = await world.desk({ clockAhead: -3_600_000 });
  const page = await desk.open();
  await signIn(page, 'Ana');
  return { name: 'elsewhere', desk, page };
}

/**
 * Takes the account if the world already has it. Marks start at q1q in each walk, so a leftover
 * q5q would hide that the new q5q was lost.
 */
function emptyDatabase({ cloud }: DeskWorld, email: string): Database {
  const db = cloud.databaseOf(cloud.accounts.byEmail(email) ?? cloud.accounts.add(email));
  for (const table of [notesOf(db), removedNotesOf(db), noteVersionsOf(db)]) {
    for (const { _id } of table.all()) table.remove(_id);
  }
  return db;
}

/**
 * No person is given to `wrote`, so `notBy` never counts these sentences as a stranger's.
 */
function addNote(db: Database, title: string, sentences: Sentences): void {
  const content = sentences.next();
  const text = { content, contentHash: '', ...storedText(db, { content }) };
  notesOf(db).insert({ title, ...text, tags: [], folderId: null, userId: '', createdAt: 0 });
  sentences.wrote(content, 'before');
}

/**
 * Starts with an empty line to set the places apart from the steps, and folds white space so that
 * each text takes one line.
 */
function shown(walk: Walk): readonly string[] {
  return ['', ...Array.from(findable(walk), ([place, text]) => `${place}: ${text.replaceAll(/\s+/g, ' ')}`)];
}
