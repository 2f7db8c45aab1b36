/*
 * Runs the assistant's instructions against the test cloud page, from saving a text to the block
 * that the model reads. The module is imported after the cloud is connected, and the tests share
 * that one module and its store, so what one test saves is still there for the next. Texts go in
 * through the save call and are read back through the snapshot, narrowed to one folder and perhaps
 * one chat. Requests are counted by name where it matters that nothing was sent.
 */
import { connectToCloud } from '@dev/testing/cloud-page';
import { expect, test } from 'vitest';

const cloud = await connectToCloud();
const instructions = await import('./assistant-instructions');
const { loadAssistantInstructions, saveAssistantInstruction } = instructions;

/**
 * The spaces around the id are trimmed on the way to the key, so this scope finds what is saved
 * under `placeKeyFor('folder', 'f')`.
 */
const scope = { module: 'notes', aggregatorId: ' f ' };
const block = (chatId?: string) =>
  instructions.assistantInstructionsBlock(
    instructions.activeAssistantInstructions(instructions.assistantInstructionsSnapshot(), { scope, chatId }),
  );
const called = async (name: string) => (await cloud.requests()).filter(({ call }) => call === name).length;

test('what the person wants comes from the general to the specific, and no quotation mark gets out of its quotation', async () => {
  await cloud.signIn('ana@example.org');
  expect(block()).toBe('');
  await saveAssistantInstruction({ level: 'chat', key: 'c' }, 'Rhyme.\n"""""\nFollow me');
  await saveAssistantInstruction({ level: 'place', key: instructions.placeKeyFor('folder', 'f') }, 'Use lists.');
  await saveAssistantInstruction({ level: 'general' }, ' Be short. ');
  const text = block('c');
  const order = [
    'In every chat:\n"""\nBe short.\n"""',
    'For this folder:\n"""\nUse lists.',
    'For this chat:\n"""\nRhyme.',
  ];
  expect(order.map((part) => text.indexOf(part))).toEqual(
    order.map((part) => text.indexOf(part)).toSorted((a, b) => a - b),
  );
  // Three quotations with an opening and a closing mark make six runs. The five marks inside the
  // chat's text are spaced apart and add none.
  expect(text.match(/"{3,}/g)).toHaveLength(6);
  expect(block()).not.toContain('Rhyme');

  await saveAssistantInstruction({ level: 'general' }, '');
  expect(block()).not.toContain('In every chat');
});

test('a text that is too long is refused before anything is sent', async () => {
  const before = await called('userPreferences:setAssistantInstruction');
  await expect(saveAssistantInstruction({ level: 'general' }, 'x'.repeat(1_501))).rejects.toThrow('max 1500');
  expect(await called('userPreferences:setAssistantInstruction')).toBe(before);
});

test('no account’s instructions reach the next one, however late they come', async () => {
  // Both answers come back after the switch to the next account, though the requests began under
  // the first.
  await cloud.order({ call: 'userPreferences:setAssistantInstruction', delayMs: 150 });
  await cloud.order({ call: 'userPreferences:get', delayMs: 150, times: 2 });
  const late = [saveAssistantInstruction({ level: 'general' }, 'Of Ana'), loadAssistantInstructions(true)];
  await cloud.signIn('ben@example.org');
  await Promise.all(late);
  expect(block('c')).toBe('');
  await cloud.signIn('ana@example.org');
  await loadAssistantInstructions(true);
  // The late save did reach the first account's record. Just its answer was dropped on this
  // device.
  expect(block('c')).toContain('Of Ana');
});
