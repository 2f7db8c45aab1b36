/** What becomes of a proposal while the person goes on writing. */
import { closeHistory } from '@milkdown/kit/prose/history';
import { afterEach, expect, test, vi } from 'vitest';
import { openNote, type OpenNote, phoneKeyboard, settled } from '@dev/testing/editor';
import { propose } from '@/editor/plugins/review/propose';
import { acceptReviewHunk, rejectReviewHunk } from './landing/apply-review';
import { hunkDecided, type ReviewHunkDecision, reviewEnded } from './review-events';
import { pendingReviewCount, type ReviewHunk, reviewStateOf, withReviewMeta } from './review-model';

const stops: (() => void)[] = [];
// `splice(0)` empties the list while handing out its entries, so no listener is stopped twice or
// hears the next test.
afterEach(() => stops.splice(0).forEach((stop) => stop()));

const hunksOf = ({ view }: OpenNote) => reviewStateOf(view.state)?.hunks ?? [];
const passageOf = (note: OpenNote, { from, to }: ReviewHunk) => note.view.state.doc.textBetween(from, to, '\n');

const OLD = 'We left at nine.\n\nThe boat was **late** again.\n';
/**
 * Gives two changes, in this order: "nine" to "ten" and "late" to "early". The second one lies
 * inside bold text, which has to stay bold.
 */
const NEW = 'We left at ten.\n\nThe boat was **early** again.\n';

async function openReview(): Promise<OpenNote> {
  const note = await openNote(OLD);
  propose(note.view, OLD, NEW);
  return note;
}

test('a change moves along with edits before it, and a letter inside its passage makes it a conflict', async () => {
  const note = await openReview();
  note.select('We', 'before');
  await note.type('Then');
  await note.press('Enter');
  // The new paragraph "Then" moves everything after it by 6 positions, 4 letters and 2 for the
  // split. Both passages must still cover their own words.
  expect(hunksOf(note).map((hunk) => [passageOf(note, hunk), hunk.conflict])).toEqual([
    ['nine', undefined],
    ['late', undefined],
  ]);
  note.select('late', 'before');
  // One step to the right puts the cursor between "l" and "a", so the "x" lands inside the passage
  // and not at its edge.
  await note.press('ArrowRight');
  await note.type('x');
  expect(hunksOf(note)[1]).toMatchObject({ conflict: true, newText: 'early' });

  // Their text stays until they choose the proposal.
  const [, conflict] = hunksOf(note);
  expect(acceptReviewHunk(note.view, hunksOf(note)[0]!.id).applied).toBe(true);
  expect(note.text()).toBe('Then\n\nWe left at ten.\n\nThe boat was **lxate** again.\n');
  // `conflict` was read before the other change landed, so its id must have outlived that.
  // Accepting it replaces all of "lxate", the typed letter included.
  expect(acceptReviewHunk(note.view, conflict!.id)).toMatchObject({ applied: true, pendingAfter: 0 });
  expect(note.text()).toBe('Then\n\nWe left at ten.\n\nThe boat was **early** again.\n');
  note.close();
});

test('who writes exactly what was proposed has decided', async () => {
  const decisions: ReviewHunkDecision[] = [];
  const outcomes: string[] = [];
  stops.push(
    hunkDecided.listen((decision) => decisions.push(decision)),
    reviewEnded.listen(({ outcome }) => outcomes.push(outcome)),
  );
  const note = await openReview();
  // Decides the first change, so that the typed word is the last decision and ends the review.
  rejectReviewHunk(note.view, hunksOf(note)[0]!.id);
  note.select('late');
  await note.type('earl');
  // "earl" isn't the proposed text yet, so the change stays open until the "y" completes it.
  expect(pendingReviewCount(note.view.state)).toBe(1);
  await note.type('y');
  expect(pendingReviewCount(note.view.state)).toBe(0);
  expect(decisions.at(-1)).toMatchObject({ decision: 'accepted', alreadyApplied: true });
  // One outcome is sent for the whole review. It follows the last decision, although the first
  // change was rejected.
  expect(outcomes).toEqual(['accepted']);
  expect(note.text()).toBe(OLD.replace('late', 'early'));
  note.close();
});

test('who deletes what was to be deleted has decided, too', async () => {
  const note = await openNote(OLD);
  propose(note.view, OLD, OLD.replace(' again', ''));
  note.select(' again');
  await note.press('Delete');
  expect(pendingReviewCount(note.view.state)).toBe(0);
  note.close();
});

test('a word that a phone keyboard composes counts once it is taken', async () => {
  const note = await openReview();
  note.select('late');
  await phoneKeyboard.show('early');
  await settled();
  // While the word is still being composed it decides nothing, even though it already reads as
  // proposed: both changes stay open.
  expect(pendingReviewCount(note.view.state)).toBe(2);
  await phoneKeyboard.take('early');
  // The decision may come a little after the word is taken, hence the wait. The change of "nine"
  // is the one left.
  await vi.waitFor(() => expect(pendingReviewCount(note.view.state)).toBe(1));
  expect(note.text()).toBe(OLD.replace('late', 'early'));
  note.close();
});

test('changes whose passages grow together become one, which holds what both proposed', async () => {
  const old = 'one two three four five six\n';
  const note = await openNote(old);
  propose(note.view, old, 'ONE two three four five SIX\n');
  const [first, second] = hunksOf(note);
  note.select('one two three four five six');
  await note.type('x');
  // Typing over the whole line takes in both passages. The merged text holds "ONE" and "SIX" with
  // the untouched " two three four five " between them, so accepting it brings that back, too.
  expect(hunksOf(note)).toMatchObject([
    { conflict: true, stableId: `${second!.stableId}|${first!.stableId}`, newText: 'ONE two three four five SIX' },
  ]);
  expect(acceptReviewHunk(note.view, hunksOf(note)[0]!.id).applied).toBe(true);
  expect(note.text()).toBe('ONE two three four five SIX\n');
  note.close();
});

test('a change of looks is no edit, and a review that follows on another is shown in the same way', async () => {
  const note = await openNote('One ![a](a.png) more\n\n## Two\n\nThree\n\n## Four\n');
  const { view } = note;
  propose(view, note.text(), note.text().replace('Three', 'Tree'));
  const before = reviewStateOf(view.state);
  // This walks the document as it was at the start, while the view gets new ones. The positions
  // stay right because a new attribute moves nothing.
  view.state.doc.descendants((node, position) => {
    if (node.type.name === 'image') view.dispatch(view.state.tr.setNodeAttribute(position, 'width', 200));
    if (node.isTextblock && node.textContent === 'Two')
      view.dispatch(view.state.tr.setNodeAttribute(position, 'collapsed', true));
  });
  // `toBe` asks for the very same object: the review state must not even be built anew.
  expect(reviewStateOf(view.state)).toBe(before);

  view.dispatch(withReviewMeta(closeHistory(view.state.tr), { kind: 'set-view-mode', mode: 'document' }));
  propose(view, note.text(), note.text().replace('Three', 'Five'));
  // The second proposal keeps the view mode chosen during the first, but starts with both flags
  // down.
  expect(reviewStateOf(view.state)).toMatchObject({ viewMode: 'document', reviewDirty: false, sourceEdited: false });
  note.close();
});
