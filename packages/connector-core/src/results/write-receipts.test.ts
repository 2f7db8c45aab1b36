/*
 * Runs sample tool answers through applyWriteReceipt and toolResult and compares what comes out.
 * Each row of the table gives a tool, its input, the answer that came back and the fields that the
 * receipt must add or replace. The rows share one test body, which wraps the answer, applies the
 * receipt and checks both the data and its text. A separate test covers the removal of credentials
 * and an absent answer.
 */
import { expect, test } from 'vitest';
import { toolResult } from './tool-result';
import { applyWriteReceipt } from './write-receipts';

/**
 * With verified false the write still counts as applied: the check found a mismatch, or the tool
 * has no check, as with archive_document.
 */
const saved = (verified: boolean) => ({ applied: true, persisted: true, verified });
const nothing = { applied: false, persisted: false, verified: false, unchanged: true };

// Titles are compared trimmed, so ' Plan ' matches 'Plan', but content must match exactly, so 'a'
// against 'a ' is not verified. A field asked to be null also holds when the record lacks it, as
// with icon, but only on the record with the right id.
test.each([
  // The record shows what was asked for
  [
    'create_document',
    { title: ' Plan ', content: 'a', folderId: 'f' },
    { id: '1', title: 'Plan', content: 'a', folder_id: 'f' },
    saved(true),
  ],
  ['create_document', { title: 'Plan', content: 'a' }, { id: '1', title: 'Plan', content: 'a ' }, saved(false)],
  ['update_document', { id: '1', icon: null }, { id: '1' }, saved(true)],
  ['update_document', { id: '1', icon: null }, { id: '2' }, saved(false)],
  ['complete_task', { id: '1' }, { _id: '1', status: 'open' }, saved(false)],
  ['archive_task', { id: '1' }, { ok: true, id: '1', archivedAt: 5 }, saved(true)],
  ['reorder_folders', { orderedIds: ['a', 'b'] }, { count: 1 }, saved(false)],
  ['create_task', { habitTarget: 5 }, { id: '1', taskType: 'habit', metadata: { streak: 0, target: 5 } }, saved(true)],
  ['create_task', { recurrence: 'daily' }, { id: '1', metadata: { recurrence: 'weekly' } }, saved(false)],
  ['update_task', { id: '1', metadata: { target: 5 } }, { id: '1', metadata: { streak: 9, target: 5 } }, saved(true)],
  ['update_task', { id: '1', metadata: { target: 5 } }, { id: '1', metadata: { streak: 9, target: 3 } }, saved(false)],
  ['update_task_project', { id: '1', automations: [{ id: 'a' }] }, { id: '1', automations: [] }, saved(false)],
  [
    'update_lead',
    { id: '1', name: 'Ana' },
    {
      leads: [
        { _id: '2', name: 'Ana' },
        { _id: '1', name: 'Ana' },
      ],
    },
    saved(true),
  ],
  ['delete_flow_card', { id: '1' }, { leads: [{ _id: '1' }] }, saved(false)],
  ['update_flow', { id: '1', name: 'Sales', stageMoves: {} }, { flows: [{ _id: '1', name: 'Sales' }] }, saved(true)],
  ['archive_flow', { id: 'default' }, { flows: [] }, saved(false)],
  ['duplicate_flow_card', { id: '1' }, { id: '2', duplicatedFrom: '1' }, saved(true)],
  ['relapse_task', { id: '1' }, { id: '1', relapsedAt: 5, metadata: { lastRelapseAt: 5 } }, saved(true)],
  // Nothing was there to do
  [
    'update_document',
    { id: '1' },
    { id: '1', unchanged: true },
    { ...saved(true), unchanged: true, notice: 'No changes were applied.' },
  ],
  [
    'unassign_tag',
    {},
    { removed: false, notice: 'No tag.' },
    { ...nothing, notice: 'No changes were applied. No tag.' },
  ],
  ['unassign_tag', {}, { removed: true }, saved(true)],
  // Without a check, or with one of the tool's own
  ['bulk_update_flow_cards', {}, { succeeded: 0 }, { applied: false, persisted: false, verified: false }],
  ['archive_document', { id: '1' }, { status: 'archived' }, saved(false)],
  ['duplicate_document', { id: '1' }, { verified: true }, { verified: true }],
  ['get_document', { id: '1' }, { id: '1' }, {}],
  ['translate', { text: 'a' }, { text: 'b' }, {}],
])('%s %j: %j', (tool, input, answer, receipt) => {
  const { structuredContent, content } = applyWriteReceipt(`quenvarlis_${tool}`, input, toolResult(answer));
  // The receipt is spread last because it may replace the answer's own fields, such as notice. An
  // empty receipt demands that the data comes back as it was.
  expect(structuredContent?.data).toEqual({ ...answer, ...receipt });
  expect(JSON.parse(content[0]?.text ?? '')).toEqual(structuredContent?.data);
});

test('no answer holds what could let somebody in, at any depth', () => {
  const answer = { files: [{ accessToken: 'a', name: 'b', owner: { user_id: 'c' } }] };
  // toMatchObject tolerates extra keys, so a leftover user_id would pass here; the search through
  // the serialized result below rules that out.
  expect(toolResult(answer)).toMatchObject({ structuredContent: { data: { files: [{ name: 'b', owner: {} }] } } });
  expect(JSON.stringify(toolResult(answer))).not.toMatch(/accessToken|user_id/);
  expect(toolResult(undefined)).toEqual({
    content: [{ type: 'text', text: 'null' }],
    structuredContent: { data: null },
  });
});
