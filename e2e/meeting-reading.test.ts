/** What the add-on reads off a meeting page, and what it presses there. Each case is the least HTML that shows it. */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type Meeting, type MeetingBrowser, openMeetingBrowser } from '../dev/meeting-pages/meeting-browser';
import type { UiRecord } from '../meeting/src/records';

const MEET = 'https://meet.google.com/abc-defg-hij';
const ZOOM = 'https://us02web.zoom.us/meeting';

let browser: MeetingBrowser;
beforeAll(async () => {
  browser = await openMeetingBrowser();
});
afterAll(() => browser?.close());

type Cases = readonly (readonly [what: string, html: string, expected: Partial<UiRecord>])[];

const LEAVE_CALL = '<button aria-label="Leave call"></button>';

const MEET_CASES: Cases = [
  [
    'of two microphones the one beside the button that leaves',
    `<p><button data-is-muted="true" aria-label="Turn on microphone"></button></p>
     <div><p><button data-is-muted="false" aria-label="Turn off microphone"></button></p>${LEAVE_CALL}</div>`,
    { mu: 0, num: 'abc-defg-hij' },
  ],
  [
    'buttons under a dialog',
    `<div aria-hidden="true"><button data-is-muted="true" aria-label="Activar micrófono"></button>
     <button data-is-muted="false" aria-label="Turn off camera"></button></div>`,
    { mu: 1, cam: 1 },
  ],
  [
    'a visible microphone before a hidden one',
    `<p hidden><button data-is-muted="true" aria-label="Turn on microphone"></button></p>
     <p><button data-is-muted="false" aria-label="Turn off microphone"></button></p>`,
    { mu: 0 },
  ],
  ['who wants to join', '<p>Ana Ruiz wants to join<button>Admit</button></p>', { adm: 'Ana Ruiz', ctl: ['ADMIT'] }],
  ['who waits, by name alone', '<p><b>Luis</b> <i><button>Admitir</button></i></p>', { adm: 'Luis' }],
  ['unread messages', '<button aria-label="Chat with everyone">chat 3</button>', { un: 3, pan: '' }],
  ['an open panel', '<button aria-label="People" aria-pressed="true"></button>', { pan: 'PARTICIPANTS' }],
  ['words that are too long for a button', `<button>Admit ${'and more '.repeat(7)}</button>`, { ctl: [] }],
  [
    'the way in for a guest, with the name of an icon',
    '<button>person_add Continuar como invitado</button>',
    { ent: 1, stp: 'guest', jb: '' },
  ],
  [
    'the entry page',
    '<input placeholder="Tu nombre"><button> Unirse ahora </button>',
    { stp: 'name', jb: 'Unirse ahora' },
  ],
  [
    'what the text says',
    '<p>Recording in progress. The host muted you. You have been removed. Eva (Host, me)</p>',
    { rec: 1, hm: 1, why: 'kick', host: 1 },
  ],
];

const ZOOM_CASES: Cases = [
  ['no hidden control', '<p hidden><button aria-label="Unmute my microphone"></button></p>', { mu: -1, ctl: [] }],
  ['a Spanish microphone', '<button aria-label="Silenciar mi micrófono"></button>', { mu: 0, ctl: ['MUTE'] }],
  [
    'the number and the passcode',
    '<p>ID de reunión: 987 6543 2109</p><p>Passcode: abc123</p>',
    { num: '98765432109', pwd: 'abc123' },
  ],
  ['its connecting screen', '<button aria-label="Join Audio"></button><p>Connecting…</p>', { aud: 1, cnx: 1 }],
  ['an empty page', '', { vis: 0, ent: 0 }],
];

test.each([
  [MEET, MEET_CASES],
  [ZOOM, ZOOM_CASES],
])('reads off %s', async (address, cases) => {
  const meeting = await browser.open(address);
  for (const [what, html, expected] of cases) expect(await read(meeting, html), what).toMatchObject(expected);
});

test('each situation of the entry page is told once, and a refusal by its cause', async () => {
  const codes = async (address: string, ...pages: readonly string[]) => {
    const meeting = await browser.open(address);
    for (const html of pages) await read(meeting, html);
    return meeting.port.records.flatMap((record) => (record.k === 'pant' ? record.c : []));
  };
  const refused = '<p>No puedes unirte a esta videollamada.</p>';
  const robots = '<iframe src="/recaptcha" width="300" height="150"></iframe><p>I am not a robot</p>';
  expect(
    await codes(
      MEET,
      `${refused}<p>Nadie respondió a tu solicitud</p>`,
      refused,
      refused,
      robots,
      'End-to-end encrypted',
    ),
  ).toEqual(['no_admitido', 'rechazo', 'captcha', 'cifrado_meet']);
  expect(await codes(ZOOM, `${refused}<p>Nadie respondió a tu solicitud</p>`, 'End-to-end encrypted')).toEqual([
    'rechazo',
    'no_admitido',
    'cifrado',
  ]);
});

test('only the words that ask to tap Allow are hidden, never a part of the call', async () => {
  const meeting = await browser.open(ZOOM);
  await read(
    meeting,
    `<div id="hint"><p>Tap “Allow” to use your microphone</p><button aria-label="close">×</button></div>
     <div id="call"><p>Toca Permitir</p><video></video></div>`,
  );
  const { page } = meeting;
  expect(await page.locator('#hint').isVisible()).toBe(false);
  expect(await page.getByText('Toca Permitir').isVisible()).toBe(false);
  expect(await page.locator('#call').evaluate((call) => getComputedStyle(call).display)).toBe('block');
});

test("the page's bar is hidden inside the call until the app asks for it, and sharing never starts", async () => {
  const { page, port, enter } = await browser.open(MEET);
  await enter();
  const leave = page.getByLabel('Leave call');
  await expect.poll(() => leave.isVisible()).toBe(false);
  expect(await page.locator('#self-view').isVisible()).toBe(true);
  await expect.poll(() => port.records).toContainEqual({ k: 'chrome', v: 'MUTE+VIDEO+LEAVE boxes=2 top=1' });

  expect((await port.ask({ c: 'bar', v: true }, 'chrome')).v).toBe('shown');
  await port.next('ui', ({ ob }) => ob === 1);
  expect(await leave.isVisible()).toBe(true);

  await page.getByLabel('More options').click();
  const shared = port.next('share');
  await page.getByText('Present now').click();
  await shared;
  expect(await page.locator('.menu').isVisible(), 'the page closes its menu on a press that reaches it').toBe(true);
});

test('a control is pressed at its innermost element, and a draft is written but not sent', async () => {
  const meeting = await browser.open(MEET);
  const { page, port } = meeting;
  await read(
    meeting,
    `<ul><li aria-label="People"><button aria-label="People" onclick="this.setAttribute('aria-pressed', 'true')">
     </button></li></ul><textarea placeholder="Send a message"></textarea><button onclick="this.remove()">👍🏽</button>`,
  );
  expect(await port.ask({ c: 'tap', b: 'PARTICIPANTS' }, 'tap')).toMatchObject({ ok: true });
  expect(await port.ask({ c: 'tap', b: 'constructor' }, 'tap')).toMatchObject({ ok: false });
  expect(await port.ask({ c: 'react', v: '👍🏽\uFE0F' }, 'tap')).toEqual({ k: 'tap', b: 'REACTIONS', ok: true });
  expect(await port.ask({ c: 'draft', v: 'On my way' }, 'draft')).toEqual({ k: 'draft', ok: true });
  expect(await page.locator('textarea').inputValue()).toBe('On my way');
});

test('a frame inside the page presses nothing, but its own camera follows the heat', async () => {
  const { page, framePorts } = await browser.open(MEET);
  await page.evaluate(() => {
    const frame = document.createElement('iframe');
    frame.src = location.href;
    document.body.append(frame);
  });
  await expect.poll(framePorts).toHaveLength(1);
  const [port] = framePorts();
  port?.send({ c: 'tap', b: 'MUTE' });
  port?.send({ c: 'heat', fps: 10 });
  const frame = page.frames()[1];
  await expect.poll(() => frame?.evaluate(() => window.__qvPillarbox?.cap)).toBe('1024x576@10');
  expect(port?.records.map(({ k }) => k)).not.toContain('tap');
});

let pages = 0;

/** Puts the page's content in place, and gives the first report that was made of it. */
async function read({ page, port }: Meeting, html: string): Promise<UiRecord> {
  pages += 1;
  const mark = `#${pages}`;
  const report = port.next('ui', ({ href }) => href.endsWith(mark));
  await page.evaluate(
    ([content, hash]) => {
      document.body.innerHTML = content ?? '';
      location.hash = hash ?? '';
    },
    [html, mark],
  );
  return report;
}
