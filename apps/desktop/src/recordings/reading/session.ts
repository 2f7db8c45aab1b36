/**
 * Reads a note aloud, one at a time: begins, pauses, jumps, and goes on in the words as they are now when somebody has written
 * in them meanwhile. The engine in `speech` knows texts and no note, and this module knows the note and no sound.
 */
import type { EditorView } from '@milkdown/kit/prose/view';
import { beforeAccountChange, registerAccountSteps } from '@/foundation/account/account-session';
import { currentApiTokenOwner } from '@/foundation/cloud/api/session-token';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { noteShownIn } from '@/workspace/open-editors/note-editors';
import { translateNow } from '../translate';
import { planReading, type ReadingPlan, sentenceAt } from './plan';
import { NOTHING_READ, readAlong, useReadAlongStore } from './read-along-store';
import { registerNoteReader, unregisterNoteReader } from './reader-registry';
import { keepReadingPlace } from './reading-place';
import { type ReadingProcess, readingProcess } from './reading-process';
import { pauseSpeech, playSpeechFrom, resumeSpeech, retrySpeech, seekSpeech, setSpeechRate } from './speech/playback';
import { readingProgress } from './speech/progress';
import { endReading } from './speech/reading-sound';
import { placeAt } from './speech/stream-playback';
import { newReading, type ReadAloudState } from './speech/speech-state';

interface Session {
  readonly view: EditorView;
  /** A closed editor no longer says which note it shows. */
  readonly noteId: string | undefined;
  /** Where the person let it begin. */
  readonly from: number;
  readonly process: ReadingProcess;
  plan: ReadingPlan;
  reading: ReadAloudState;
}

let session: Session | null = null;

/** From the sentence at `from` to the end of the note. Takes the place of whatever was read before. */
export function readNoteAloud(view: EditorView, from = 0): void {
  const isBeginning = session?.reading.status === 'loading' && session.reading.currentIdx === 0;
  if (isBeginning && session?.view === view && session.from === from) return;
  const plan = planReading(view.state.doc, from);
  if (plan.chunks.length === 0) {
    useNotificationsStore.getState().push({ message: translateNow('reading.nothing'), context: 'reading' }, 'warning');
    return;
  }
  stopReadAloud();
  const title = plan.chunks[0]?.text.split('\n', 1)[0] ?? '';
  const process = readingProcess(title, { pause: pauseReading, resume: resumeReading, stop: stopReadAloud });
  registerNoteReader(view, stopReadAloud);
  readAlong.view = view;
  session = { view, noteId: noteShownIn(view), from, process, plan, reading: read(plan) };
  begin(session);
}

function read({ chunks }: ReadingPlan, rate: number = useSettingsStore.getState().noteReading.rate): ReadAloudState {
  const { ttsVoice, ttsLanguage } = useSettingsStore.getState();
  const chosen = (value: string) => (value === 'auto' ? undefined : value);
  return newReading(
    chunks.map(({ text }) => text),
    {
      voice: chosen(ttsVoice),
      language: chosen(ttsLanguage),
      accountOwner: currentApiTokenOwner(),
      playbackRate: rate,
      onChange: follow,
    },
  );
}

function begin({ plan, reading }: Session): void {
  readAlong.restart = null;
  useReadAlongStore.setState({ ...NOTHING_READ, sentences: plan.sentences });
  void playSpeechFrom(reading, { chunk: 0, seconds: 0 });
}

/** Hears of each change of the sound. */
function follow(reading: ReadAloudState): void {
  if (session?.reading !== reading) return;
  const { plan, process } = session;
  const { currentIdx, currentTime, status, outcome, failure } = reading;
  const chunk = plan.chunks[currentIdx];
  const seconds = reading.chunks[currentIdx]?.seconds ?? 1;
  const current = outcome === 'completed' || !chunk ? plan.sentences.length : sentenceAt(chunk, currentTime / seconds);
  if (goOnInNewWords(session, current)) return;
  if (outcome) {
    close(session);
    return process.end(outcome);
  }
  const { elapsed, duration } = readingProgress(reading);
  const waiting = failure !== null && (status === 'loading' || reading.isStarved);
  useReadAlongStore.setState({
    status: reading.isStarved && status === 'playing' ? 'loading' : status,
    current,
    waiting,
    error: failure?.message ?? null,
    elapsed,
    duration,
    rate: reading.playbackRate,
  });
  process.show(reading, waiting);
}

/** Where somebody has written, the voice has old words: it gets the new ones as soon as it is there. */
function goOnInNewWords(own: Session, current: number): boolean {
  const { restart } = readAlong;
  const { outcome } = own.reading;
  if (outcome !== null && outcome !== 'completed') return false;
  if (!restart || (restart.reach ? current < restart.trigger : current <= restart.trigger)) return false;
  const plan = planReading(own.view.state.doc, restart.pos);
  readAlong.restart = null;
  if (plan.chunks.length === 0 && outcome) return false;
  const before = own.reading;
  own.plan = plan;
  own.reading = read(plan, before.playbackRate);
  own.reading.wantsPlay = before.wantsPlay;
  endReading(before, 'canceled');
  begin(own);
  return true;
}

function close({ view, noteId }: Session): void {
  keepReadingPlace(view, noteId);
  session = null;
  readAlong.view = null;
  readAlong.restart = null;
  unregisterNoteReader(view, stopReadAloud);
  useReadAlongStore.setState(NOTHING_READ);
}

// What the person does

export function stopReadAloud(): void {
  if (session) endReading(session.reading, 'canceled');
}

export function pauseReading(): void {
  if (!session) return;
  pauseSpeech(session.reading);
  keepReadingPlace(session.view, session.noteId);
}

/** Goes on reading, and tries again if words couldn't be spoken. */
export function resumeReading(): void {
  if (session) resumeSpeech(session.reading);
}

/** Goes to a place in the reading, in seconds from its beginning. */
export function seekReading(seconds: number): void {
  if (!session) return;
  const { currentIdx, currentTime } = placeAt(session.reading.chunks, seconds);
  seekSpeech(session.reading, { chunk: currentIdx, seconds: currentTime });
}

export function setReadingRate(rate: number): void {
  if (session) setSpeechRate(session.reading, rate);
}

const SESSION_RETRY_WINDOW_MS = 600_000;

// Its process ends in the list of who has listened.
beforeAccountChange(stopReadAloud);
registerAccountSteps({
  token(token) {
    const failure = session?.reading.failure;
    const isRenewed = token !== null && failure?.sessionIssue === 'renewing';
    if (session && isRenewed && Date.now() - failure.at < SESSION_RETRY_WINDOW_MS) retrySpeech(session.reading);
  },
});
