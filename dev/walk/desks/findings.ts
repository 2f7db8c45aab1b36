/** What is there after a walk: each sentence must stand where a person finds it, once, and only where its writer wants it. */
import { notesIn } from './neighbour';
import { changePerson, lookAgain, titlesIn } from './person';
import { findable, notesFor, notesThemselves, untilNone, type Walk } from './places';

const CHANGE_EACH_MS = 5_000;

/** Waits until all is where it belongs. Throws what isn't. */
export async function settle(walk: Walk): Promise<void> {
  const { sentences, seats, vault } = walk;
  const desks = new Map(seats.toReversed().map(({ desk, page }) => [desk, page]));
  for (const desk of desks.keys()) await desk.setOnline(true);
  let nextChange = Date.now() + CHANGE_EACH_MS;
  await untilNone('This was lost:', async () => {
    if (Date.now() > nextChange) {
      for (const [desk, page] of desks) await changePerson(page, desk.hasVault);
      nextChange = Date.now() + CHANGE_EACH_MS;
    }
    return sentences.lost(findable(walk));
  });
  if (vault === undefined) {
    const inNotes = () => new Map(walk.accounts.flatMap(({ name }) => [...notesThemselves(walk, name)]));
    // Nobody has changed a word of somebody else.
    await untilNone('Only a version has this:', () => sentences.lost(inNotes()));
    await untilNone('This was cut:', () => sentences.cut(inNotes()));
  }
  await untilNone('This stands twice:', () => sentences.doubled(findable(walk)));
  if (vault === undefined) await untilNone('This came to somebody else:', () => strangersIn(walk));
  const [first] = seats;
  if (vault === undefined || !first) return;
  await untilNone('The list lacks this:', async () => {
    await lookAgain(first.page);
    const titles = new Set(await titlesIn(first.page));
    return notesIn(vault).filter((name) => !titles.has(name.replace(/\.md$/, '')));
  });
}

function strangersIn(walk: Walk): readonly string[] {
  return walk.accounts.flatMap(({ name }) => walk.sentences.notBy(name, notesFor(walk, name)));
}
