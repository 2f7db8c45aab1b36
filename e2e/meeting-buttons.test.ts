/** The way into a call and out of it, and how the add-on presses the page's buttons for the app. */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { type MeetingBrowser, openMeetingBrowser } from '../dev/meeting-pages/meeting-browser';

const MEET = 'https://meet.google.com/abc-defg-hij';
const PASSCODE = 'sEcret99';
/**
 * Number and passcode are part of the address, which lets a later test look for each of them in
 * the logs.
 */
const ZOOM = `https://app.zoom.us/wc/12345678901/join?pwd=${PASSCODE}`;

let browser: MeetingBrowser;
beforeAll(async () => {
  browser = await openMeetingBrowser();
});
// The browser is missing if it failed to open, and closing must not add a second error to that
// one.
afterAll(() => browser?.close());

test('the waiting room is told once, and never from the chat of the call', async () => {
  const { page, port } = await browser.open(MEET);
  await port.next('ui', ({ stp }) => stp === 'name');
  await page.getByLabel('Your name').fill('Ana');
  // The wait begins before the click, so that a quick answer isn't missed. The same order is used
  // wherever a record is awaited.
  const waiting = port.next('pant');
  await page.getByText('Ask to join').click();
  expect(await waiting).toMatchObject({ c: 'sala_espera', st: 'espera', g: 1 });
  expect(port.records).toContainEqual({ k: 'asked', g: 1, n: 'Ana', mu: 0, cam: 1 });

  await page.evaluate(() => window.meeting.admit());
  expect(await port.ask({ c: 'panel', b: 'CHAT' }, 'tap')).toEqual({ k: 'tap', b: 'CHAT', ok: true });
  // These sentences would mean waiting or refusal if the page itself said them, but here they are
  // only chat messages.
  await page.evaluate(() => {
    window.meeting.say('Please wait in the waiting room until someone lets you in');
    window.meeting.say('You are not allowed to join');
  });
  // Two more looks at the page, as the first could have begun before the messages were there.
  await port.next('ui');
  await port.next('ui');
  expect(port.records.filter(({ k }) => k === 'pant')).toHaveLength(1);

  // Out of the call its words count again, and the end of the connection is told at once.
  const ended = port.next('pant');
  const left = await port.ask({ c: 'tap', b: 'LEAVE' }, 'tap');
  expect([left.ok, (await ended).c]).toEqual([true, 'fin']);
  expect(port.records).toContainEqual({ k: 'hang' });
  expect(port.records).toContainEqual(expect.objectContaining({ k: 'pcs', e: 'closed' }));
});

test('leaving fails on a page that does not confirm, and no log holds the passcode or the address', async () => {
  const { page, port, enter } = await browser.open(ZOOM);
  const logged: string[] = [];
  page.on('console', (message) => logged.push(message.text()));
  // The app does get the passcode, the number and the address, which is why the end of this test
  // looks for them in the logs.
  expect(await port.next('ui')).toMatchObject({ pwd: PASSCODE, num: '12345678901', href: ZOOM });
  await enter();
  // The template is taken out but kept by its handle, so that the same one can be put back for the
  // second try.
  const confirmation = await page.evaluateHandle(() => {
    const template = document.getElementById('confirmation')!;
    template.remove();
    return template;
  });

  const presses = await watchPresses(page);
  const started = performance.now();
  expect(await port.ask({ c: 'tap', b: 'LEAVE' }, 'tap')).toEqual({ k: 'tap', b: 'LEAVE', ok: false });
  // The failure is only told after the add-on has given the confirmation nearly two seconds to
  // appear.
  expect(performance.now() - started).toBeGreaterThan(1900);
  await port.next('ui');
  // After another look at the page there is still one press, so the add-on doesn't try again by
  // itself.
  expect(await presses()).toEqual(['Leave']);

  await page.evaluate((template) => document.body.append(template), confirmation);
  expect(await port.ask({ c: 'tap', b: 'LEAVE' }, 'tap')).toMatchObject({ ok: true });
  // The list runs on from the first try: its one press, then the button and the confirmation of
  // the second.
  expect(await presses()).toEqual(['Leave', 'Leave', 'Leave meeting']);

  for (const secret of [PASSCODE, '12345678901', 'zoom.us']) {
    expect(JSON.stringify([port.records, logged])).not.toContain(secret);
  }
});

test('a host leaves without ending the call for the others, and a guest is not kept waiting', async () => {
  const { page, port, enter } = await browser.open(`${MEET}?host=me`);
  await enter();
  const presses = await watchPresses(page);
  const closed = port.next('pcs', ({ e }) => e === 'closed');
  expect(await port.ask({ c: 'tap', b: 'LEAVE' }, 'tap')).toMatchObject({ ok: true });
  await closed;
  // The host is asked a question first, and the press has to fall on the answer that lets the
  // others go on.
  expect(await presses()).toEqual(['Leave call', 'Just leave the call']);

  const guest = await browser.open(MEET);
  await guest.enter();
  // By the page's own clock, which is late when the answer is.
  const first = guest.page.evaluate(
    () =>
      new Promise((resolve) => {
        // Whichever comes first decides, since a promise ignores later calls of resolve: the
        // answer, or 1.5 seconds after the hang-up was told.
        document.addEventListener('__qvMed', ({ detail }: CustomEventInit<string>) => {
          if (detail?.includes('"k":"hang"')) setTimeout(resolve, 1500, 'the clock');
          if (detail?.includes('"k":"tap"')) resolve('the answer');
        });
      }),
  );
  expect(await guest.port.ask({ c: 'tap', b: 'LEAVE' }, 'tap')).toMatchObject({ ok: true });
  expect(await first).toBe('the answer');
});

test('a host who is asked in other words has not left', async () => {
  const { page, port, enter } = await browser.open(`${MEET}?host=me`);
  await page.evaluate(() => {
    // Changed in the template before the call is entered, so the question already has the other
    // words when it is shown.
    const question = document.querySelector<HTMLTemplateElement>('#confirmation')!.content;
    question.querySelector('[data-does="hang-up"]')!.textContent = 'Leave it to them';
  });
  await enter();
  // The add-on doesn't press a button whose words it doesn't know, and must not report success
  // either.
  expect(await port.ask({ c: 'tap', b: 'LEAVE' }, 'tap')).toMatchObject({ ok: false });
  // The question covers the button, and the call goes on.
  expect((await port.next('ui')).ctl).toContain('LEAVE');
});

test("without the app, the person has the page's own buttons", async () => {
  // A browser of its own, because the app's page is closed in this test and the others still need
  // theirs.
  const alone = await openMeetingBrowser();
  onTestFinished(() => alone.close());
  const { page, port, enter } = await alone.open(ZOOM);
  await enter();
  await port.ask({ c: 'panel', b: 'CHAT' }, 'tap');
  const leave = page.getByLabel('Leave');
  // While the app is there the page's button is hidden, so its return below is a real change.
  await expect.poll(() => leave.isVisible()).toBe(false);
  await alone.context
    .pages()
    .find((other) => other.url().startsWith('chrome-extension:'))
    ?.close();
  // Not under the chat, which the app had stretched over the whole page.
  await leave.click();

  // The second case is a page that is opened when the app is already gone.
  const late = await alone.context.newPage();
  await late.goto(MEET);
  await late.locator('[data-does="ask"]').click();
  await late.evaluate(() => window.meeting.admit());
  // Longer than the add-on takes to hide them.
  await late.waitForTimeout(3000);
  await late.getByLabel('Turn off microphone').click();
  await late.getByLabel('Leave call').click();
});

test('the microphone is pressed three times at most, and not again once the person has touched it', async () => {
  const { page, port, enter } = await browser.open(MEET);
  await enter();
  // It can be switched off, and then never on again.
  await page.evaluate(() => {
    const keepOff = (event: Event) => {
      if (event.target instanceof Element && event.target.ariaLabel === 'Turn on microphone') event.stopPropagation();
    };
    // Caught on the way down, before the button gets it, so the page never switches the microphone
    // on.
    document.addEventListener('click', keepOff, true);
  });
  // Started early and awaited in the last line, as this record may come at any moment of the test.
  const talk = port.next('est', ({ tx, spk }) => tx === 1 && spk === 1);
  const presses = await watchPresses(page);
  // Three presses: one that switches off and two that fail to switch on again. The state goes from
  // 0 to 1, which here means off.
  expect(await port.ask({ c: 'unmute' }, 'unmute')).toMatchObject({ r: 'off', was: 0, now: 1, taps: 3 });
  expect(await presses()).toEqual(['Turn off microphone', 'Turn on microphone', 'Turn on microphone']);

  await port.ask({ c: 'bar', v: true }, 'chrome');
  const cancelled = port.next('unmute');
  const touched = port.next('mictouch');
  // Sent without waiting for the answer, because the person's click has to fall into the time
  // while the add-on is still trying.
  port.send({ c: 'unmute' });
  // Forced, so that Playwright's own checks don't delay the click.
  await page.getByLabel('Turn on microphone').click({ force: true });
  expect(await cancelled).toMatchObject({ r: 'cancelled', was: 1, now: -1 });
  await touched;
  const pressed = await presses();
  // There is no event for a press that doesn't happen, so time has to pass before the lists are
  // compared.
  await page.waitForTimeout(3000);
  expect(await presses()).toEqual(pressed);
  expect(await talk).toMatchObject({ live: 1, snd: 1, td: expect.stringMatching(/^[01]-0-live-1$/), nul: 0, oth: 0 });
});

test('join is pressed once, and only as the person had asked', async () => {
  const { page, port } = await browser.open(MEET);
  const presses = await watchPresses(page);
  // Gives the reason why join was not pressed, or an empty text when there is none.
  const join = async (mu?: 0 | 1, cam?: 0 | 1) => (await port.ask({ c: 'join', mu, cam }, 'join')).why;

  expect(await join()).toBe('name');
  expect(await port.ask({ c: 'name', v: 'Ana' }, 'name')).toEqual({ k: 'name', ok: true, why: '' });
  // The first 1 asks for a microphone that is off, but it is still on, so nothing is pressed.
  expect(await join(1, 1)).toBe('state');
  await page.getByLabel('Turn off microphone').click();
  // The page starts its microphone anew, and its buttons could still change.
  await page.evaluate(() => navigator.mediaDevices.getUserMedia({ audio: true }).then(() => undefined));
  expect(await join(1, 1)).toBe('media');
  expect(await presses()).toEqual(['Turn off microphone']);

  // Without wishes there is no state to compare, and join is pressed. The second call follows once
  // the first is answered, and also gives no reason, but presses nothing more.
  expect([await join(), await join(1, 1)]).toEqual(['', '']);
  expect(await presses()).toEqual(['Turn off microphone', 'Ask to join']);
});

/** Every press of a button that reaches the page, by the button's words. */
async function watchPresses(page: Page): Promise<() => Promise<readonly string[]>> {
  // The list lives in the page and only a handle to it is kept, so each later call reads it as it
  // is then.
  const presses = await page.evaluateHandle(() => {
    const seen: string[] = [];
    const note = ({ target }: Event) => {
      // A click on an icon inside a button counts for the button, and clicks elsewhere are left
      // out.
      const button = target instanceof Element ? target.closest('button') : null;
      if (button) seen.push(button.ariaLabel ?? button.textContent.trim());
    };
    // The window is the first to get a click on its way down, so presses that a listener on the
    // document stops are noted too.
    window.addEventListener('click', note, true);
    return seen;
  });
  return () => presses.jsonValue();
}
