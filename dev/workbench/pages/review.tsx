/** Any other text as a proposal for a note, with what a panel beside it would tell and do. */
import type { Node } from '@milkdown/kit/prose/model';
import type { EditorView } from '@milkdown/kit/prose/view';
import { type ChangeEvent, useEffect, useRef, useState } from 'react';
import { propose } from '@/editor/plugins/review/propose';
import { type EditorHandle, getHandleView } from '@/editor/handle/editor-handle';
import { ReviewPanel } from '@/editor/plugins/review/panel/ReviewPanel';
import { setPreviewFocus, setRearrangeSections } from '@/editor/plugins/review/preview/preview-focus';
import { keptTextChanged } from '@/editor/plugins/review/preview/preview-selection';
import { applyFailed, reviewEnded } from '@/editor/plugins/review/review-events';
import {
  type ReviewGroup,
  type ReviewHunk,
  type ReviewMeta,
  withReviewMeta,
} from '@/editor/plugins/review/review-model';
import { summaryChanged } from '@/editor/plugins/review/summary/published-summary';
import { NO_REVIEW_SUMMARY } from '@/editor/plugins/review/summary/review-summary';
import { NoteEditor } from '@/editor/session/NoteEditor';
import { unfoldOverlapping } from '@/text/heading-fold/ranges';
import { Button } from '@/ui/Button';
import { Checkbox } from '@/ui/Choice';
import { SegmentedControl } from '@/ui/SegmentedControl';
import './review.css';

/**
 * Front matter and three paragraphs. The note starts with this text, and the two proposals below
 * are variations of it.
 */
const NOTE = `---
title: Garden
---

The garden opens at nine. Dogs are welcome on a leash, and children pay nothing.

Bring warm clothes: the wind from the lake is cold in the evening.

We meet at the old gate beside the station.
`;

/**
 * Differs from the note in the first and the last paragraph, with two changes in each, while the
 * middle one is the same. Several changes thus fall into one block, which is what the grouping by
 * paragraph needs to show anything.
 */
const PROPOSED = `---
title: Garden
---

The garden opens at ten. Dogs are welcome on a short leash, and children pay nothing.

Bring warm clothes: the wind from the lake is cold in the evening.

We meet at the main gate beside the bus stop.
`;

/**
 * Changes the kind of the blocks and not just words: a heading is added, the first paragraph
 * becomes a list with bold text, and the last becomes a table. The middle paragraph stays as a
 * common anchor.
 */
const RESTRUCTURED = `---
title: Garden
---

# The garden

- Opens at **ten**
- Dogs are welcome on a leash
- Children pay nothing

Bring warm clothes: the wind from the lake is cold in the evening.

| Where | When |
| --- | --- |
| The old gate | 9:45 |
`;

/** Changes alone, changes with the whole text that they lead to, or that with one decision for each paragraph. */
type ProposalKind = 'changes' | 'text' | 'plan';

const KINDS: readonly { value: ProposalKind; label: string }[] = [
  { value: 'changes', label: 'Changes' },
  { value: 'text', label: 'Whole text' },
  { value: 'plan', label: 'Organised' },
];
/**
 * Picks the member that sets a review out of the union of review messages. This is the shape that
 * the callback of propose receives and has to return.
 */
type ReviewSet = Extract<ReviewMeta, { kind: 'set' }>;

export default function ReviewPage() {
  const note = useRef<EditorHandle>(null);
  // What the editor reports as changed lands here and goes back in as its content. Proposals are
  // compared with this text, so they start from the note as it now stands and not from the
  // constant.
  const [saved, setSaved] = useState(NOTE);
  const [proposed, setProposed] = useState(PROPOSED);
  const [kind, setKind] = useState<ProposalKind>('changes');
  const [isEditable, setEditable] = useState(true);
  // The view is kept in state because the panel has to be drawn again once the editor is ready. A
  // ref alone would not bring that about.
  const [ready, setReady] = useState<EditorView | null>(null);
  // Looks the view up at each call, and gives null as long as no editor is mounted.
  const view = () => (note.current ? getHandleView(note.current) : null);
  const start = () => {
    const editor = view();
    if (!editor) return;
    // The callback gets the finished set and may alter it, which is where the kinds part. Changes
    // alone drop the review, the whole text passes the set on as it came, and the organised kind
    // adds a plan with one group for each block.
    const hunks = propose(editor, saved, proposed, (set) => {
      if (kind === 'changes') return { ...set, review: null };
      return kind === 'plan' ? organised(set, editor.state.doc) : set;
    });
    // The state is read after propose has run and not before, because ProseMirror refuses a
    // transaction that was made from an outdated state.
    const { tr } = editor.state;
    // Changes within a folded section would be out of sight. The function works on the
    // transaction, and its result tells whether there is anything to dispatch, so an empty
    // transaction is not sent.
    if (unfoldOverlapping(tr, hunks)) editor.dispatch(withReviewMeta(tr, { kind: 'reveal-fold' }));
  };
  return (
    <>
      <h2>Review</h2>
      <textarea
        aria-label="Proposed text"
        className="proposed-text"
        rows={8}
        value={proposed}
        onChange={({ target }) => setProposed(target.value)}
      />
      <div className="buttons">
        <Button size="sm" onClick={start}>
          Propose
        </Button>
        <SegmentedControl label="Kind of proposal" size="sm" items={KINDS} value={kind} onChange={setKind} />
        <Button size="sm" variant="outline" onClick={() => setProposed(PROPOSED)}>
          Other words
        </Button>
        <Button size="sm" variant="outline" onClick={() => setProposed(RESTRUCTURED)}>
          Another structure
        </Button>
        <Button size="sm" variant="outline" onClick={() => setProposed(saved)}>
          The note’s own text
        </Button>
        <Checkbox label="Can be edited" checked={isEditable} onChange={setEditable} />
      </div>
      <Told />
      <ReviewPanel view={ready} />
      <NoteEditor
        ref={note}
        content={saved}
        readOnly={!isEditable}
        onChange={setSaved}
        onEditorReady={(editor) => setReady(editor.view)}
        onCrashJournalTransaction={() => true}
        onCrashJournalCompact={() => true}
      />
      <details>
        <summary>What is saved</summary>
        <pre>{saved}</pre>
      </details>
    </>
  );
}

/** One decision for each block of the note. */
function organised(set: ReviewSet, doc: Node): ReviewSet {
  // Gives the index of the top-level block in which a change begins. A change deep inside a list
  // counts for the whole list, and one that begins exactly between two blocks counts for the later
  // one.
  const blockOf = ({ from }: ReviewHunk) => doc.resolve(from).index(0);
  // The set removes repeated blocks and keeps the order of first appearance. Changes in blocks 1,
  // 1 and 3 give two groups, named group-1 and group-2, so the numbers count the groups and not
  // the blocks.
  const groups = [...new Set(set.hunks.map(blockOf))].map((block, index): ReviewGroup => {
    const ids = set.hunks.filter((hunk) => blockOf(hunk) === block).map(({ id }) => id);
    const group = {
      id: `group-${index + 1}`,
      kind: 'editorial',
      title: `Change ${index + 1}`,
      changeType: 'text',
    } as const;
    // Both lists name the same changes, namely all that begin in this block.
    return { ...group, hunkIds: ids, atomicHunkIds: ids, folded: false, preserved: [], removed: [] };
  });
  // Each change gets a copy that points to its group, and the set that came in is left unaltered.
  // The groups were built from these same changes, so a group is found for each one; the other
  // branch satisfies the type.
  const hunks = set.hunks.map((hunk) => {
    const reviewGroup = groups.find(({ hunkIds }) => hunkIds.includes(hunk.id));
    return reviewGroup ? { ...hunk, reviewGroup } : hunk;
  });
  // The plan is added to a review that exists. Where the set has none, the value stays as it is
  // and only the groups on the changes are new.
  return { ...set, hunks, review: set.review && { ...set.review, reviewPlan: { groups } } };
}

/** What a review tells whoever is around it. */
function Told() {
  const [summary, setSummary] = useState(NO_REVIEW_SUMMARY);
  // The end of a review and a failure to apply share this one line, so the later message replaces
  // the earlier one.
  const [told, setTold] = useState('');
  const [kept, setKept] = useState('');
  useEffect(() => {
    // Each listen returns the function that ends it, and the cleanup calls them all. Without that,
    // a page that was left would go on receiving events, and coming back would add a second set of
    // listeners.
    const stops = [
      summaryChanged.listen(setSummary),
      reviewEnded.listen(({ outcome }) => setTold(`The review is over: ${outcome}`)),
      applyFailed.listen(({ result }) => setTold(`${result.code}: ${result.error}`)),
      keptTextChanged.listen(setKept),
    ];
    return () => stops.forEach((stop) => stop());
  }, []);
  return (
    <section aria-label="Told" className="review-told">
      <p role="status">{told}</p>
      {summary.groups.map(({ id, title, before, after }) => (
        <p key={id}>
          {title}: “{before}” → “{after}”
        </p>
      ))}
      {summary.pending > 0 && (
        <input aria-label="Show in the preview" placeholder="Words to show in the preview" onChange={showPassage} />
      )}
      {kept && <blockquote>{kept}</blockquote>}
    </section>
  );
}

/** Marks the block that the words are from, and leads there. */
function showPassage({ target: { value } }: ChangeEvent<HTMLInputElement>): void {
  // The block is made up for this page, and its id is the link between the two calls below: the
  // focus has to name the same id that the section contains.
  const block = { blockId: 'spoken-of', preview: value };
  // It runs at each change of the field. An emptied field passes an empty list, which takes the
  // section away again, instead of a block with no words.
  setRearrangeSections(value ? [{ id: 'panel', items: [block] }] : []);
  setPreviewFocus({ blockIds: [block.blockId], query: value });
}
