/*
 * Drives the panels of a meeting's transcript in a real browser, through whole notes and the
 * labels of their buttons, and checks the text, the messages and the calls that follow. One host,
 * one cloud and one recorded meeting serve the tests, and they have to be in place before the
 * editor is imported. Host calls and notifications are emptied before each test. The browser's
 * list of requests isn't, so tests note its length first and compare only what comes after.
 * Sections get fresh block ids, which keeps state held under a section's key from reaching the
 * next test.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { commands, page, userEvent } from 'vitest/browser';
import { answerForMedia } from '@dev/host/media/bridge';
import { answerFromProcess, hostProcess } from '@dev/host/process';
import { recordingHost } from '@dev/host/recording-host';
import { seriousFaults } from '@dev/testing/accessibility';
import { connectToCloud } from '@dev/testing/cloud-page';
import type { OpenNote } from '@dev/testing/editor';
import {
  gapBetween,
  numbersMeetingText,
  numbersSaid,
  numbersSound,
  recordNumbersMeeting,
} from '@dev/workbench/recordings/numbers-meeting';
import '@/ui/kit.css';
import { fieldsOf } from '@/domain/unknown-value';
import { isActivityNotification } from '@/foundation/failures/notification-items';
import { isNode } from '@/text/note-schema/note-types';

const host = recordingHost();
const { url: hostUrl } = await commands.startVaults(location.origin);
afterAll(() => commands.stopVaults(hostUrl));
answerFromProcess(host, hostProcess(hostUrl));
answerForMedia(host, hostProcess(hostUrl), { enabled: false, cloudFallback: false });
// Set before the imports below, so that modules loaded by them find the bridge on the window.
Object.assign(window, { quenvarlis: host.bridge });

const cloud = await connectToCloud();
/**
 * Imported here and not at the top, because static imports run before any line of this module, and
 * so before the host and the cloud are ready.
 */
const { openNote, phoneKeyboard, settled } = await import('@dev/testing/editor');
const { api } = await import('@/foundation/cloud/api/api');
const { useNotificationsStore } = await import('@/foundation/failures/notifications');

/**
 * The replacement below calls this kept timer. Calling window.setTimeout from there would call
 * itself without end.
 */
const wait = window.setTimeout;
beforeAll(() => {
  // So long the page waits before it asks again whether the speakers are known.
  window.setTimeout = ((run: () => void, ms = 0) => wait(run, ms === 2000 ? 20 : ms)) as typeof wait;
});
afterAll(() => {
  window.setTimeout = wait;
});

/** 32 seconds. */
let sessionId = '';
beforeAll(async () => {
  await cloud.signIn('ana@example.org');
  // Recorded once. The tests differ in the turns and gaps they write down for this session, not in
  // its sound.
  sessionId = await recordNumbersMeeting(host.bridge, 2);
});
beforeEach(() => {
  useNotificationsStore.getState().clear();
  // Empties the host's own array in place, so the host goes on writing to the one that the tests
  // read.
  host.calls.length = 0;
});

async function open(text: string): Promise<OpenNote> {
  // The line below the transcript gives tests a place for the caret outside the section.
  const note = await openNote(`${text}\n\nbelow\n`);
  // Some tests close the note themselves, so close has to bear being called a second time.
  onTestFinished(() => note.close());
  return note;
}
let ids = 0;
const newId = () => `tx-${(ids += 1)}`;

const sectionIn = ({ view }: OpenNote): Node => {
  // Looked up in the current state at each call, so a check that is repeated by waitFor sees the
  // newest document.
  const section = view.state.doc.children.find((block) => isNode(block, 'transcription_block'));
  if (!section) throw new Error('There is no transcript.');
  return section;
};
/** Turns with who speaks, and whatever else stands between them. */
const shown = (note: OpenNote) =>
  sectionIn(note).children.map(
    (child) => (isNode(child, 'transcript_turn') ? `${String(child.attrs.name)}: ` : '') + child.textContent,
  );
/** Besides the log of what was sent. */
const messages = () =>
  useNotificationsStore
    .getState()
    .items.filter((item) => !isActivityNotification(item))
    .map(({ message }) => message);
/**
 * Exact, since "Tell the speakers apart" is also the beginning of "Tell the speakers apart again".
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * An element that isn't there gives undefined, which counts as not shown.
 */
const isShown = (selector: string) => document.querySelector(selector)?.checkVisibility() === true;
const LONG = { timeout: 20_000 };

test('missing words come back where they were said, once, and undo takes them out again', async () => {
  const text = numbersMeetingText({
    sessionId,
    blockId: newId(),
    missingGaps: [gapBetween(sessionId, 800, 20_800)],
    turns: [
      [0, 1],
      [21, 32],
    ],
  });
  // The title puts the picture at 10,000 ms. The words that come back must therefore be parted at
  // second 10: seconds 1 to 9 before it, 10 to 20 after it.
  const shot = '![Slide](data:, "quenvarlis-meeting-shot:r:10000")';
  const note = await open(text.replace('</div>', `</div>\n\nA remark\n\n${shot}`).replaceAll('Speaker 1', 'Ana'));
  note.select('below', 'after');
  // Taken before the press, to compare with what a single undo gives back.
  const { doc } = note.view.state;
  await button('Try again').click();
  // Two turns, the remark and the picture were there; the words that return add two turns. These
  // have no name, so they begin with a bare colon in the list below.
  await vi.waitFor(() => expect(sectionIn(note).childCount).toBe(6), LONG);
  expect(shown(note)).toEqual([
    'Ana: zero',
    'A remark',
    `: ${numbersSaid(1, 10)}`,
    '',
    `: ${numbersSaid(10, 21)}`,
    `Ana: ${numbersSaid(21, 32)}`,
  ]);
  const asked = host.calls.filter(({ member }) => member === 'media.meetingRange').map(({ input }) => input);
  // The range reaches 1500 ms beyond the gap on both sides, but not below zero: 800 − 1500 becomes
  // 0, and 20,800 + 1500 gives 22,300.
  expect(asked).toEqual([[{ sessionId, startMs: 0, endMs: 22_300 }]]);
  await vi.waitFor(() => expect(button('Try again').elements()).toEqual([]));
  expect(isShown('.qv-transcript-unlink-banner')).toBe(false);
  await note.press('Control+z');
  // Attributes are compared too, so undo must bring back the noted gap along with the old text.
  expect(note.view.state.doc.eq(doc)).toBe(true);
});

test('a word that was written down as the line broke doesn’t come back a second time', async () => {
  // The gap begins at second 3, yet the first turn already holds the word of that second. Only
  // seconds 4 to 7 may be added.
  const missingGaps = [gapBetween(sessionId, 3000, 8000)];
  const turns = [
    [0, 4],
    [8, 32],
  ] as const;
  const note = await open(numbersMeetingText({ sessionId, blockId: newId(), missingGaps, turns }));
  await button('Try again').click();
  await vi.waitFor(() => expect(sectionIn(note).childCount).toBe(3), LONG);
  expect(shown(note)[1]).toBe(`: ${numbersSaid(4, 8)}`);
});

test('where nothing at all was written down, all of it comes', async () => {
  const missingGaps = [gapBetween(sessionId, 3000, 8000)];
  const note = await open(numbersMeetingText({ sessionId, blockId: newId(), missingGaps, turns: [] }));
  await button('Try again').click();
  // With 1500 ms on either side the sound also holds seconds 2 and 8. No turn is there to compare
  // them with, so the bounds of the gap have to keep them out.
  await vi.waitFor(() => expect(shown(note)).toEqual([`: ${numbersSaid(3, 8)}`]), LONG);
  await vi.waitFor(() => expect(button('Try again').elements()).toEqual([]));
});

test('of three gaps one fails: the notice counts what is left, and can be closed', async () => {
  // The gaps are seconds 3 to 6, 10 to 13 and 20 to 23.
  const times = [3, 10, 20].map((second) => gapBetween(sessionId, second * 1000, second * 1000 + 3000));
  const turns = [
    [0, 3],
    [6, 10],
    [13, 20],
    [23, 32],
  ] as const;
  const note = await open(numbersMeetingText({ sessionId, blockId: newId(), missingGaps: times, turns }));
  const cut = host.answers.get('media.meetingRange') as (range: { startMs: number }) => unknown;
  onTestFinished(() => void host.answers.set('media.meetingRange', cut));
  host.answers.set('media.meetingRange', (range: { startMs: number }) => {
    // 8500 is 10,000 − 1500, the start of the range for the second gap, so that one alone fails.
    if (range.startMs === 8500) throw new Error('MEETING_TAKES_NOT_HERE');
    return cut(range);
  });
  await button('Try again').click();
  // This button appears only once the failed try is noted, so the click also waits for the retry
  // to end.
  await button('Close').click(LONG);
  // Seconds 10 to 13 stay missing, while the words of the other two gaps stand in their places.
  const said = [
    [0, 3],
    [3, 6],
    [6, 10],
    [13, 20],
    [20, 23],
    [23, 32],
  ] as const;
  expect(sectionIn(note).children.map(({ textContent }) => textContent)).toEqual(
    said.map(([from, to]) => numbersSaid(from, to)),
  );
  expect(messages()).toEqual(['Some of the meeting’s missing text could not be transcribed.']);
  // Closing takes the remaining gap and the mark of the failed try out of the note, and leaves the
  // session.
  expect(sectionIn(note).attrs['meetingAudio']).toEqual({ sessions: [sessionId] });
  expect(page.getByTestId('meeting-interrupted').elements()).toEqual([]);
});

test('without a line nothing is tried; the notice stays, and undo knows nothing of it', async () => {
  const missingGaps = [gapBetween(sessionId, 1000, 5000)];
  const note = await open(
    numbersMeetingText({
      sessionId,
      blockId: newId(),
      missingGaps,
      turns: [
        [0, 1],
        [5, 9],
      ],
    }),
  );
  note.select('below', 'after');
  // Gives undo a step that belongs to the writer.
  await note.type('!');
  const line = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  onTestFinished(() => line.mockRestore());
  await button('Try again').click();
  await expect.element(button('Close')).toBeVisible();
  // The gap lasts 4 seconds and is told as one minute.
  await expect.element(page.getByText('Text of 1 min is missing.')).toBeVisible();
  expect(host.calls.filter(({ member }) => member.startsWith('media.'))).toEqual([]);
  await note.press('Control+z');
  // The first undo takes back the exclamation mark. Had the note of the failed try entered the
  // history, undo would have met that first.
  expect(note.text()).toMatch(/below\n$/);
});

test('words that couldn’t be written are written by the next press, which asks nobody; ten presses in two views bring them once', async () => {
  const text = numbersMeetingText({
    sessionId,
    blockId: newId(),
    missingGaps: [gapBetween(sessionId, 1000, 5000)],
    turns: [
      [0, 1],
      [5, 9],
    ],
  });
  // Both notes hold the same block id, so their views compete for the same claim.
  const [note, other] = [await open(text), await open(text)];
  await expect.element(button('Try again').nth(1)).toBeVisible();
  const pressAll = () => {
    for (let press = 0; press < 10; press += 1) {
      // Clicks the elements directly, with nothing awaited in between, so the presses of both
      // views fall into one go.
      for (const own of button('Try again').elements()) (own as HTMLElement).click();
    }
  };
  pressAll();
  // Locked while the words are still on their way: they arrive, but can't be written and are held
  // for the next try.
  await note.give({ readOnly: true });
  await vi.waitFor(() => expect(messages()).toEqual([expect.stringContaining('is locked')]), LONG);
  const { length } = host.calls;
  await note.give({ readOnly: false });
  await expect.element(button('Try again').nth(1)).toBeVisible();
  pressAll();
  const words = ['Speaker 1: zero', `: ${numbersSaid(1, 5)}`, `Speaker 1: ${numbersSaid(5, 9)}`];
  await vi.waitFor(() => expect(shown(note)).toEqual(words));
  // No further call to the host shows that the second try wrote the words that were held.
  expect(host.calls).toHaveLength(length);

  // The other view doesn't know yet.
  pressAll();
  await vi.waitFor(() => expect(shown(other)).toEqual(words), LONG);
  expect(other.text()).toBe(note.text());
});

// Who said what

performance.setResourceTimingBufferSize(10_000);
/** What was asked of the server about jobs, without their ids. */
const speakerCalls = () =>
  performance
    .getEntriesByType('resource')
    .map(({ name }) => new URL(name).pathname)
    .filter((path) => path.startsWith('/v1/transcribe/'))
    .map((path) => path.split('/').slice(5).join('/'));
/** Holds back what the server says of speakers until the function is called that this gives. */
function holdSpeakers(): () => void {
  const { fetch } = window;
  let letGo = () => {};
  // The promise runs its function at once, so letGo is already the real release when it is
  // returned below.
  const released = new Promise<void>((resolve) => (letGo = resolve));
  window.fetch = async (...request) => {
    // Only addresses that end in /speakers wait. The report to speakers/delivery passes.
    if (new Request(...request).url.endsWith('/speakers')) await released;
    return fetch(...request);
  };
  onTestFinished(() => {
    // Also lets go when a test fails early, so that no request is left hanging.
    letGo();
    window.fetch = fetch;
  });
  return letGo;
}
const isTelling = () => expect.element(page.getByText('Telling the speakers apart…'), LONG).toBeVisible();

test('turns are divided among those who speak; what somebody changed stays, and so does a name', async () => {
  const before = speakerCalls().length;
  const turns = [
    [0, 12],
    [12, 20],
    [20, 24],
    [24, 32],
  ] as const;
  const text = numbersMeetingText({ sessionId, blockId: newId(), turns });
  // The words of seconds 20 to 24 are replaced by some that the recording doesn't hold.
  const note = await open(text.replace(`\n\n${numbersSaid(20, 24)}\n`, '\n\nsomething else was said\n'));
  note.select('two', 'after');
  await note.type(' and a half');
  await button('Tell the speakers apart').click();
  // Next to words that nobody heard, another speaker may have begun.
  await expect.element(page.getByText('It isn’t certain who speaks in 2 turns.'), LONG).toBeVisible();
  // The voices change every 8 seconds, so the first turn is cut at 8 and the second at 16. The
  // typed words stay with the turn they were written in.
  const said = [
    'Speaker 1: zero one two and a half three four five six seven',
    `Speaker 2: ${numbersSaid(8, 12)}`,
    `Speaker 2: ${numbersSaid(12, 16)}`,
    `Speaker 1: ${numbersSaid(16, 20)}`,
    'Speaker 1: something else was said',
    `Speaker 1: ${numbersSaid(24, 32)}`,
  ];
  expect(shown(note)).toEqual(said);
  // The empty entry is the creation of the job, whose path has nothing after the place of an id.
  const calls = ['', 'audio/original', 'speakers', 'speakers', 'speakers', 'speakers/delivery'];
  await vi.waitFor(() => expect(speakerCalls().slice(before)).toEqual(calls));

  // The second turn is the first one of Speaker 2. Its new name has to reach the other turn of
  // that speaker too.
  await userEvent.click(document.querySelectorAll('.qv-turn-rename')[1]!);
  await userEvent.keyboard('Eva{Enter}');
  const { doc } = note.view.state;
  await button('Tell the speakers apart again').click();
  // The first round made six calls. The second needs neither a new job nor the sound again.
  await vi.waitFor(() => expect(speakerCalls().slice(before + 6)).toEqual(['speakers', 'speakers/delivery']), LONG);
  expect(note.view.state.doc.eq(doc)).toBe(true);
  expect(shown(note)).toEqual(said.map((turn) => turn.replace('Speaker 2', 'Eva')));
});

test('the voices fit the text as it is when they come, and the caret stays where somebody writes', async () => {
  const note = await open(
    numbersMeetingText({
      sessionId,
      blockId: newId(),
      turns: [
        [0, 16],
        [16, 32],
      ],
    }),
  );
  const letGo = holdSpeakers();
  await button('Tell the speakers apart').click();
  await isTelling();
  note.select('ten', 'after');
  await note.type(' and');
  // Leaves a word unfinished on the phone's keyboard. Writing the turns now would disturb it.
  await phoneKeyboard.show(' a');
  letGo();
  await expect.element(page.getByText('Writing down who said what…'), LONG).toBeVisible();
  await settled();
  // The voices are known by now, but the text must stay in two turns until the word is taken.
  expect(sectionIn(note).childCount).toBe(2);
  await phoneKeyboard.take(' a');
  await vi.waitFor(() => expect(sectionIn(note).childCount).toBe(4), LONG);
  // Typed without placing the caret again: it lands after "and a" only if the caret survived the
  // division into four turns.
  await note.type(' half');
  // The spoken words repeat after 16 seconds, so the last two turns read like the first two,
  // without what was typed.
  expect(shown(note)).toEqual([
    `Speaker 1: ${numbersSaid(0, 8)}`,
    `Speaker 2: ${numbersSaid(8, 16).replace('ten', 'ten and a half')}`,
    `Speaker 1: ${numbersSaid(0, 8)}`,
    `Speaker 2: ${numbersSaid(8, 16)}`,
  ]);
  await expect.element(page.getByTestId('meeting-speakers')).not.toBeInTheDocument();
});

const WHOLE = { turns: [[0, 32]] } as const;
/**
 * Four turns of 8 seconds with the speakers alternating: seconds 0 and 16 begin Speaker 1, seconds
 * 8 and 24 Speaker 2.
 */
const WHOLE_SAID = [0, 8, 16, 24].map((from, index) => `Speaker ${1 + (index % 2)}: ${numbersSaid(from, from + 8)}`);

test('a note that is closed gets its voices when it is opened again, and the server hears once how many', async () => {
  const note = await open(numbersMeetingText({ sessionId, blockId: newId(), ...WHOLE }));
  const before = speakerCalls().length;
  const letGo = holdSpeakers();
  await button('Tell the speakers apart').click();
  await isTelling();
  const text = note.text();
  note.close();
  letGo();
  await vi.waitFor(() => expect(messages()).toEqual([expect.stringContaining('once its transcript is open')]), LONG);
  // The saved text has the same block id, by which the waiting voices find their section.
  const again = await open(text);
  await vi.waitFor(() => expect(shown(again)).toEqual(WHOLE_SAID), LONG);
  // Opened once more with the voices in it, which must not lead to a second report.
  await open(again.text());
  const delivered = () =>
    speakerCalls()
      .slice(before)
      .filter((call) => call.endsWith('delivery'));
  await vi.waitFor(() => expect(delivered()).toHaveLength(1));
});

const undo = (note: OpenNote) => note.press('Control+z');

test.each<[what: string, take: (note: OpenNote) => Promise<unknown>, giveBack: (note: OpenNote) => Promise<unknown>]>([
  ['deleted', () => page.getByRole('button', { name: 'Delete transcript' }).click(), undo],
  ['locked', (note) => note.give({ readOnly: true }), (note) => note.give({ readOnly: false })],
  [
    'no longer linked to its recording',
    async (note) => {
      // Deletes 30 of the 32 words, which is enough to break the link with the recording.
      note.select(numbersSaid(0, 30));
      await note.press('Delete');
    },
    undo,
  ],
])('a transcript that is %s meanwhile stays so; given back, it has its voices', async (_what, take, giveBack) => {
  const note = await open(numbersMeetingText({ sessionId, blockId: newId(), ...WHOLE }));
  const letGo = holdSpeakers();
  await button('Tell the speakers apart').click();
  await isTelling();
  await take(note);
  const text = note.text();
  // Taking the transcript away can push a message of its own, such as the warning about a lost
  // link. Only what follows counts here.
  useNotificationsStore.getState().clear();
  letGo();
  await vi.waitFor(() => expect(messages()).toEqual([expect.stringContaining('once its transcript is open')]), LONG);
  // The voices have come by now and must leave the text as the person made it.
  expect(note.text()).toBe(text);
  await giveBack(note);
  await vi.waitFor(() => expect(shown(note)).toEqual(WHOLE_SAID), LONG);
});

const NOT_READY = { status: 409, body: { detail: 'Gone', error: { code: 'SPEAKERS_AUDIO_NOT_READY' } } };
const SEND = 'audio/original';
const ASK = ['speakers', 'speakers', 'speakers'];

// Each row says what is lost before the press and which calls must follow. With isKnown false the
// note lacks the address of the sound, so the page first asks about uploads.
test.each<[what: string, lose: (jobId: string) => Promise<unknown>, calls: string[], isKnown?: boolean]>([
  ['nothing is sent again after the page died', async () => {}, ASK],
  ['a page that died before it knew that all was sent asks for that', async () => {}, ['uploads', ...ASK], false],
  [
    'sound that the server has lost is sent again',
    (jobId) => cloud.order({ call: `/v1/transcribe/jobs/${jobId}/speakers`, ...NOT_READY }),
    ['speakers', SEND, ...ASK],
  ],
  [
    'a job that the server has forgotten begins anew',
    (jobId) => api.transcribe.deleteJob(jobId),
    ['speakers', '', SEND, ...ASK],
  ],
])('%s', async (_what, lose, calls, isKnown = true) => {
  // Does by hand what an earlier page would have done: a job exists and its sound is uploaded
  // before the note is opened.
  const jobId = String(fieldsOf(await api.transcribe.createJob({}))['id']);
  const audio = new Blob([await numbersSound(2)]);
  const audioUrl = String(fieldsOf(await api.transcribe.uploadOriginalAudio(jobId, { audio }))['audio_url']);
  await lose(jobId);
  const note = await open(
    numbersMeetingText({ sessionId, blockId: newId(), jobId, ...(isKnown && { audioUrl }), ...WHOLE }),
  );
  // Counted after the preparation, so its own calls don't appear among those expected.
  const before = speakerCalls().length;
  await button('Tell the speakers apart').click();
  await vi.waitFor(() => expect(shown(note)).toEqual(WHOLE_SAID), LONG);
  await vi.waitFor(() => expect(speakerCalls().slice(before)).toEqual([...calls, 'speakers/delivery']));
  expect(messages()).toEqual([]);
});

test('the speakers of a recording that only the server has are told apart there; once it is deleted, the player says so', async () => {
  const { id } = fieldsOf(await api.transcribe.createJob({}));
  const audio = new Blob([await numbersSound(2)]);
  const audioUrl = String(fieldsOf(await api.transcribe.uploadOriginalAudio(String(id), { audio }))['audio_url']);
  const text = numbersMeetingText({ sessionId, blockId: newId(), audioUrl, ...WHOLE });
  // Empties the list of sessions, so the note points only to the sound on the server. The quotes
  // are escaped because the data stands in an HTML attribute.
  const elsewhere = text.replaceAll(/&quot;sessions&quot;:\[[^\]]*\]/g, '&quot;sessions&quot;:[]');
  const note = await open(elsewhere);
  await button('Tell the speakers apart').click();
  await vi.waitFor(() => expect(shown(note)).toEqual(WHOLE_SAID), LONG);
  note.close();

  await api.transcribe.deleteJob(String(id));
  // Another block id makes this a new section, without the state kept for the first one.
  await open(elsewhere.replaceAll('data-block-id="', 'data-block-id="b'));
  await button('Tell the speakers apart').click();
  await expect.element(page.getByTestId('transcript-audio-deleted'), LONG).toBeVisible();
  expect(messages()).toEqual([]);
});

test('everybody can see and use the panels, in every skin', async () => {
  // Brings out every sentence and button of the notice at once: an interruption, a gap and a
  // failed try.
  const stopped = { interruptedAtMin: 1, missingGaps: [gapBetween(sessionId, 0, 8000)], retryFailed: true } as const;
  const text = (turns: readonly (readonly [number, number])[]) =>
    numbersMeetingText({ sessionId, blockId: newId(), turns, ...stopped });
  // The low confidence goes to the first turn of the second section only, so one section shows the
  // plain offer and the other the panel with an uncertain turn.
  await open(
    [text([[8, 32]]), text([[8, 10]]).replace('data-name', 'data-speaker-confidence="0.4" data-name')].join('\n\n'),
  );
  await expect.element(page.getByText('It isn’t certain who speaks in one turn.')).toBeVisible();
  document.body.style.background = 'var(--bg)';
  expect(await seriousFaults()).toEqual([]);
});

test('who signs in meanwhile hears nothing of it, and no word goes into the note or out', async () => {
  const missingGaps = [gapBetween(sessionId, 0, 8000)];
  const note = await open(numbersMeetingText({ sessionId, blockId: newId(), missingGaps, turns: [[8, 32]] }));
  const letGo = holdSpeakers();
  await button('Tell the speakers apart').click();
  await isTelling();
  const cut = host.answers.get('media.meetingRange') as (range: object) => unknown;
  onTestFinished(() => void host.answers.set('media.meetingRange', cut));
  let goOn = () => {};
  host.answers.set('media.meetingRange', async (range: object) => {
    // goOn becomes the release only when the host is asked, and the answer waits until then.
    await new Promise<void>((resolve) => (goOn = resolve));
    return cut(range);
  });
  await button('Try again').click();
  const { doc } = note.view.state;
  // Another person signs in while both the speakers and the missing words are still on their way.
  await cloud.signIn('ben@example.org');
  const before = speakerCalls().length;
  letGo();
  goOn();
  // The offer is back because the section now has another key, under which nothing runs.
  await vi.waitFor(() => expect(button('Tell the speakers apart').elements()).toHaveLength(1));
  await expect.element(button('Try again')).toBeEnabled();
  // Gives a late write or message time to show up before the checks that there is none.
  await new Promise((resolve) => wait(resolve, 300));
  // The very same object, not just an equal one: nothing has changed the document in between.
  expect(note.view.state.doc).toBe(doc);
  expect(messages()).toEqual([]);
  // The one that was held back was Ana's.
  expect(speakerCalls().slice(before)).toEqual(['speakers']);
});
