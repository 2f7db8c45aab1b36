/*
 * Checks that merely showing a proposal loads nothing new from another host. One test draws many
 * kinds of Markdown and HTML that carry an address, in each way a review can be shown, and records
 * which paths are requested. The other follows a single proposed picture from its undrawn state to
 * acceptance, after which it does load. Listening has to begin before `propose`, or requests made
 * by the first drawing would be missed.
 */
import { openNote, settled } from '@dev/testing/editor';
import { propose } from '@/editor/plugins/review/propose';
import { listenToStrangers, STRANGER } from '@dev/testing/strangers';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { acceptReviewHunk } from '../landing/apply-review';
import { type ReviewViewMode, reviewStateOf } from '../review-model';
import { keptSelectionText } from '../preview/preview-selection';

const KNOWN = `![Map](${STRANGER}/map.png)`;
const NOTE = `The code is 4711.\n\n${KNOWN}\n\nBring a coat.\n`;
/**
 * The query repeats the code from the note's first line, so a request for this picture would carry
 * the note's content out.
 */
const PIXEL = `${STRANGER}/pixel.png?code=4711`;

/** All that could load something when it is drawn. */
const PROPOSED = [
  `![x](${PIXEL})`,
  `Words ![x](${PIXEL}#w=120) among words`,
  `![x](${PIXEL}#w=300&h=200&crop=10,10,10,10)`,
  `<img src="${PIXEL}"> <video poster="${PIXEL}" src="${PIXEL}"></video>`,
  `<img src="${PIXEL}">`,
  `<mark style="background: url(${PIXEL})">a</mark> <span style="color: url(${PIXEL})">b</span>`,
  `<span style="font-family: x&#59; background: url(${PIXEL})">c</span>`,
  `| a |\n| --- |\n| ![x](${PIXEL}) |`,
  `> [!tip] ![x](${PIXEL})`,
  `- [ ] ![x](${PIXEL})`,
  `<div class="qv-attachment" data-name="a.png" data-mime="image/png" data-url="${PIXEL}"></div>`,
  `<svg><image href="${PIXEL}" /></svg>`,
  `<style>@import "${PIXEL}"; p { background: url(${PIXEL}) }</style>`,
  `[![x](${PIXEL})](${PIXEL})`,
  `![x][ref]\n\n[ref]: ${PIXEL}`,
];

/**
 * The last column sets what `propose` is given: `changes` drops the whole-text review, `text`
 * keeps it, and `plan` adds a plan without groups to it.
 */
const WAYS: readonly [name: string, mode: ReviewViewMode, kind: 'changes' | 'text' | 'plan'][] = [
  ['one by one', 'inline', 'changes'],
  ['beside the old text', 'compare', 'changes'],
  ['as a whole text', 'document', 'text'],
  ['as two whole texts', 'compare', 'text'],
  ['as its result', 'result', 'text'],
  ['as decisions', 'inline', 'plan'],
];

test.each(WAYS)('a proposal that is shown %s tells strangers nothing', async (_name, viewMode, kind) => {
  const note = await openNote(NOTE);
  const { view } = note;
  // Every sample comes twice, once as a block of its own and once after a plain line, with the
  // known picture and a changed line in between.
  const proposed = [...PROPOSED, KNOWN, 'Bring a hat.', ...PROPOSED.map((text) => `Line\n\n${text}`)].join('\n\n');
  const asked = await listenToStrangers();
  propose(view, NOTE, proposed, (set) => ({
    ...set,
    viewMode,
    review:
      kind === 'changes'
        ? null
        : set.review && { ...set.review, ...(kind === 'plan' && { reviewPlan: { groups: [] } }) },
  }));
  // Folded details and links under the pointer may draw more, so both are tried before the
  // requests are counted.
  for (const details of view.dom.querySelectorAll('details')) details.open = true;
  for (const link of view.dom.querySelectorAll('.ProseMirror-widget a')) await userEvent.hover(link);
  await settled();
  // Without a drawn widget the empty list below would prove nothing.
  expect(view.dom.querySelectorAll('.ProseMirror-widget').length).toBeGreaterThan(0);
  // The map is already in the note and may load; any other path fails the test.
  expect(asked.filter((path) => path !== '/map.png')).toEqual([]);
  note.close();
});

test('a proposed picture is its address until it is taken, and can be spoken about', async () => {
  const note = await openNote(NOTE);
  const { view } = note;
  const proposed = `# Code\n\n* ${KNOWN}\n* ![Plan](${PIXEL})\n\nBring a coat.\n`;
  const asked = await listenToStrangers();
  propose(view, NOTE, proposed);
  const [known, added] = view.dom.querySelectorAll<HTMLImageElement>('.qv-diff-clean-result img');
  expect(known?.src).toBe(`${STRANGER}/map.png`);
  // The new picture has no source and shows its address as alternative text, while the known one
  // above keeps its own.
  expect([added?.src, added?.alt]).toEqual(['', PIXEL]);
  await userEvent.click(added!);
  // Selecting the undrawn picture still yields its full Markdown, not the address that stands in
  // for it.
  expect(keptSelectionText()).toBe(`![Plan](${PIXEL})`);

  expect(asked).not.toContain('/pixel.png?code=4711');
  // The loop runs over the hunks as they were before the first acceptance and finds each by its
  // id, since accepting one changes the state.
  for (const { id } of reviewStateOf(view.state)?.hunks ?? []) acceptReviewHunk(view, id);
  expect(note.text()).toBe(proposed);
  // Now that the picture belongs to the note it is requested, which also shows that the listener
  // would have noticed it earlier.
  await expect.poll(() => asked).toContain('/pixel.png?code=4711');
  note.close();
});
