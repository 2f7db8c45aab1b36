/**
 * Lets several windows of one account write at random, on a network that loses and doubles things, and then looks whether all
 * that was typed is still there. The same seed takes the same steps.
 */
import fc from 'fast-check';
import type { Database } from '../cloud/backend/database';
import type { Fault } from '../cloud/faults';
import type { Device, Window, World } from './pages';

/** The server's side of what is written. The page's side is a `WalkedKind`. */
export interface StoredKind {
  /** The backend's functions through which a save goes. */
  readonly calls: readonly string[];
  /** Gives its id. */
  create(database: Database): string;
  has(database: Database, id: string): boolean;
  /** Every text that somebody could still find: in entities, versions and kept copies, and in what a window deleted. */
  texts(database: Database): readonly string[];
}

export interface WalkOptions {
  readonly seed: number;
  readonly steps: number;
}

/** Throws what was lost, with the seed and the steps that led there. */
export async function walk(world: World, kind: StoredKind, { seed, steps }: WalkOptions): Promise<void> {
  const taken: string[] = [];
  try {
    const walkers = await startWalkers(world, kind, `${crypto.randomUUID()}@example.org`);
    for (const [index, next] of fc.sample(step, { numRuns: steps, seed }).entries()) {
      taken.push(`${index}. window ${next.place}: ${next.act} ${next.choice}`);
      await take(walkers, index, next);
    }
    taken.push('The network is back, and questions are answered.');
    await settle(walkers);
  } catch (failure) {
    const message = `The walk with seed ${seed} failed. ${String(failure)}`;
    throw new Error([message, ...taken].join('\n'), { cause: failure });
  }
}

const ACTS = [
  'type',
  'rename',
  'tag',
  'untag',
  'move',
  'open',
  'delete',
  'offline',
  'online',
  'crash',
  'clock',
  'fault',
] as const;
const OFTEN = ['type', 'type', 'type', 'type', 'online', 'fault', 'fault'] as const;

const step = fc.record({ act: fc.constantFrom(...ACTS, ...OFTEN), place: fc.nat(2), choice: fc.nat(99) });

type Step = typeof step extends fc.Arbitrary<infer Value> ? Value : never;

const FAULTS: readonly Omit<Fault, 'call'>[] = [
  { cutAfterBytes: 0 },
  { doubled: true },
  { doubled: true, cutAfterBytes: 0 },
  { delayMs: 300 },
  { status: 500, body: 'Something broke.' },
];

interface Sentence {
  readonly text: string;
  readonly id: string;
  readonly window: Window;
}

interface Walkers {
  readonly world: World;
  readonly kind: StoredKind;
  readonly database: Database;
  /** Two windows that share their drafts, and one with its own. */
  readonly places: readonly { readonly device: Device; window: Window }[];
  sentences: readonly Sentence[];
  id: string;
}

async function startWalkers(world: World, kind: StoredKind, email: string): Promise<Walkers> {
  const { accounts, databaseOf } = world.cloud;
  const database = databaseOf(accounts.byEmail(email) ?? accounts.add(email));
  const desk = await world.device(email, 90_000);
  const phone = await world.device(email, -3_600_000);
  const places = [];
  for (const device of [desk, desk, phone]) places.push({ device, window: await device.open() });
  return { world, kind, database, places, sentences: [], id: kind.create(database) };
}

async function take(walkers: Walkers, index: number, { act, place: number, choice }: Step): Promise<void> {
  const { world, kind, database, places, id } = walkers;
  const place = places[number];
  if (!place) return;
  const { device, window } = place;
  switch (act) {
    case 'type': {
      const text = `Sentence ${index}.`;
      if (await window.does('type', id, text)) walkers.sentences = [...walkers.sentences, { text, id, window }];
      return;
    }
    case 'rename':
      return window.does('change', id, { title: `Title ${index}` });
    case 'move':
      return window.does('change', id, { folderId: `folder ${choice % 3}` });
    case 'tag':
      return window.does('tag', id, `tag ${index}`);
    case 'untag':
      return window.does('untag', id);
    case 'open':
      return window.does('look', id);
    case 'delete':
      // Rarely, so that there is something to delete.
      if (choice < 50) await window.does('remove', id);
      if (kind.has(database, id)) return;
      // Who deletes something wants nothing back of what they wrote into it.
      walkers.sentences = walkers.sentences.filter((sentence) => sentence.id !== id || sentence.window !== window);
      walkers.id = kind.create(database);
      return;
    case 'offline':
    case 'online':
      return device.context.setOffline(act === 'offline');
    case 'crash':
      await window.kill();
      // The app's own files are on the device; here they come over the same line as the rest.
      await device.context.setOffline(false);
      place.window = await device.open();
      return;
    case 'clock':
      return world.cloud.moveClock((choice - 50) * 1_000);
    case 'fault': {
      const call = kind.calls[choice % kind.calls.length] ?? '';
      return world.cloud.order({ call, ...FAULTS[choice % FAULTS.length] });
    }
  }
}

const MOST_ROUNDS = 20;

async function settle({ kind, database, places, sentences }: Walkers): Promise<void> {
  for (const { device } of places) await device.context.setOffline(false);
  let unsent: readonly string[] = [];
  for (let round = 0; round < MOST_ROUNDS; round++) {
    unsent = [];
    for (const { window } of places) {
      await window.does('retry');
      const waiting = (await window.does('unsent')).filter(
        // Nobody can be asked about what is deleted, but what isn't a question must find its place.
        ({ id, channels }) => kind.has(database, id) || Object.values(channels).some(({ conflicts }) => !conflicts),
      );
      for (const { id } of waiting) await window.does('answer', id);
      unsent = [...unsent, ...waiting.map((draft) => JSON.stringify(draft))];
    }
    if (unsent.length === 0) break;
  }
  if (unsent.length > 0) throw new Error(`This was never sent: ${unsent.join('\n')}`);
  const texts = kind.texts(database).join('\n');
  const lost = sentences.map(({ text }) => text).filter((text) => !texts.includes(text));
  if (lost.length > 0) throw new Error(`This was lost: ${lost.join(' ')}`);
}
