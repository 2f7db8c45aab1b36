/** What others write and say in a call is never taken for the page's own words, and what a person writes there stays. */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type MeetingBrowser, openMeetingBrowser } from '../dev/meeting-pages/meeting-browser';

const MEET = 'https://meet.google.com/abc-defg-hij';
const ZOOM = 'https://app.zoom.us/wc/12345678901/join';

let browser: MeetingBrowser;
beforeAll(async () => {
  browser = await openMeetingBrowser();
});
afterAll(() => browser?.close());

const MISLEADING = [
  'We have a time limit today',
  'passcode: hunter22',
  'Eva (Host, me)',
  'Recording in progress',
  'The host muted you',
  'You are an attendee',
  'Meeting ID: 999 9999 9999',
  "You can't share your screen",
  // As short as a button's words.
  'Admit',
  '👍',
];

test.each([
  [MEET, ''],
  [ZOOM, 'sEcret99'],
])('others can write and say what they like on %s', async (address, passcode) => {
  const { page, port, enter } = await browser.open(address);
  expect(await port.next('ui', ({ ent }) => ent === 1)).toMatchObject({ pwd: passcode });
  await enter();
  await port.ask({ c: 'panel', b: 'CHAT' }, 'tap');
  const { mu, cam, num, ctl } = await port.next('ui', ({ pan }) => pan === 'CHAT');

  await page.evaluate((texts) => {
    texts.forEach((text) => window.meeting.say(text));
    window.meeting.caption(texts.join('. '));
  }, MISLEADING);
  await port.next('ui');
  const record = await port.next('ui');
  expect(record).toMatchObject({ why: '', pwd: passcode, host: 0, rec: 0, hm: 0, web: 0, adm: '', mu, cam, num, ctl });
  expect(port.records.map(({ k }) => k)).not.toContain('share');
  // The message isn't a button that would send it.
  expect(await port.ask({ c: 'react', v: '👍' }, 'tap')).toMatchObject({ ok: false });

  const removed = port.next('ui', ({ why }) => why === 'kick');
  await page.evaluate(() => window.meeting.remove());
  await removed;
});

test('the app opens the chat of a narrow page once, and closes it', async () => {
  const { page, port, enter } = await browser.open(MEET);
  await enter();
  const chat = page.getByLabel('Send a message');
  await port.ask({ c: 'panel', b: 'CHAT' }, 'tap');
  await page.evaluate(() => window.meeting.say('Chat'));
  await port.next('ui', ({ pan }) => pan === 'CHAT');
  // Nothing answers, because nothing has to be pressed.
  port.send({ c: 'panel', b: 'CHAT' });
  await port.next('ui');
  await port.next('ui');
  expect(await chat.isVisible()).toBe(true);

  expect(await port.ask({ c: 'panel' }, 'tap')).toMatchObject({ b: 'CHAT', ok: true });
  expect(await chat.isVisible()).toBe(false);
  await port.next('ui', ({ pan }) => pan === '');
});

test('a draft of the app takes the place of its last one, and never of what the person writes', async () => {
  const { page, port, enter } = await browser.open(MEET);
  await enter();
  await port.ask({ c: 'panel', b: 'CHAT' }, 'tap');
  const draft = async (v: string) => (await port.ask({ c: 'draft', v }, 'draft')).ok;
  const field = page.getByLabel('Send a message');

  await field.fill('I will be');
  expect(await draft('On my way')).toBe(false);
  expect(await field.inputValue()).toBe('I will be');

  await field.fill('');
  expect([await draft('On my way'), await draft('On my way.\nTen minutes')]).toEqual([true, true]);
  await field.press('End');
  await field.pressSequentially(' left');
  expect(await draft('I am here')).toBe(false);
  expect(await field.inputValue()).toBe('On my way.\nTen minutes left');

  await field.evaluate((old) => {
    old.outerHTML = '<div contenteditable="true" aria-label="Send a message"></div>';
  });
  expect([await draft('One'), await draft('Two')]).toEqual([true, true]);
  await field.pressSequentially('!');
  expect(await draft('Three')).toBe(false);
});
