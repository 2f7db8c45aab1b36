import { expect, test } from 'vitest';
import { validateToolArguments } from '../calls/check-arguments';
import { CLIENT_TOOL_SCHEMAS, type ClientToolStep, runClientTool } from './client-tools';
import { claimsOpenedNote } from './open-note-claim';

test.each<[string, object, object, ClientToolStep?]>([
  ['set_plan', { current: 2 }, { status: 'ok' }, { type: 'plan', current: 2 }],
  ['set_plan', { steps: '["Find it","Read it"]' }, { status: 'ok' }, { type: 'plan', steps: ['Find it', 'Read it'] }],
  ['set_plan', { steps: Array.from({ length: 13 }, () => 'x') }, { code: 'plan_over_limit' }],
  ['set_plan', { steps: ['x'.repeat(121)] }, { code: 'plan_over_limit' }],
  ['set_plan', { steps: [] }, { code: 'empty_plan' }],
  ['suggest_followups', { items: [{ label: 'x', prompt: 'y'.repeat(121) }] }, { code: 'followups_over_limit' }],
  ['suggest_followups', { items: ['x'] }, { code: 'empty_followups' }],
  [
    'suggest_followups',
    { items: [{ label: 'Short', prompt: 'suggest to sum it up' }] },
    { status: 'ok' },
    { type: 'followups', items: [{ label: 'Short', prompt: 'Sum it up', icon: 'arrow_forward' }] },
  ],
  ['offer_app_actions', { items: [{ kind: 'retry_process' }] }, { code: 'empty_app_actions' }],
  [
    'offer_app_actions',
    {
      items: [['x', 'note', 'n1', 'pdf'], { kind: 'retry_process', process_id: 'p1' }],
    },
    { status: 'ok', offered: ['retry_process'] },
    { type: 'app_actions', items: [{ kind: 'retry_process', processId: 'p1' }] },
  ],
  ['constructor', {}, { code: 'unknown_client_tool' }],
])('%s %j', (name, args, answer, step) => {
  const steps: ClientToolStep[] = [];
  expect(JSON.parse(runClientTool(name, { ...args }, (each) => steps.push(each)))).toMatchObject(answer);
  expect(steps).toEqual(step ? [step] : []);
});

test('at the end of an answer, what is too long is cut in place of refused', () => {
  const steps: ClientToolStep[] = [];
  const args = { steps: Array.from({ length: 13 }, () => 'x'.repeat(130)) };
  runClientTool('set_plan', args, (step) => steps.push(step), { lenient: true });
  expect(steps).toEqual([{ type: 'plan', steps: Array.from({ length: 12 }, () => `${'x'.repeat(119)}…`) }]);
});

test('the examples in the descriptions are right', () => {
  for (const { function: tool } of CLIENT_TOOL_SCHEMAS) {
    const example = JSON.parse(/\{"(?:steps|items)".*\}/.exec(tool.description)?.[0] ?? 'null');
    expect(validateToolArguments(tool.name, example, tool.parameters)).toMatchObject({ ok: true });
  }
});

test.each([
  ['Listo, la abrí.', true],
  ['No la abrí', false],
  ['No, la abri ayer', true],
  ['Nunca la he abierto', false],
  ['Abrí «Plan».', true],
  ['La nota ya está abierta', true],
  ['No pude y la abrí', false],
  ['Cubrí la nota de flores', false],
  ['I never opened it', false],
  ['I’ve opened the note for you', true],
  ['I opened: Plan', true],
  ['The note is now open', true],
  ['The note is not open', false],
])('%s', (reply, claims) => {
  expect(claimsOpenedNote(reply)).toBe(claims);
});
