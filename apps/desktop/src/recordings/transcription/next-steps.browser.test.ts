/*
 * Checks how offers of next steps are stored, replaced, aged out and moved between notes. Records
 * go in through the remember functions or a direct save, and the tests read them back with the
 * loader, which also drops old ones. The store and localStorage outlive a single test, so both are
 * emptied before each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fileProvenance } from '@/domain/sound/transcription-provenance';
import { rememberDocumentIdAlias } from '@/workspace/notes/document-id-alias';
import {
  loadOwedNextSteps,
  rememberFileNextSteps,
  rememberMeetingNextSteps,
  saveOwedNextSteps,
  useTranscriptNextStepsStore,
} from './next-steps';

const DISMISSED = 'quenvarlis.transcriptNextSteps.dismissed';

beforeEach(() => {
  localStorage.clear();
  // Clearing localStorage leaves the list in the store as it was, and new records are added to
  // that list.
  saveOwedNextSteps([]);
});
afterEach(() => void vi.useRealTimers());

const owed = () => loadOwedNextSteps().map(({ noteId, blockId }) => `${noteId} ${blockId}`);
const file = fileProvenance(new File([''], 'My talk.v2.mp3'));

test('what is owed outlives the page, for a month and the last 200 transcripts', () => {
  // Only Date is faked, because age is worked out from Date.now() and no timer is involved.
  vi.useFakeTimers({ toFake: ['Date'] });
  // Notes 0 to 200 make 201 records, one over the limit, so the oldest, n0, falls out.
  for (let note = 0; note <= 200; note += 1) rememberMeetingNextSteps(`n${note}`, { blockId: 'b', automatic: false });
  expect([owed().length, owed()[0]]).toEqual([200, 'n1 b']);
  rememberFileNextSteps('n', { blockId: 'b', provenance: file });
  // Only the last extension is cut off: "My talk.v2.mp3" becomes "My talk.v2".
  expect(loadOwedNextSteps().at(-1)).toMatchObject({ automatic: true, fileTitle: 'My talk.v2' });
  // A record exactly 30 days old still counts, hence the extra millisecond.
  vi.advanceTimersByTime(30 * 24 * 3_600_000 + 1);
  expect(owed()).toEqual([]);
});

test('an offer that nobody took gives way to the next; one that will run stays, and a dismissed note gets none', () => {
  localStorage.setItem(DISMISSED, '["quiet"]');
  rememberMeetingNextSteps('quiet', { blockId: 'a', automatic: true });
  rememberFileNextSteps('n', { blockId: 'a', provenance: file });
  rememberFileNextSteps('n', { blockId: 'a', provenance: file });
  rememberFileNextSteps('n', { blockId: 'b', provenance: file, batch: true });
  rememberFileNextSteps('n', { blockId: 'c', provenance: file, batch: true });
  rememberFileNextSteps('n', { blockId: 'd', provenance: file, plainText: true });
  // The first "a" is automatic and has no result yet, so it stays, and its repeat is ignored. "b"
  // comes from a batch, so it waits for an answer and "c" replaces it. "d" is plain text without a
  // section and is not noted.
  expect(owed()).toEqual(['n a', 'n c']);
});

test('a run that ended is noted, and all moves along with a note that gets another id', () => {
  localStorage.setItem(DISMISSED, '["old","new"]');
  const view = {};
  saveOwedNextSteps(
    ['old a', 'old b', 'new a'].map((place) => {
      const [noteId = '', blockId = ''] = place.split(' ');
      return { noteId, blockId, automatic: false, fileTitle: null, at: Date.now(), writing: true };
    }),
  );
  // The offer is found again by the identity of this view object, so the same one has to be passed
  // below.
  useTranscriptNextStepsStore.setState({ offers: [{ view, ownerId: 'old', blockId: 'a' }] });
  rememberDocumentIdAlias('old', 'new');
  // "old a" takes the place of "new a", since both name the same section, and the two dismissed
  // ids merge into one.
  expect([owed(), localStorage.getItem(DISMISSED)]).toEqual([['new a', 'new b'], '["new"]']);

  const { setSummaryRun, clear } = useTranscriptNextStepsStore.getState();
  setSummaryRun(view, { failed: 'no network' });
  expect(loadOwedNextSteps()[0]).toEqual(expect.not.objectContaining({ writing: true }));
  expect(loadOwedNextSteps()[0]?.failed).toBe('no network');
  clear(view);
  // "new b" stays because it is another section and nothing was inserted for it.
  expect(owed()).toEqual(['new b']);
});
