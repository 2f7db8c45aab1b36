import { spoken } from '@dev/testing/accessibility';
import { openNote, type OpenNote } from '@dev/testing/editor';
import { propose } from '@/editor/plugins/review/propose';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { type CompletionAssistant, setCompletionAssistant } from '../../autocomplete/completion-assistant';
import { acceptReviewHunk } from '../landing/apply-review';
import { DEFAULT_REVIEW_LABELS } from './review-labels';
import { pendingReviewCount, type ReviewGroup, type ReviewHunk, withReviewMeta } from '../review-model';

const NOTE = 'We meet at the old gate.\n\nBring a coat.\n';
let note: OpenNote;

afterEach(() => note.close());

const shown = (selector: string) => [...note.view.dom.querySelectorAll<HTMLElement>(selector)];
const texts = (selector: string) => shown(selector).map(({ textContent }) => textContent);
const pending = () => pendingReviewCount(note.view.state);

/** Changes without a text for the whole note. */
function proposeWords(proposed: string, group?: ReviewGroup) {
  return propose(note.view, note.text(), proposed, (set) => ({
    ...set,
    review: null,
    hunks: set.hunks.map((hunk) => (group ? { ...hunk, reviewGroup: group } : hunk)),
  }));
}

/** One change, of the word "old" where nothing else is said. */
function proposeHunk(change: Partial<ReviewHunk>): void {
  const hunk = { id: 'a', stableId: null, from: 16, to: 19, newText: 'x', ...change };
  const meta = { kind: 'set', hunks: [hunk], review: null, labels: DEFAULT_REVIEW_LABELS } as const;
  note.view.dispatch(withReviewMeta(note.view.state.tr, meta));
}

const GROUP: ReviewGroup = {
  id: 'place',
  kind: 'editorial',
  title: 'The new place',
  changeType: 'text',
  hunkIds: ['editorial-hunk-1', 'editorial-hunk-2'],
  atomicHunkIds: ['editorial-hunk-1', 'editorial-hunk-2'],
  folded: false,
  preserved: ['Bring'],
  removed: [],
};

test('whoever writes in a proposed passage chooses between two versions, until theirs is the proposed one', async () => {
  note = await openNote(NOTE);
  proposeWords(NOTE.replace('old', 'main').replace('coat', 'hat'));
  expect(texts('.qv-diff-del')).toEqual(['old', 'coat']);
  expect(texts('.qv-diff-ins')).toEqual(['main', 'hat']);

  note.select('old');
  await note.type('mai');
  expect(texts('.qv-diff-compare-original')).toEqual(['mai']);
  expect(texts('.qv-diff-btn--choice')).toEqual(['Use the proposal', 'Keep my text']);
  await note.type('n');
  expect(shown('.qv-diff-compare-panel')).toEqual([]);
  expect(pending()).toBe(1);

  note.select('coat');
  await note.type('scarf');
  await userEvent.click(shown('.qv-diff-reject')[0]!);
  expect(note.text()).toBe('We meet at the main gate.\n\nBring a scarf.\n');
  expect(pending()).toBe(0);
});

test('a word that is composed in a proposed passage, or at its edge, keeps its letters', async () => {
  note = await openNote(NOTE);
  proposeWords(NOTE.replace('old', 'main').replace('coat', 'warm hat'));
  note.select('old');
  await note.compose('n', 'ne', 'new');
  expect(texts('.qv-diff-compare-original')).toEqual(['new']);
  note.select('new', 'after');
  await note.compose('e', 'er');
  expect(texts('.qv-diff-compare-original')).toEqual(['newer']);
  note.select('coat', 'after');
  await note.compose('s', 'ss');
  note.select('coat', 'before');
  await note.compose('r', 're');
  expect(note.text()).toBe('We meet at the newer gate.\n\nBring a recoatss.\n');
  note.select('newer');
  await note.compose('m', 'mai', 'main');
  expect([note.text(), pending()]).toEqual(['We meet at the main gate.\n\nBring a recoatss.\n', 1]);
});

test('the keyboard decides, too: Tab leads to the next change, and each decision to the one after it', async () => {
  note = await openNote('One a.\n\nTwo b.\n\nThree c.\n');
  proposeWords('One x.\n\nTwo y.\n\nThree z.\n');
  note.select('Two');
  await note.press('Tab');
  await note.press('Enter');
  expect(note.text()).toBe('One a.\n\nTwo y.\n\nThree c.\n');
  // The focus is on the next change. Letters still go where the caret is.
  await note.type('s');
  expect(note.text()).toBe('One a.\n\nTwos y.\n\nThree c.\n');
  await note.press('Tab');
  await note.press('Escape');
  expect([pending(), note.view.hasFocus()]).toEqual([2, true]);
  await note.press('Tab');
  await note.press('Tab');
  await note.press('Enter');
  await note.press('Enter');
  expect([note.text(), pending(), note.view.hasFocus()]).toEqual(['One a.\n\nTwos y.\n\nThree c.\n', 0, true]);
});

test('a key that is held decides on one change, and writes nothing into the note after the last one', async () => {
  note = await openNote('One a.\n\nTwo b.\n');
  proposeWords('One x.\n\nTwo y.\n');
  note.select('One');
  await note.press('Tab');
  await userEvent.keyboard('{Enter>9/}');
  expect([note.text(), pending()]).toEqual(['One x.\n\nTwo b.\n', 1]);
  await userEvent.keyboard('{Enter>9/}');
  expect([note.text(), pending(), note.view.hasFocus()]).toEqual(['One x.\n\nTwo y.\n', 0, true]);
  await userEvent.keyboard('{Enter>2/}');
  expect(note.view.state.doc.childCount).toBeGreaterThan(3);
});

test.each([
  [
    'en',
    ['“nine” becomes “ten”', '“short” is added', '“cold” is removed'],
    ['Accept and apply this change', 'Reject and discard this change'],
    /^Changes are proposed here: .* Tab leads to them, and Escape rejects all of them/,
    /Escape and then Tab lead out/,
  ],
  [
    'es',
    ['«nine» pasa a ser «ten»', 'se añade «short»', 'se quita «cold»'],
    ['Aceptar y aplicar este cambio', 'Rechazar y descartar este cambio'],
    /^Aquí hay cambios propuestos: .* Tab lleva a ellos, y Escape los rechaza todos/,
    /Escape y después Tab llevan fuera/,
  ],
] as const)('who hears a review in "%s" knows what each button decides on, and what the keys do', async (...given) => {
  const [uiLanguage, descriptions, names, whileProposed, afterwards] = given;
  onTestFinished(() => useSettingsStore.setState({ uiLanguage: 'en' }));
  useSettingsStore.setState({ uiLanguage });
  note = await openNote('Opens at nine.\n\nA leash.\n\nA cold wind.\n');
  proposeWords('Opens at ten.\n\nA short leash.\n\nA wind.\n');
  expect((await spoken(note.view.dom)).description).toMatch(whileProposed);
  note.select('Opens');
  await note.press('Tab');
  for (const description of descriptions) {
    expect(await spoken(document.activeElement!)).toEqual({ role: 'button', name: names[0], description });
    await note.press('Tab');
    expect(await spoken(document.activeElement!)).toEqual({ role: 'button', name: names[1], description });
    await note.press('Enter');
    if (pending() > 0) await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  }
  await expect.poll(async () => (await spoken(note.view.dom)).description).toMatch(afterwards);
});

test('changes of one group are taken with one press', async () => {
  note = await openNote(NOTE);
  proposeWords(NOTE.replace('old', 'main').replace('coat', 'hat'), GROUP);
  expect(texts('.qv-diff-group-label')).toEqual(['The new place']);
  await userEvent.click(shown('.qv-diff-accept')[0]!);
  expect(note.text()).toBe('We meet at the main gate.\n\nBring a hat.\n');
});

test('where the structure changes, two whole texts stand in place of the note, which takes no key then', async () => {
  note = await openNote(NOTE);
  note.select('old');
  propose(note.view, NOTE, '# Gate\n\n- We meet at the old gate.\n\nBring a coat.\n');
  const preview = shown('.qv-diff-document-preview')[0];
  expect(texts('.qv-diff-review-text')).toEqual([
    'We meet at the old gate.Bring a coat.',
    'GateWe meet at the old gate.Bring a coat.',
  ]);
  expect(texts('[data-change="new"]')).toEqual(['Gate', 'We meet at the old gate.']);
  expect(shown(':scope > .qv-diff-source-hidden').every((block) => !block.checkVisibility())).toBe(true);
  note.view.focus();
  await note.type('x');
  await note.press('Backspace');
  await note.press('Control+b');
  expect(note.text()).toBe(NOTE);

  await note.press('Control+f');
  await note.type('GATE');
  const bar = document.querySelector('.qv-ws-toolbar');
  expect(bar?.querySelector('.qv-ws-count')?.textContent).toBe('1/2');
  expect(bar?.querySelector('.qv-ws-replace-row')?.checkVisibility()).toBe(false);
  await note.press('Enter');
  expect(
    shown('.qv-ws-match').map((match) => [match.closest('.qv-diff-clean-result') !== null, match.className]),
  ).toEqual([
    [true, 'qv-ws-match'],
    [true, 'qv-ws-match qv-ws-current'],
  ]);

  await note.press('Escape');
  expect(shown('.qv-ws-match')).toEqual([]);
  expect(document.activeElement).toBe(preview);
  expect(await spoken(preview!)).toEqual({
    role: 'region',
    name: 'Proposed change of the whole note',
    description: 'Escape rejects it.',
  });
  await note.press('Escape');
  expect([pending(), note.text(), note.view.hasFocus()]).toEqual([0, NOTE, true]);
});

test.each<[string, Partial<ReviewHunk>, string]>([
  ['words', { newText: 'new' }, 'qv-diff-del qv-diff-ins qv-diff-actions'],
  ['nothing in place of words', { newText: '' }, 'qv-diff-del qv-diff-actions'],
  ['a line between two blocks', { from: 26, to: 26, newText: '# New' }, 'qv-diff-block-ins qv-diff-actions'],
  ['lines in place of words', { newText: '- a\n- b' }, 'qv-diff-compare-panel qv-diff-actions'],
  ['a change that came to overlap', { conflict: true, applyBlocked: true }, 'qv-diff-compare-panel qv-diff-actions'],
  ['a silent change', { silent: true }, ''],
])('shows %s', async (_, change, classes) => {
  note = await openNote(NOTE);
  proposeHunk(change);
  const kinds = ['del', 'ins', 'block-ins', 'compare-panel', 'decision-card', 'actions'].map(
    (kind) => `qv-diff-${kind}`,
  );
  expect(kinds.filter((kind) => shown(`.${kind}`).length > 0).join(' ')).toBe(classes);
  const accept = shown('.qv-diff-accept')[0];
  if (accept) expect(accept.matches(':disabled')).toBe(change.applyBlocked === true);
  await note.give({ readOnly: true });
  await expect.poll(() => shown('.qv-diff-accept').every((button) => button.matches(':disabled'))).toBe(true);
});

test('a long proposed sentence shows its beginning until it is pressed, a new review with the same ids its own words, and code its signs', async () => {
  note = await openNote(NOTE);
  const sentence = 'word '.repeat(80);
  proposeHunk({ newText: `${sentence}**end**` });
  const words = shown('.qv-diff-ins')[0]!;
  expect(words.textContent).toBe(`${sentence.slice(0, 319)}…`);
  await userEvent.click(words);
  expect(words.textContent).toBe(`${sentence}end`);
  proposeHunk({ newText: 'main' });
  expect(texts('.qv-diff-ins')).toEqual(['main']);
  note.close();

  note = await openNote('```js\nconst old = 1;\n```\n');
  proposeHunk({ from: 7, to: 10, newText: '_new_' });
  expect([texts('.qv-diff-del'), texts('.qv-diff-ins')]).toEqual([['old'], ['_new_']]);
});

test('an accepted change comes into sight, also out of a fold, and an empty note shows what is proposed for it', async () => {
  const text = `${'Line.\n\n'.repeat(200)}<h2 data-qv-collapsed="true">Fold</h2>\n\nThe end.\n`;
  note = await openNote(text);
  const [hunk] = propose(note.view, text, text.replace('end', 'finish'));
  acceptReviewHunk(note.view, hunk!.id);
  const last = () => shown('p').findLast(({ textContent }) => textContent === 'The finish.');
  await expect.poll(() => last()?.getBoundingClientRect().top).toBeLessThan(window.innerHeight);
  expect(last()?.checkVisibility()).toBe(true);
  note.close();

  note = await openNote('');
  const isHinted = () => note.view.dom.closest('.qv-note-editor')?.hasAttribute('data-empty');
  expect(isHinted()).toBe(true);
  proposeHunk({ from: 1, to: 1, newText: 'Hello' });
  expect(isHinted()).toBe(false);
  note.view.focus();
  await note.press('Escape');
  expect(isHinted()).toBe(true);
});

test('nothing is suggested behind the caret while there is a proposal to decide on', async () => {
  const complete = vi.fn<CompletionAssistant['complete']>().mockResolvedValue('');
  setCompletionAssistant({ complete, tell: async () => {} });
  note = await openNote(NOTE);
  proposeHunk({});
  note.select('Bring a coat.', 'after');
  await note.press('Control+ ');
  expect(complete).not.toHaveBeenCalled();
  await note.press('Escape');
  await note.press('Control+ ');
  await expect.poll(() => complete.mock.calls.length).toBe(1);
});
