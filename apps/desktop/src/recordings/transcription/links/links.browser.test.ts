import { beforeAll, expect, test, vi } from 'vitest';
import { NUMBER_WORDS } from '@dev/sound/numbers';
import {
  type AppWindow,
  isJobDone,
  jobInBrief,
  jobsIn,
  openApp,
  orderFault,
  spokenWordsIn,
  startTranscriptionServices,
  transcribeCalls,
  whenJob,
} from '@dev/testing/recording/transcription-app';
import { fieldsOf } from '@/domain/unknown-value';

startTranscriptionServices();

/** Stands still in the page until a test moves it. */
const clock = { ahead: 0, timers: new Map<number, () => void>() };

function holdIntervals(page: Window): void {
  const PageDate = Reflect.get(page, 'Date') as DateConstructor;
  const now = PageDate.now.bind(PageDate);
  PageDate.now = () => now() + clock.ahead;
  const { setInterval: repeat, clearInterval: end } = page;
  Object.assign(page, {
    setInterval(run: () => void, ms: number) {
      const id = repeat.call(page, run, ms);
      if (ms === 15_000) clock.timers.set(id, run);
      return id;
    },
    clearInterval(id: number) {
      clock.timers.delete(id);
      end.call(page, id);
    },
  });
}

function moveClock(seconds: number): void {
  for (let moved = 0; moved < seconds; moved += 15) {
    clock.ahead += 15_000;
    for (const run of clock.timers.values()) run();
  }
}

let here: AppWindow;
beforeAll(async () => {
  here = await openApp('links@example.org', { prepare: holdIntervals });
});

const link = (url: string) => ({ kind: 'link', url, diarization: false }) as const;
const hostCalls = (member: string) => here.app.host.calls.filter((call) => call.member === member);
const downloads = () => hostCalls('media.extractUrl').length;
/** Gives the id of the job that this makes. */
async function idOfJob(begin: () => unknown): Promise<string> {
  const known = new Set(jobsIn(here).map(({ id }) => id));
  await begin();
  return vi.waitFor(() => {
    const made = jobsIn(here).find(({ id }) => !known.has(id));
    if (!made) throw new Error('No job was made.');
    return made.id;
  });
}
const jobOf = (id: string) => jobsIn(here).find((job) => job.id === id);

const noteOf = (id: string) => here.app.documentsBackend.get(id);
const wordsOf = (rounds: number) => Array.from({ length: rounds }, () => NUMBER_WORDS.join(' ')).join(' ');

test('a link becomes a note that is called like the talk, with every word once', async () => {
  const { noteId } = await here.app.startNotesCapture(link(' talks.example/garden '));
  const { originalUrl } = await whenJob(here, 'A garden in one year', isJobDone);
  expect(originalUrl).toBe('https://talks.example/garden');
  await vi.waitFor(async () => expect((await noteOf(noteId)).title).toBe('A garden in one year'));
  const { content } = await noteOf(noteId);
  expect(spokenWordsIn(content)).toBe(wordsOf(3));
  expect(content).toMatch(/data-source="link" data-label="A garden in one year"/);
  expect(here.app.linksAtWork()).toBe(0);
});

const REFUSED: readonly (readonly [link: string, reason: RegExp])[] = [
  ['https://us02web.zoom.us/j/12345678901', /Zoom call/],
  ['MEET.GOOGLE.COM/ABC-DEFG-HIJ', /Google Meet call/],
  ['https://x.safelinks.protection.outlook.com/?url=https%3A%2F%2Facme.webex.com%2Fmeet%2Fana', /Webex call/],
  ['https://www.google.com/url?q=https://teams.live.com/meet/9341234567890', /Microsoft Teams call/],
  ['file:///etc/passwd', /begin with https/],
  ['ftp://talks.example/garden', /begin with https/],
  ['https://ana:secret@talks.example/garden', /a password/],
  ['the talk about gardens', /no link/],
  ['garden', /no link/],
  [' ', /needsInput/],
];

test('calls, passwords and what is no web page never reach the host, and leave nothing behind', async () => {
  const left = async () => [downloads(), jobsIn(here).length, (await here.app.documentsBackend.list()).length];
  const before = await left();
  for (const [url, reason] of REFUSED) {
    await expect(here.app.startNotesCapture(link(url)), url).rejects.toThrow(reason);
  }
  expect(await left()).toEqual(before);
});

test('the recording of a call gets as far as the host, which may not know the site', async () => {
  const before = downloads();
  for (const url of ['https://zoom.us/rec/share/abc', 'https://acme.sharepoint.com/:v:/s/team/Ex']) {
    await here.app.startNotesCapture(link(url));
    const { error } = await whenJob(here, url, ({ status }) => status === 'failed');
    expect(error).toMatch(/^Unsupported URL/);
  }
  expect(downloads()).toBe(before + 2);
});

test('a token stays in the source of the transcript, and the job finds its way with it after the page was killed', async () => {
  const url = 'https://drive.example/shared/plan.m4a?access_token=very-secret-4711';
  const told = () =>
    JSON.stringify([
      here.app.useNotificationsStore.getState(),
      here.app.useProcessesStore.getState().localProcesses,
      hostCalls('logs.appendErrorLog'),
    ]);
  await orderFault({ call: '/v1/transcribe/jobs', status: 500, body: `Refused ${url}` });
  const { noteId } = await here.app.startNotesCapture(link(url));
  await whenJob(here, 'plan.m4a', ({ status }) => status === 'failed');
  expect(told()).toContain('drive.example');
  expect(told()).not.toContain('4711');

  const failed = { filename: 'plan.m4a', status: 'failed' };
  await vi.waitFor(() => expect(here.app.storedJobs()).toContainEqual(expect.objectContaining(failed)));
  here.kill();
  here = await openApp('links@example.org', { prepare: holdIntervals });
  const { id } = await whenJob(here, 'plan.m4a', ({ status }) => status === 'failed');
  await here.app.useTranscriptionStore.getState().resumeJob(id);
  expect(downloads()).toBe(0);
  const { title, content } = await noteOf(noteId);
  expect(spokenWordsIn(content)).toBe(wordsOf(1));
  expect(content).toMatch(/data-label="plan.m4a"[^>]*very-secret-4711/);
  expect(title).not.toContain('4711');
  expect(told()).not.toContain('4711');
  await vi.waitFor(() => expect(JSON.stringify(here.app.storedJobs())).not.toContain('4711'));
});

test('a page that is killed during a download has to be told to go on', async () => {
  await here.app.startNotesCapture(link('https://talks.example/slow'));
  await vi.waitFor(() => expect(here.app.linksAtWork()).toBe(1));
  await vi.waitFor(() => expect(JSON.stringify(here.app.storedJobs())).toContain('slow'));
  here.kill();
  here = await openApp('links@example.org', { prepare: holdIntervals });
  const { id } = await whenJob(here, 'https://talks.example/slow', ({ status }) => status === 'paused');
  const { resumeJob, cancelJob } = here.app.useTranscriptionStore.getState();
  const going = resumeJob(id);
  await vi.waitFor(() => expect(here.app.linksAtWork()).toBe(1));
  cancelJob(id);
  await going;
});

const pressInDialog = async (name: string) => {
  const find = () => [...here.page.document.querySelectorAll('button')].find((one) => one.textContent === name);
  await vi.waitFor(() => expect(find()).toBeDefined());
  find()?.click();
};

test('a site that wants somebody signed in asks for a profile, and without one the link stays closed', async () => {
  const { createLinkJob, resumeJob } = here.app.useTranscriptionStore.getState();
  const closing = createLinkJob('https://talks.example/members', { diarization: false });
  await pressInDialog('Cancel');
  await closing;
  const job = jobsIn(here).at(-1);
  expect(job && jobInBrief(job)).toMatch(/failed,failed,Without one of your browsers/);
  const { requestId } = fieldsOf(hostCalls('media.extractUrl').at(-1)?.input[0]);
  expect(hostCalls('media.cancelExtractUrl').at(-1)?.input).toEqual([requestId]);

  const going = resumeJob(job?.id ?? '');
  expect(here.page.document.body.textContent).not.toContain('Its passwords are locked.');
  await pressInDialog('Use Firefox (Home)');
  await going;
  await whenJob(here, 'For members: the cellar', isJobDone);
});

test('of several links one can be cancelled at any stage, and the others arrive', async () => {
  const { createLinkJob, cancelJob } = here.app.useTranscriptionStore.getState();
  const texts = (await here.app.documentsBackend.list()).length;
  const stages = [
    ['https://talks.example/silent', 'openingLink'],
    ['https://talks.example/garden', 'openingLink'],
    ['https://talks.example/garden', 'processing'],
    ['https://talks.example/garden', 'finalizing'],
  ] as const;
  const other = await idOfJob(() => void createLinkJob('https://talks.example/garden', { diarization: false }));
  for (const [url, wanted] of stages) {
    let going: Promise<void> | undefined;
    const id = await idOfJob(() => void (going = createLinkJob(url, { diarization: false })));
    await whenJob(here, id, ({ stage }) => stage === wanted);
    cancelJob(id);
    await going;
    expect(jobOf(id)?.status).toBe('canceled');
  }
  await whenJob(here, other, isJobDone);
  await vi.waitFor(() => expect(here.app.linksAtWork()).toBe(0));
  expect((await here.app.documentsBackend.list()).length).toBe(texts + 1);
});

test('a server that falls silent ends the wait after 1,020 s, and nothing is downloaded again', async () => {
  const before = downloads();
  let noteId = '';
  const id = await idOfJob(async () => {
    ({ noteId } = await here.app.startNotesCapture(link('https://talks.example/garden')));
  });
  // An hour's download isn't taken for silence.
  moveClock(3_600);
  const { checkpoint } = await whenJob(here, id, (job) => job.checkpoint !== undefined);
  await orderFault({ call: `/v1/transcribe/jobs/${checkpoint?.jobId}/run`, silent: true });
  await vi.waitFor(async () => expect((await transcribeCalls()).at(-1)).toMatch(/run$/));
  moveClock(1_005);
  expect(jobOf(id)?.status).toBe('processing');
  moveClock(15);
  await vi.waitFor(() =>
    expect(jobOf(id)).toMatchObject({ status: 'failed', error: expect.stringMatching(/come to a halt/) }),
  );
  await here.app.useDocumentsStore.getState().updateDocument(noteId, { title: 'My own' });
  await here.app.useTranscriptionStore.getState().resumeJob(id);
  expect(downloads()).toBe(before + 1);
  const { title, content } = await noteOf(noteId);
  expect([title, spokenWordsIn(content)]).toEqual(['My own', wordsOf(3)]);
});
