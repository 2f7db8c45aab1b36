import { beforeEach, expect, test } from 'vitest';
import { setAccountLocalOwner } from '@/foundation/account/account-local';
import { useNoteSplitStore } from './note-split';
import { entitySplitPanelId, type SplitLayout, splitPanelTarget } from './note-split-layout';

const split = useNoteSplitStore.getState;

/** Letters stand for panels; the active one is a capital. */
const shown = () =>
  split()
    .panels.map((id) => (id === split().activeId ? id.toUpperCase() : id))
    .join('');

function start(letters: string): void {
  const panels = letters.toLowerCase().split('');
  const activeId = /[A-Z]/.exec(letters)?.[0].toLowerCase() ?? null;
  useNoteSplitStore.setState({ panels, sizes: panels.map(() => 1), activeId });
}

beforeEach(() => {
  localStorage.clear();
  setAccountLocalOwner('ana');
  start('');
});

test.each<[string, () => unknown, string]>([
  ['aB', () => split().openInPanel('c'), 'abC'],
  ['aB', () => split().openInPanel('a'), 'Ab'],
  ['abcD', () => split().openInPanel('e'), 'abcD'],
  ['abCd', () => split().revealPanel('e'), 'abEd'],
  ['aBc', () => split().openBeside('x'), 'abXc'],
  ['aBc', () => split().openBeside('x', 'a'), 'aXbc'],
  ['A', () => split().showPanels(['x', 'y', 'x']), 'Xy'],
  ['aB', () => split().showPanels(['x', 'y', 'z']), 'abXy'],
  ['abCd', () => split().closePanel('c'), 'aBd'],
  ['Abc', () => split().closePanel('a'), 'Bc'],
  ['A', () => split().closePanel('a'), ''],
  ['Abc', () => split().replacePanel('a', 'b'), 'Bc'],
  ['abcD', () => split().setPanelCount(2.9), 'aB'],
  ['Abc', () => split().reorderPanels(0, 2), 'bcA'],
  ['aB', () => split().reorderPanels(0, 5), 'aB'],
])('%s becomes, by %s, %s', (before, act, after) => {
  start(before);
  act();
  expect(shown()).toBe(after);
  expect(split().sizes).toHaveLength(split().panels.length);
});

test('the next start finds the notes that still exist, as wide as they were', () => {
  start('aBcd');
  split().resizePair(0, 1.6, 0.01);
  split().resizePair(2, 0.5, 1.5);
  split().openInPanel(entitySplitPanelId('task', 'x'));
  split().exitSplit();
  expect(split().rehydrate((id) => id !== 'c')).toBe(true);
  expect(split()).toMatchObject({
    panels: ['a', 'b', 'd'],
    sizes: [1.6, 0.12, 1.5],
    activeId: 'b',
  } satisfies SplitLayout);

  split().exitSplit();
  expect(split().rehydrate((id) => id === 'a')).toBe(false);
  expect(split().rehydrate(() => true)).toBe(false);
});

test('another account has a layout of its own', () => {
  start('ab');
  split().setActive('b');
  split().exitSplit();
  setAccountLocalOwner('ben');
  expect(split().rehydrate(() => true)).toBe(false);
  setAccountLocalOwner('ana');
  expect(split().rehydrate(() => true)).toBe(true);
});

test.each([
  [entitySplitPanelId('lead', 'a/b %'), { kind: 'lead', id: 'a/b %' }],
  ['__entity__:lead:%', { kind: 'lead', id: '%' }],
  ['__entity__:deal:a', { kind: 'note', id: '__entity__:deal:a' }],
])('%s shows %o', (panel, target) => expect(splitPanelTarget(panel)).toEqual(target));
