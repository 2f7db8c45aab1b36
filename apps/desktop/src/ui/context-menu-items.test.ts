/*
 * Checks the order of a context menu's items and its estimated height on plain data, without a
 * page.
 */
import { expect, test } from 'vitest';
import { type ContextMenuItem, estimateContextMenuHeight, orderContextMenuItems } from './context-menu-items';

const line: ContextMenuItem = { type: 'separator' };
/**
 * Belongs to no input: `orderContextMenuItems` adds it, and only where both groups have something
 * left.
 */
const priority: ContextMenuItem = { type: 'separator', id: 'ai-priority-separator' };
const action = (id: string, more: object = {}): ContextMenuItem => ({
  id,
  label: id,
  onSelect: () => undefined,
  ...more,
});
/**
 * The table below shares these objects, because `toEqual` compares functions by identity and an
 * action made anew would differ in its `onSelect`.
 */
const copy = action('copy');
const remove = action('remove', { tone: 'danger' });
const ask = action('ask', { tone: 'ai' });
const improve = action('improve', { tone: 'ai' });

test.each<[string, ContextMenuItem[], ContextMenuItem[]]>([
  ['the assistant first', [copy, line, line, ask, line, remove, improve], [ask, improve, priority, copy, line, remove]],
  ['nothing left to separate', [copy, line, line, ask, line], [ask, priority, copy]],
  ['only the assistant', [line, ask, line, improve], [ask, improve]],
  ['no assistant', [line, copy, line, line, remove, line], [copy, line, remove]],
  ['nothing', [line], []],
])('items in order: %s', (_, items, ordered) => {
  expect(orderContextMenuItems(items)).toEqual(ordered);
});

test('the height of a menu is estimated from its rows', () => {
  // 8 for the menu itself, 34 + 9 + 34 + 34 for the rows and 24 for the title.
  expect(estimateContextMenuHeight([copy, line, remove, ask], { title: 'Audio' })).toBe(143);
  const items = [{ type: 'header', label: 'Audio' } as const, action('cut', { reason: 'Nothing is selected' })];
  expect(estimateContextMenuHeight(items, { note: 'Stored on this device' })).toBe(8 + 26 + 46 + 48);
});
