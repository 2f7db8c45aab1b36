/*
 * Takes one note through three displays of a review in a real browser and expects no serious
 * accessibility fault in any: changes with a conflict among them, a preview of the whole proposal,
 * and decisions with their details unfolded. Escape ends each review before the next is proposed,
 * and the edit made in the first stays in the note for the later ones.
 */
import '@/ui/kit.css';
import { seriousFaults } from '@dev/testing/accessibility';
import { openNote } from '@dev/testing/editor';
import { propose } from '@/editor/plugins/review/propose';
import { expect, test } from 'vitest';
import '@dev/workbench/workbench.css';

const NOTE = 'We meet at the old gate.\n\nBring a coat.\n\nCome.\n\nOpens at nine.\n';
/**
 * The first line grows by 80 times five characters, 400 in all, so a long text is shown too;
 * "Come." stays as it was.
 */
const PROPOSED = NOTE.replace('old', `${'main '.repeat(80)}`)
  .replace('coat', 'hat')
  .replace('Opens at', '- Opens at');

test('everybody can read a review and decide on it, in every skin', async () => {
  const note = await openNote(NOTE);
  const faults = () => seriousFaults(note.view.dom);
  propose(note.view, NOTE, PROPOSED, (set) => ({ ...set, review: null }));
  // Typing over the word that the proposal also changes makes the conflict, whose two versions are
  // the two panels expected next.
  note.select('coat');
  await note.type('scarf');
  expect(note.view.dom.querySelectorAll('.qv-diff-compare-panel')).toHaveLength(2);
  expect(await faults()).toEqual([]);

  await note.press('Escape');
  propose(note.view, note.text(), PROPOSED);
  expect(note.view.dom.querySelector('.qv-diff-document-preview')).not.toBeNull();
  expect(await faults()).toEqual([]);

  await note.press('Escape');
  // Escape wrote nothing, so the note still says "scarf", and this proposal turns it back into
  // "coat".
  propose(note.view, note.text(), NOTE, (set) => ({
    ...set,
    review: set.review && { ...set.review, reviewPlan: { groups: [] } },
  }));
  note.view.dom.querySelector<HTMLElement>('.qv-diff-decision-details > summary')?.click();
  await expect.poll(() => note.view.dom.querySelector('.qv-diff-review-column')).not.toBeNull();
  expect(await faults()).toEqual([]);
  note.close();
}, 120_000);
