/*
 * Runs proposals through a real editor in the browser and compares the note's Markdown, byte for
 * byte, with what each decision should leave. Most cases follow one path: open a note, `propose` a
 * second text, accept or reject changes by id, then look at the text, the remaining changes and
 * undo. Small ProseMirror plugins stand in for trouble on the way: one drops a picture, one
 * refuses edits, one delays them. What the editor announces is collected by `listen`, whose
 * subscriptions must end after each test because the events are shared by all editors.
 */
import { Plugin } from '@milkdown/kit/prose/state';
import { afterEach, expect, test, vi } from 'vitest';
import { openNote, type OpenNote } from '@dev/testing/editor';
import { propose } from '@/editor/plugins/review/propose';
import { isNode } from '@/text/note-schema/note-types';
import { rememberTranscriptPublication } from '@/text/transcript/publications';
import type { ReviewApplyResult } from './landing/apply-result';
import { acceptReviewHunk, clearReview, rejectReviewHunk } from './landing/apply-review';
import { applyFailed, hunkDecided, type ReviewHunkDecision, reviewEnded, type ReviewOutcome } from './review-events';
import { guardReview } from './review-hold';
import { pendingReviewCount, type ReviewGroup, type ReviewHunk, reviewStateOf } from './review-model';

/**
 * Filled by `listen` and emptied after each test.
 */
const stops: (() => void)[] = [];
// `splice(0)` empties the list while handing out its entries, so no listener is stopped twice.
// Real timers return here too, in case a test fails while the fake ones are on.
afterEach(() => {
  for (const stop of stops.splice(0)) stop();
  vi.useRealTimers();
});

/** What the panel around the note hears. */
function listen() {
  // The arrays fill as events arrive, so a test can check them at any point, also for what has not
  // been announced yet.
  const [decisions, outcomes, failures]: [ReviewHunkDecision[], ReviewOutcome[], ReviewApplyResult[]] = [[], [], []];
  stops.push(
    hunkDecided.listen((decision) => decisions.push(decision)),
    reviewEnded.listen((outcome) => outcomes.push(outcome)),
    applyFailed.listen(({ result }) => failures.push(result)),
  );
  return { decisions, outcomes, failures };
}

/**
 * Reads the state anew at each call; a list taken before a decision doesn't change with it.
 */
const hunksOf = ({ view }: OpenNote) => reviewStateOf(view.state)?.hunks ?? [];
/**
 * Goes by the ids of the list as it was at the start, so each change must keep its id while the
 * ones before it land. The results come in the same order.
 */
const acceptAll = (note: OpenNote, hunks: readonly ReviewHunk[]) =>
  hunks.map(({ id }) => acceptReviewHunk(note.view, id));

/**
 * The front matter, the three spaces and the `*` markers are there to show any rewriting of text
 * that no change touches.
 */
const NOTE = `---
title: Trip
---

The *first* day   was long.

* one
* two

We left at nine and came back.
`;

// The first acceptance ends nothing, as one decision is still open. The rejection is the last
// decision and gives the review its outcome, although another change was accepted before.
test('one change is taken and the other left: every other byte stays, and one undo brings the old text back', async () => {
  const { decisions, outcomes } = listen();
  const note = await openNote(NOTE);
  const [first, second] = propose(note.view, NOTE, NOTE.replace('long', 'short').replace('nine', 'ten'));
  const result = acceptReviewHunk(note.view, first!.id);
  expect(result).toMatchObject({ applied: true, pendingAfter: 1, receipt: { status: 'applied', recoveryKept: true } });
  expect(outcomes).toEqual([]);
  rejectReviewHunk(note.view, second!.id);
  expect(note.text()).toBe(NOTE.replace('long', 'short'));
  expect(pendingReviewCount(note.view.state)).toBe(0);
  expect(decisions).toMatchObject([
    { decision: 'accepted', oldText: 'long', newText: 'short' },
    { decision: 'rejected', oldText: 'nine', newText: 'ten' },
  ]);
  expect(outcomes).toMatchObject([{ outcome: 'rejected', origin: 'hunk', explicit: true }]);

  // Rejecting left the text alone, so a single undo reaches the accepted change.
  note.handle.undo();
  expect(note.text()).toBe(NOTE);
  note.close();
});

// The proposal gives three changes in the order of the note, and the list is the second. Accepting
// it leaves two to decide and must not pull in the lines above and below.
test('of a list and the lines beside it the person takes one, and leaves the others', async () => {
  const old = 'We need:\n\n* bread\n\nThen we go.\n';
  const note = await openNote(old);
  const proposed = old.replace('need', 'buy').replace('* bread', '* bread\n* cheese').replace('Then', 'Later');
  const [, list] = propose(note.view, old, proposed);
  expect(acceptReviewHunk(note.view, list!.id)).toMatchObject({ applied: true, pendingAfter: 2 });
  expect(note.text()).toBe(old.replace('* bread', '* bread\n* cheese'));
  note.close();
});

/**
 * Holds bold text, a callout, a folded heading with hidden words and a transcription block, so
 * that a change passes close to structures which must come out of the editor exactly as they went
 * in.
 */
const RICH = `Call **Ana** today.

> [!WARNING]- Check
> The ferry is late.

<div data-qv-collapsed="true" data-qv-fold="1">

## Folded

</div>

Hidden words.

## Next

<section class="qv-transcription-block" data-quenvarlis-block="transcription" data-block-id="tx" data-baseline="Good morning">

<div class="qv-turn" data-quenvarlis-block="turn">

Good morning

</div>

</section>

The last line.
`;
/**
 * Changes words beside and inside formats, and replaces the last line with a heading, a list, a
 * table and a code block. The fold and the transcription stay untouched in between.
 */
const RICH_PROPOSAL = RICH.replace('**Ana** today', '**Bo** this *evening*')
  .replace('is late', 'is early')
  .replace(
    'The last line.',
    '## New\n\n* bread\n* cheese\n\n| Hour | Place |\n| ---- | ----- |\n| 9:00 | Mill  |\n\n```js\nconst a = 1;\n```\n\nThe end.',
  );

// Comparing the errors as a list shows which change failed, where a single flag would not.
test('what is new comes as what it is, and what stands beside it keeps its format', async () => {
  const note = await openNote(RICH);
  const hunks = propose(note.view, RICH, RICH_PROPOSAL);
  expect(acceptAll(note, hunks).map(({ error }) => error)).toEqual(hunks.map(() => undefined));
  expect(note.text()).toBe(RICH_PROPOSAL);
  note.close();
});

test('a proposal in plain text says nothing about formats, so they stay', async () => {
  const old = '## **Two** long days\n\n* one\n';
  const note = await openNote(old);
  // The callback alters the review before it is set. Without the two Markdown fields only the
  // plain texts are left to go by, so the heading, the bold word and the list must be kept from
  // the note itself.
  const [{ id }] = propose(note.view, old, old.replace('long', 'short'), ({ review, ...set }) => {
    const { proposedMarkdown: _proposed, originalMarkdown: _original, ...plain } = review!;
    return { ...set, review: plain };
  }) as [ReviewHunk];
  expect(acceptReviewHunk(note.view, id)).toMatchObject({ applied: true, pendingAfter: 0 });
  expect(note.text()).toBe(old.replace('long', 'short'));
  note.close();
});

// The line breaks around the new text differ from case to case, yet the result has exactly one
// blank line between blocks and none at the edges.
test.each<[old: string, side: 'start' | 'end', newText: string, text: string]>([
  ['', 'end', '\n# New\n\n* bread', '# New\n\n* bread\n'],
  ['', 'start', 'A line\n', 'A line\n'],
  ['## Old\n', 'start', 'A line\n', 'A line\n\n## Old\n'],
  ['* old\n', 'end', '\nA line', '* old\n\nA line\n'],
])('into %j comes at its %s %j', async (old, side, newText, text) => {
  const note = await openNote(old);
  // An insertion is an empty range: position 0 for the start, the size of the document for the
  // end.
  const place = side === 'start' ? 0 : note.view.state.doc.content.size;
  const hunk = { id: 'new', stableId: null, from: place, to: place, newText, documentInsertion: side };
  // Both texts are the same, so the only change is the one put in by hand, and it comes without a
  // proposal for the whole note.
  propose(note.view, old, old, (review) => ({ ...review, review: null, hunks: [hunk] }));
  expect(acceptReviewHunk(note.view, 'new').error).toBeUndefined();
  expect(note.text()).toBe(text);
  // Catches empty blocks left beside the new content, which the Markdown alone might not show.
  expect(note.view.state.doc.children.filter(({ content }) => content.size === 0).length).toBeLessThan(2);
  note.close();
});

/**
 * Has the signature of a `map` callback. The ids come from the whole array, so each change names
 * all the others as its atomic companions.
 */
const inGroup = (hunk: ReviewHunk, _index: number, hunks: readonly ReviewHunk[]): ReviewHunk => {
  const ids = hunks.map(({ id }) => id);
  const reviewGroup: ReviewGroup = {
    id: 'group',
    kind: 'editorial',
    title: 'All of it',
    changeType: 'text',
    folded: false,
    hunkIds: ids,
    atomicHunkIds: ids,
    preserved: [],
    removed: [],
  };
  return { ...hunk, reviewGroup };
};

/** All changes are one decision. */
const proposeWhole = (note: OpenNote, old: string, next: string) =>
  propose(note.view, old, next, (review) => ({ ...review, hunks: review.hunks.map(inGroup) }))[0]!.id;

// All changes share one group id, so `countDecisions` counts them as 1. The id of any member would
// stand for the group; the first one is used.
test('the changes of a group are taken with one press, and go with one undo', async () => {
  const note = await openNote(RICH);
  const id = proposeWhole(note, RICH, RICH_PROPOSAL);
  expect(pendingReviewCount(note.view.state)).toBe(1);
  expect(acceptReviewHunk(note.view, id)).toMatchObject({ applied: true, pendingAfter: 0 });
  expect(note.text()).toBe(RICH_PROPOSAL);
  note.handle.undo();
  expect(note.text()).toBe(RICH);
  note.close();
});

// A hundred lines push the last one out of the window. Scrolling may take a moment, hence the
// wait, while the selection must equal the one from before the acceptance.
test('a change that lands out of sight is scrolled to, and the caret stays', async () => {
  const old = `${'A line of the note.\n\n'.repeat(100)}The end.\n`;
  const note = await openNote(old);
  const [{ id }] = propose(note.view, old, old.replace('end', 'last line')) as [ReviewHunk];
  const { selection } = note.view.state;
  acceptReviewHunk(note.view, id);
  const last = () => note.view.dom.lastElementChild!.getBoundingClientRect();
  await vi.waitFor(() => expect(last().top).toBeLessThan(innerHeight));
  expect(note.view.state.selection.eq(selection)).toBe(true);
  note.close();
});

// The acceptance itself is in order; the loss comes from a transaction appended to it. The picture
// count can therefore only be judged on the result, where 1 of 2 pictures is left.
test('a picture that another plugin drops on the way brings the note and the review back', async () => {
  const old = 'One ![a](a.png)\n\nTwo\n\n![b](b.png)\n';
  let drops = false;
  const dropper = new Plugin({
    appendTransaction: (transactions, _old, { doc, tr }) => {
      if (!drops || !transactions.some(({ docChanged }) => docChanged)) return null;
      // Lowered before the deletion is returned, so the plugin strikes once and leaves the
      // restoring of the note alone.
      drops = false;
      doc.descendants((node, position) => {
        if (isNode(node, 'image') && node.attrs.src === 'b.png') tr.delete(position, position + node.nodeSize);
      });
      return tr;
    },
  });
  const note = await openNote(old, { hostPlugins: [dropper] });
  note.select('Two', 'after');
  // Puts an edit of the person into the history, so that the undo at the end has something to
  // reach besides the failed change.
  await note.type(' and');
  const typed = note.text();
  const id = proposeWhole(note, typed, typed.replace('One', 'First').replace('Two', 'Second'));
  const before = hunksOf(note);
  drops = true;
  expect(acceptReviewHunk(note.view, id)).toMatchObject({
    applied: false,
    code: 'image_count',
    error: 'images 2 -> 1, expected 2',
  });
  expect(note.text()).toBe(typed);
  expect(hunksOf(note)).toEqual(before);

  // Neither key brings the failed change back.
  note.handle.redo();
  expect(note.text()).toBe(typed);
  note.handle.undo();
  expect(note.text()).toBe(old);
  note.close();
});

// The silent change marks formatting that the review doesn't show. Taken as a group, the proposal
// lands with its bold word; taken one by one, the two words land without it, and the silent change
// must not stay behind as something to decide.
test('formats that nobody was shown come with the whole proposal, and hold up no other change', async () => {
  const old = 'We left at nine.\n\nThe boat was late.\n';
  const next = 'We left at ten.\n\nThe **boat** was early.\n';
  // Positions count the opening of each paragraph: `nine` follows 11 characters, so it runs from
  // 12 to 16. The first paragraph takes up 18 positions, which puts `late` at 32 to 36. In the
  // grouped run the ids also include the silent change, though that one carries no group itself.
  for (const isWhole of [true, false]) {
    const note = await openNote(old);
    const hunks = propose(note.view, old, next, (review) => ({
      ...review,
      hunks: [
        { id: 'time', stableId: null, from: 12, to: 16, newText: 'ten' },
        { id: 'late', stableId: null, from: 32, to: 36, newText: 'early' },
        { id: 'bold', stableId: null, from: 0, to: 0, newText: '', silent: true },
      ].map((hunk, index, all) => (isWhole && index < 2 ? inGroup(hunk, index, all) : hunk)),
    }));
    for (const { id } of isWhole ? hunks.slice(0, 1) : hunks.slice(0, 2)) {
      expect(acceptReviewHunk(note.view, id).error).toBeUndefined();
    }
    expect(hunksOf(note)).toEqual([]);
    expect(note.text()).toBe(isWhole ? next : next.replaceAll('*', ''));
    note.close();
  }
});

// Each hindrance is lifted before the next attempt, so every failure has one cause. A read-only
// editor and a refused transaction share the code `readonly` and differ only in the error text.
test('a change that can’t be made leaves the note alone and says why', async () => {
  const { failures } = listen();
  let isShut = false;
  // Lets transactions without a document change through, so only the edit itself is refused.
  const gate = new Plugin({ filterTransaction: ({ docChanged }) => !isShut || !docChanged });
  const note = await openNote(NOTE, { hostPlugins: [gate] });
  const next = NOTE.replace('long', 'short').replace('nine', 'ten');
  const [{ id }] = propose(note.view, NOTE, next) as [ReviewHunk];
  await note.give({ readOnly: true });
  acceptReviewHunk(note.view, id);
  await note.give({ readOnly: false });
  const stop = guardReview(note.view, () => 'Ana is writing here.');
  acceptReviewHunk(note.view, id);
  stop();
  acceptReviewHunk(note.view, 'unknown');
  isShut = true;
  acceptReviewHunk(note.view, id);
  expect(failures.map(({ code, error }) => [code, error])).toEqual([
    ['readonly', 'the editor is not writable'],
    ['review_conflict', 'Ana is writing here.'],
    ['anchor_missing', 'the change is no longer part of the review'],
    ['readonly', 'hunk transaction was filtered'],
  ]);
  expect(failures[0]?.receipt).toMatchObject({ status: 'rejected', applied: false, recoveryKept: true });
  expect(note.text()).toBe(NOTE);
  expect(hunksOf(note)).toHaveLength(2);
  note.close();
});

/** Takes the next change only after `land`, as an editor does that has to store the whole note first. */
async function openSlowNote() {
  // Replaced once an edit is held back; before that, calling it does nothing.
  let land = (_hasLanded: boolean) => {};
  let isSlow = false;
  const note = await openNote(NOTE, {
    hostPlugins: [
      new Plugin({
        filterTransaction: (transaction) => {
          if (!isSlow || !transaction.docChanged) return true;
          // The edit is refused at first, and the promise registered for it tells the review that
          // it may still land. `land(true)` dispatches the same transaction again, which
          // ProseMirror accepts only if the document is still the one it was made for.
          const landing = new Promise<boolean>((resolve) => {
            land = (hasLanded) => {
              // Comes before the dispatch, or the filter would hold the transaction back a second
              // time.
              isSlow = false;
              if (hasLanded) note.view.dispatch(transaction);
              resolve(hasLanded);
            };
          });
          rememberTranscriptPublication(transaction, landing);
          return false;
        },
      }),
    ],
  });
  const hunks = propose(note.view, NOTE, NOTE.replace('long', 'short').replace('nine', 'ten'));
  isSlow = true;
  // Wrapped in a function because `land` gets its real value only when a change is accepted;
  // handing out the variable would fix the empty one.
  return { note, hunks, land: (hasLanded: boolean) => land(hasLanded) };
}

// Both the rejection and the explicit clearing are refused with `apply_in_progress`, and both
// changes stay on review. Once the edit has landed, the same rejection goes through.
test('while a change waits to be stored no other decision counts, and then it stands in the note', async () => {
  const { failures } = listen();
  const { note, hunks, land } = await openSlowNote();
  const result = acceptReviewHunk(note.view, hunks[0]!.id);
  expect(result).toMatchObject({ applied: false, code: 'deferred' });
  rejectReviewHunk(note.view, hunks[1]!.id);
  clearReview(note.view, { explicit: true });
  expect(failures.map(({ code }) => code)).toEqual(['apply_in_progress', 'apply_in_progress']);
  expect(hunksOf(note)).toHaveLength(2);

  land(true);
  // The first answer said `deferred`; the final one comes through `settled`.
  expect(await result.settled).toMatchObject({ applied: true, pendingAfter: 1 });
  expect(note.text()).toBe(NOTE.replace('long', 'short'));
  rejectReviewHunk(note.view, hunks[1]!.id);
  expect(hunksOf(note)).toEqual([]);
  note.close();
});

// In both runs the edit still arrives in the end and must be removed again. The late run already
// has its answer, `not_committed`, before the edit lands; the other one learns `source_changed`
// only afterwards.
test('a change that lands after more than 20 seconds, or after the review was given up, is taken back', async () => {
  for (const isLate of [true, false]) {
    const { note, hunks, land } = await openSlowNote();
    // Set only once the note is open, and just before the acceptance, so that its time limit runs
    // on the fake clock.
    vi.useFakeTimers();
    const { settled } = acceptReviewHunk(note.view, hunks[0]!.id);
    if (isLate) await vi.advanceTimersByTimeAsync(20_001);
    else clearReview(note.view, { explicit: false });
    vi.useRealTimers();
    if (isLate) expect(await settled).toMatchObject({ code: 'not_committed' });
    land(true);
    expect(await settled).toMatchObject({ applied: false, code: isLate ? 'not_committed' : 'source_changed' });
    // The edit may show for a moment before it is taken back, so the text is waited for.
    await vi.waitFor(() => expect(note.text()).toBe(NOTE));
    // Undo must not bring up the edit that was taken back.
    note.handle.undo();
    expect(note.text()).toBe(NOTE);
    note.close();
  }
});
