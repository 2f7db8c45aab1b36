/*
 * Takes screenshots through a pretended host and checks where they end up in the note, and what
 * the person reads when there is none. The status and a kept picture live in the module under
 * test, not in the note, so `afterEach` dismisses them. The end of the captured sound gives the
 * moment of a picture, and each test starts with it at 65 seconds.
 */
import { recordingHost } from '@dev/host/recording-host';
import { answerForScreen, type ScreenshotAnswer } from '@dev/host/screen';
import { type OpenNote, openNote } from '@dev/testing/editor';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { insertMeetingRecordingBlock } from '@/recordings/inline-processing/meeting-block';
import { noteCapturedEnd, resetConnectionEpochs } from '@/recordings/live/stream/connection-epochs';
import { useMeetingStore } from '@/recordings/meeting/meeting-store';
import { translateNow } from '@/recordings/translate';
import { insertTranscriptTurnsBlock } from '@/text/transcript/insert-block';
import { meetingShotTimes } from '@/text/transcript/shots/extract';
import { buildTranscriptTurns } from '@/text/transcript/turns';
import { setImageStorage } from '../images/image-services';
import {
  dismissMeetingScreenshot,
  insertMeetingScreenshot,
  useMeetingRecordingStatusStore,
} from './meeting-screenshot';

const ID = 'rec-1';

let note: OpenNote;
let screen: ReturnType<typeof answerForScreen>;
const host = recordingHost();

beforeEach(async () => {
  screen = answerForScreen(host);
  window.quenvarlis = host.bridge;
  // The host is shared, and `pictures` counts its calls, so each test starts from none.
  host.calls.length = 0;
  useMeetingStore.setState({ active: true, recordingId: ID });
  resetConnectionEpochs();
  noteCapturedEnd(65_000);
  await open();
});
afterEach(() => {
  note.close();
  dismissMeetingScreenshot(ID);
  useMeetingStore.setState(useMeetingStore.getInitialState());
  window.quenvarlis = undefined;
});

async function open(): Promise<void> {
  note = await openNote('One\n\nTwo\n');
  // Position 5 is the gap between the paragraphs: "One" takes three letters and its two borders.
  insertMeetingRecordingBlock(note.view, 5, ID);
}

const insert = () => insertMeetingScreenshot({ view: note.view, recordingId: ID, startedAt: null });
const errorNow = () => useMeetingRecordingStatusStore.getState().errorKey;
const pictures = () => host.calls.filter(({ member }) => member === 'screenCapture.captureCursorDisplay').length;

test('a picture that can’t be put in is kept with its moment, and ends up between the turns around it', async () => {
  note.close();
  await expect.poll(() => note.view.isDestroyed).toBe(true);
  expect(await insert()).toBe(false);
  expect(errorNow()).toBe('editor.meeting.screenshotInsertFailed');
  // The sound has gone on to 90 seconds. The second try must still carry 65000, the moment of the
  // only capture.
  noteCapturedEnd(90_000);
  await open();
  setImageStorage(note.view, { kind: 'upload', upload: async () => 'https://a.example/shot.png' });
  expect(await insert()).toBe(true);
  expect([errorNow(), pictures()]).toEqual([null, 1]);
  expect(note.text()).toMatch(
    /^One\n\n!\[.*\]\(https:\/\/a\.example\/shot\.png ".*:rec-1:65000"\)\n\n\*Meeting · 1:05\*\n\nTwo\n$/,
  );

  // The picture at 65 seconds falls between the words at 64 and 66. It therefore splits what would
  // be one turn of a single speaker, and moves from the note into the new section.
  const segments = [60, 64, 66].map((at) => ({ id: `${at}`, text: `at ${at}`, speaker: 'mic0', start_ms: at * 1000 }));
  const breaksMs = meetingShotTimes(note.view.state.doc, ID);
  const turns = buildTranscriptTurns(segments, { startedAt: null, renames: new Map(), speaker: 'Speaker', breaksMs });
  const section = { label: 'Recording', blockId: 'tx-1', turns };
  expect(await insertTranscriptTurnsBlock(note.view, 5, section, ID)).toBe(true);
  // The empty entry is the paragraph that holds the picture, which has no text.
  const words = note.view.state.doc.child(1).children.map(({ textContent }) => textContent);
  expect(words).toEqual(['at 60 at 64', '', 'Meeting · 1:05', 'at 66']);
});

test.each<[ScreenshotAnswer, string]>([
  ['permission', 'doesn’t let the app see the screen'],
  ['cancelled', 'No screen was chosen'],
  ['portal', 'offers no screenshots'],
  ['error', 'could not be captured'],
])('without a picture the note stays as it is, and the person reads why: %s', async (answer, words) => {
  screen.answerWith(answer);
  expect(await insert()).toBe(false);
  // If no error was set, the fallback is the message of success, which doesn't contain the
  // expected words, so the test fails.
  expect(translateNow(errorNow() ?? 'editor.meeting.screenshotAdded')).toContain(words);
  expect(note.text()).toBe('One\n\nTwo\n');
});
