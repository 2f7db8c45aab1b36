/** What can happen in a walk: what a person does at a window, what becomes of the line, and what other programs do. */
import type { Page } from 'playwright-core';
import type { Fault } from '../../cloud/faults';
import type { NeighbourAct } from './neighbour';
import * as person from './person';
import { findable, type Seat, untilNone, type Walk } from './places';

const VAULT_ACTS: Readonly<Record<NeighbourAct, number>> = {
  append: 5,
  saveByRename: 3,
  rewrite: 2,
  checkOut: 1,
  renameFile: 1,
  deleteFile: 2,
};

/** How often each act is taken, by the place of the notes. */
export const ACTS = {
  anywhere: {
    writeTogether: 20,
    write: 8,
    writeAbove: 3,
    open: 4,
    openHastily: 3,
    openAgain: 4,
    rename: 1,
    leave: 2,
    reload: 2,
    closeWindow: 1,
    crash: 1,
    changePerson: 1,
    delete: 1,
  },
  cloud: { offline: 1, online: 2, fault: 4, newNote: 1, archive: 1 },
  vault: VAULT_ACTS,
  between: { move: 5, undoMove: 2 },
} as const;

export type Act = { [Place in keyof typeof ACTS]: keyof (typeof ACTS)[Place] }[keyof typeof ACTS];

const CALLS = ['documents:update', 'documents:update', 'documents:get', 'properties:editReceipt'] as const;
const FAULTS: readonly Omit<Fault, 'call'>[] = [
  { cutAfterBytes: 0 },
  { doubled: true },
  { doubled: true, cutAfterBytes: 0 },
  { delayMs: 300 },
  { delayMs: 2_000 },
  { status: 500, body: 'Something broke.' },
];

/** Answers what is worth telling. */
export async function take(walk: Walk, seat: Seat, act: Act, choice: number): Promise<string> {
  const { world, sentences, neighbour } = walk;
  const { page, desk } = seat;
  switch (act) {
    case 'write':
    case 'writeAbove':
      await openAny(seat, choice);
      return write(walk, seat, act === 'write' ? 'end' : 'beginning');
    case 'writeTogether':
      return writeTogether(walk, seat, choice);
    case 'open':
    case 'openHastily':
      return person.openNote(page, choice, act === 'openHastily');
    case 'openAgain':
      return person.openAgain(page);
    case 'newNote':
      return person.newNote(page, `Note ${choice}`);
    case 'rename':
      await openAny(seat, choice);
      return person.rename(page, `Title ${choice % 5}`);
    case 'delete':
      // Rarely, like all that leaves less to write into.
      if (choice > 30) return 'not';
      sentences.deleted(await person.removeNote(page));
      return '';
    case 'archive':
      return choice > 30 ? 'not' : person.archiveNote(page);
    case 'move':
      if (!desk.hasVault) return 'not';
      await openAny(seat, choice);
      return person.moveNote(page, choice);
    case 'undoMove':
      return desk.hasVault ? person.undoMove(page) : 'not';

    case 'leave':
      return person.leaveAndReturn(page);
    case 'changePerson':
      // Nobody signs in without a line.
      await desk.setOnline(true);
      return person.changePerson(page, desk.hasVault);
    case 'reload':
      await page.reload();
      return person.begin(page);
    case 'closeWindow':
      await page.close({ runBeforeUnload: true });
      return openAgain(seat);
    case 'crash':
      await writeUntilKept(walk, seat);
      await crash(page);
      return openAgain(seat);

    case 'offline':
    case 'online':
      await desk.setOnline(act === 'online');
      return '';
    case 'fault': {
      const call = CALLS[choice % CALLS.length] ?? '';
      const fault = FAULTS[choice % FAULTS.length];
      world.cloud.order({ call, ...fault });
      return `${call} ${JSON.stringify(fault)}`;
    }
    default:
      return neighbour?.does(act, choice) ?? '';
  }
}

async function openAny({ page }: Seat, choice: number): Promise<void> {
  if (await person.hasOpenNote(page)) return;
  const title = await person.openNote(page, choice, false);
  // The list was old, and isn't any more.
  if (title === 'nothing') await person.openNote(page, choice, false);
}

const TOGETHER: readonly person.WritingPlace[] = ['end', 'beginning', 'in the first line', 'end'];

/** At every window at which the same person is signed in, all in one note. */
async function writeTogether(walk: Walk, seat: Seat, choice: number): Promise<string> {
  await openAny(seat, choice);
  const title = await person.titleOfOpenNote(seat.page);
  const who = await person.signedIn(seat.page);
  if (title === '') return 'not possible';
  const places = walk.seats.map(async (each, index) => {
    if ((await person.signedIn(each.page)) !== who) return 'elsewhere';
    if ((await person.titleOfOpenNote(each.page)) !== title) await person.openTitled(each.page, title);
    if ((await person.titleOfOpenNote(each.page)) !== title) return 'not there';
    return write(walk, each, TOGETHER[(choice + index) % TOGETHER.length] ?? 'end', 5 + ((choice * (index + 3)) % 40));
  });
  return `${title}: ${(await Promise.all(places)).join(' ')}`;
}

async function write(
  { sentences }: Walk,
  { page, name }: Seat,
  where: person.WritingPlace,
  msPerKey = 0,
): Promise<string> {
  const sentence = sentences.next();
  const isThere = await person.write(page, sentence, { where, msPerKey });
  const who = await person.signedIn(page);
  // Right after a reload the page shows the notes of whoever was here, and nobody's name yet.
  if (isThere) sentences.wrote(sentence, name, who === 'Nobody' ? undefined : who);
  return isThere ? sentence : `${sentence} (not taken)`;
}

/**
 * Types on without a pause until all is kept that this window has written before. A crash may cost no more than what is typed
 * meanwhile.
 */
async function writeUntilKept(walk: Walk, seat: Seat): Promise<void> {
  const { sentences } = walk;
  await write(walk, seat, 'end');
  const before = sentences.writtenAt(seat.name);
  const keeping = untilNone('Somebody types on, and this is still kept nowhere:', async () => {
    const onDevice = new Map([['the device', await person.storedText(seat.page)]]);
    return sentences.lost(new Map([...findable(walk), ...onDevice])).filter((mark) => before.includes(mark));
  });
  const typing = new AbortController();
  const stop = () => typing.abort();
  keeping.then(stop, stop);
  while (!typing.signal.aborted) await write(walk, seat, 'end', 50);
  await keeping;
  sentences.broke(sentences.writtenAt(seat.name).filter((mark) => !before.includes(mark)));
}

/** Ends the page's process, as the address says. */
async function crash(page: Page): Promise<void> {
  const crashed = page.waitForEvent('crash');
  page.goto('chrome://crash').catch(() => undefined);
  await crashed;
  await page.close();
}

async function openAgain(seat: Seat): Promise<string> {
  seat.page = await seat.desk.open();
  return person.begin(seat.page);
}
