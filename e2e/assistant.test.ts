/** The assistant and the person change the same notes at the same time. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { notesOf, noteVersionsOf } from '../dev/cloud/backend/notes/stored-notes';
import { action } from '../dev/cloud/rest/assistant/conversation';
import { playedRounds } from '../dev/testing/played-rounds';
import { randomFrom } from '../dev/testing/random';
import { type Device, openWorkbench, SOON, type Workbench } from '../dev/testing/workbench';

/**
 * The desk stays open from one test to the next, so notes of an earlier test are still in the
 * database when a later one begins. Helpers must therefore tell their own note from the older
 * ones.
 */
let workbench: Workbench;
let desk: Device;

beforeAll(async () => {
  workbench = await openWorkbench('Assistant');
  desk = await workbench.device();
  await desk.page.getByRole('button', { name: 'Full access' }).click();
});
afterAll(() => workbench.close());

/**
 * The account is looked up anew on each call, so nothing here holds a database from before.
 * Without the account it throws, which names the cause instead of failing later in some poll.
 */
const database = () => {
  const { cloud } = workbench;
  const ana = cloud.accounts.byEmail('ana@example.org');
  if (!ana) throw new Error('Ana has no account');
  return cloud.databaseOf(ana);
};
/**
 * Gives undefined while the cloud has no such note, which is why callers read it with a question
 * mark inside a poll.
 */
const noteOf = (id: string) => notesOf(database()).get(id);
const versionsOf = (id: string) =>
  noteVersionsOf(database())
    .all()
    .filter(({ entityId }) => entityId === id);

const text = (page: Page) => page.locator('.ProseMirror').first();

/**
 * The ids known before the click single out the new note afterwards. That holds as long as nothing
 * else makes a note in between.
 */
async function newNote(page: Page, words: string): Promise<string> {
  const known = new Set(
    notesOf(database())
      .all()
      .map(({ _id }) => _id),
  );
  await page.getByRole('button', { name: 'New note' }).click();
  const made = () =>
    notesOf(database())
      .all()
      .find(({ _id }) => !known.has(_id))?._id;
  await expect.poll(made, SOON).toBeDefined();
  const id = made() ?? '';
  // The editor may still show the note that was open before. Typing waits for an empty text, or
  // the words would land in that older note.
  await expect.poll(() => text(page).textContent(), SOON).toBe('');
  await type(page, words);
  // Returning once the words are stored gives the caller a known start: whatever is unsaved later
  // was typed by the test itself.
  await expect.poll(() => noteOf(id)?.content.trim(), SOON).toBe(words);
  return id;
}

/**
 * Control+End after the click puts the caret behind the last word, so the words are appended
 * wherever the click landed.
 */
async function type(page: Page, words: string): Promise<void> {
  await page.locator('.ProseMirror[contenteditable=true]').first().click();
  await page.keyboard.press('Control+End');
  await page.keyboard.type(words);
}

/** What the model is to ask for next. */
async function prepare(page: Page, actionId: string, input: object): Promise<void> {
  // Filling in the form is kept apart from pressing Call, so that a test can type in between and
  // make the call while those words are still unsaved.
  const form = page.locator('.model-call');
  await form.locator('input').fill(actionId);
  await form.locator('textarea').fill(JSON.stringify(input));
}

const answers = (page: Page) => page.getByRole('list', { name: 'Answers' }).getByRole('listitem');

async function run(page: Page): Promise<string> {
  await page.getByRole('button', { name: 'Call', exact: true }).click();
  // The first answer in the list is taken for the call just made, so the list has to keep the
  // newest on top.
  const answer = answers(page).first().locator('pre');
  // An answer shows a lone ellipsis while its call is under way.
  await expect.poll(() => answer.textContent(), SOON).not.toBe('…');
  return (await answer.textContent()) ?? '';
}

async function ask(page: Page, actionId: string, input: object): Promise<string> {
  await prepare(page, actionId, input);
  return run(page);
}

test('a new text waits for a pause of the person, who goes on in it, and gets the old one back', async () => {
  const { page } = desk;
  const id = await newNote(page, 'Beans');
  // The model has to have read the note as it stands now. An update based on an older text is
  // refused, as the concurrent_edit further down shows.
  await ask(page, 'notes.get', { id });
  await prepare(page, 'notes.update', { id, content: 'Peas' });
  await type(page, ' and salt');
  expect(await run(page)).toContain('words that aren’t saved yet');
  // A new title doesn't touch the text, so this call goes through although the person has just
  // typed, and both changes last.
  await prepare(page, 'notes.update', { id, title: 'Soup' });
  await type(page, ', please');
  expect(await run(page)).toMatch(/^EJECUTADA/);
  expect(await page.getByLabel('Title', { exact: true }).inputValue()).toBe('Soup');
  await expect.poll(() => noteOf(id)?.content.trim(), SOON).toBe('Beans and salt, please');

  // The model last read 'Beans', but the note now says 'Beans and salt, please'. It has to read
  // again before the same update is taken.
  expect(await ask(page, 'notes.update', { id, content: 'Peas' })).toContain('concurrent_edit');
  await ask(page, 'notes.get', { id });
  await ask(page, 'notes.update', { id, content: 'Peas' });
  // No pause is needed after the model's text: the words go on behind 'Peas' and are stored
  // together with it.
  await type(page, ' and mint');
  await expect.poll(() => noteOf(id)?.content.trim(), SOON).toBe('Peas and mint');
  // The person's words aren't kept aside: nobody else wrote.
  expect(versionsOf(id).map(({ content }) => content.trim())).not.toContain('Peas and mint');

  // The same text as before, which isn't the one on screen any more.
  await ask(page, 'notes.get', { id });
  await ask(page, 'notes.update', { id, content: 'Peas' });
  await expect.poll(() => text(page).textContent(), SOON).toBe('Peas');
  await type(page, ' alone');
  await expect.poll(() => noteOf(id)?.content.trim(), SOON).toBe('Peas alone');

  const versions = page.getByRole('table', { name: 'Versions' });
  await page.getByRole('button', { name: 'Look again' }).last().click();
  // The versions 'Beans and salt' and 'Beans and salt, please' would both match. The first row has
  // to be the one with the whole sentence, as the next line expects.
  await versions.getByRole('row').filter({ hasText: 'salt' }).first().getByRole('button', { name: 'Restore' }).click();
  await expect.poll(() => text(page).textContent(), SOON).toBe('Beans and salt, please');
});

test('whatever both do, every word of the person is in the note or in a version of it', async () => {
  const { page } = desk;
  // The same seed gives the same choices, so a failing run can be played again with
  // ASSISTANT_SEED; ASSISTANT_STEPS makes it longer. The timing may still differ between runs.
  const seed = Number(process.env['ASSISTANT_SEED'] ?? 3);
  const random = randomFrom(seed);
  const id = await newNote(page, 'word0');
  const written = ['word0'];
  for (let step = 1; step <= Number(process.env['ASSISTANT_STEPS'] ?? 12); step += 1) {
    // Of the values 0 to 4, two let the person type, one lets the model read, one replaces the
    // text and one the title. Refused calls are fine here, so their answers aren't looked at.
    const doing = random(5);
    if (doing <= 1) {
      // The x ends the number. Without it 'word1' would be found inside 'word11', and its loss
      // would go unnoticed.
      written.push(`word${step}x`);
      await type(page, ` word${step}x`);
      // With 0 the next step follows at once and may meet unsaved words; with 1 there is a pause
      // of less than or about 1.5 seconds, in which they may be saved.
      if (doing === 1) await page.waitForTimeout(random(1_500));
    } else if (doing === 2) await ask(page, 'notes.get', { id });
    else if (doing === 3) await ask(page, 'notes.update', { id, content: `Model ${step}` });
    else await ask(page, 'notes.update', { id, title: `Title ${step}` });
  }
  // A word counts as kept wherever it turns up: in the current text or in any stored version. The
  // order of the words isn't checked.
  const texts = () => [noteOf(id), ...versionsOf(id)].map((row) => row?.content).join('\n');
  const missing = () => written.filter((word) => !texts().includes(word));
  await expect.poll(missing, SOON).toEqual([]);
  const shown = async () => (await text(page).textContent())?.trim();
  // Keeping the words isn't enough: in the end the editor and the cloud must also agree on one
  // text.
  await expect.poll(async () => (await shown()) === noteOf(id)?.content.trim(), SOON).toBe(true);
});

/**
 * Holds the requests of the earlier tests, too, so callers search the bodies or compare with a
 * count taken before.
 */
const sentTo = (call: string) => workbench.cloud.requests.filter((request) => request.call === call);
const TURN = '/v1/assistant/agent-turn';
const steps = (page: Page) => page.getByRole('list', { name: 'Steps' }).last();

async function askAssistant(page: Page, request: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Your request' }).fill(request);
  await page.keyboard.press('Enter');
}

test('whoever asks again on another device, after a window was killed, is told what was made before', async () => {
  const { cloud } = workbench;
  const laptop = await workbench.device();
  await laptop.page.getByRole('button', { name: 'Full access' }).click();
  const [made] = playedRounds([[action('tasks.create', { title: 'Water the beans', body: 'All of them' })]]);
  if (made) cloud.order(made);
  // The second turn gets no answer. The laptop has made the task by then and is still waiting when
  // its window closes.
  cloud.order({ call: TURN, silent: true });
  await askAssistant(laptop.page, 'Look after the garden.');
  const isShared = () => sentTo('assistantChats:appendMessage').some(({ body }) => body.includes('Water the beans'));
  // The window may close only after the message about the task has reached the cloud; the phone
  // has no other way to learn of it.
  await expect.poll(isShared, SOON).toBe(true);
  await laptop.context.close();

  const phone = await workbench.device();
  const chats = phone.page.getByRole('region', { name: 'Chats of the workspace' });
  await chats.getByRole('button', { name: 'Open' }).first().click();
  await expect.poll(() => steps(phone.page).textContent(), SOON).toContain('Created a task');
  // Counted before asking, so that the poll waits for the phone's own turn and the last request is
  // that one, not one of the laptop's.
  const { length } = sentTo(TURN);
  await askAssistant(phone.page, 'Look after the garden.');
  await expect.poll(() => sentTo(TURN).length, SOON).toBeGreaterThan(length);
  // Up to three characters may stand before the quote, such as the backslash that JSON puts there.
  expect(sentTo(TURN).at(-1)?.body).toMatch(/ended before its answer.*tasks\.create .{0,3}"Water the beans/);
  await phone.context.close();
});
