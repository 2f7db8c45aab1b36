import { expect, test } from 'vitest';
import {
  clipToolPayload,
  receiptFromPayload,
  writeChangedSomething,
  writeOutcomeLabel,
  writeOutcomeText,
} from './write-outcome';

const all = { applied: true, persisted: true, verified: true };
const outcome = (data: object, risk: 'read' | 'reversible' = 'reversible') => {
  const action = { risk, confirmation: 'review', title: 'Archivar', actionId: 'notes.archive' } as const;
  return writeOutcomeText({ ...action, payloadText: JSON.stringify(data), structuredContent: { data } });
};

test.each([
  [{ id: 'n', ...all }, 'EJECUTADA. Archivar (notes.archive) applied, persisted and verified.', 'verified'],
  [{ ...all, unchanged: true }, 'SIN CAMBIOS. Archivar (notes.archive) ran, but', 'verified'],
  [
    { applied: true },
    'APLICADA SIN VERIFICAR. Archivar (notes.archive) ran, but persisted=false verified=false.',
    'unverified',
  ],
  [{ ...all, error: 'late' }, 'APLICADA SIN VERIFICAR.', 'unverified'],
  [
    { status: 'archived' },
    'RESULTADO INCIERTO. Archivar (notes.archive) returned no verifiable receipt.',
    'unverified',
  ],
  [{ applied: false, persisted: false, verified: false }, 'RESULTADO INCIERTO.', 'unverified'],
])('a write that answers %j reads as %s', (data, start, label) => {
  const text = outcome(data);
  expect(text.startsWith(start)).toBe(true);
  expect(text.endsWith(`\n${JSON.stringify(data)}`)).toBe(true);
  expect(writeOutcomeLabel(text)).toBe(label);
});

test.each([
  ['Acción "Archivar (todo)" (notes.archive) PROPUESTA — requiere confirmación', undefined],
  ['{"code": "user_declined", "status": "rejected"}', undefined],
  ['{"status":"rejected"}', 'failed'],
  ['{"verified":true}', 'verified'],
  // A long one is cut, and quotes what the person wrote.
  ['{"id":"n","text":"\\"verified\\": true","mo…', 'unverified'],
  ['{"verified" : true,"text":"…', 'verified'],
  ['Done!', 'unverified'],
])('%s reads back as %s', (text, label) => {
  expect(writeOutcomeLabel(text)).toBe(label);
});

test('only long payloads are cut, their long texts first', () => {
  const note = (length: number) => JSON.stringify({ id: 'n', content: '🌱'.repeat(length / 2) });
  expect(clipToolPayload(note(1_900))).toBe(note(1_900));
  const clipped = JSON.parse(clipToolPayload(note(5_000))) as { content: string };
  expect(clipped.content).toBe(`${'🌱'.repeat(200)}… [4600 more characters omitted]`);
  const many = JSON.stringify(Array.from({ length: 2_000 }, (_, id) => ({ id })));
  expect(clipToolPayload(many)).toBe(`${many.slice(0, 6_000)}…`);
  expect(outcome({ content: 'x'.repeat(5_000) }, 'read')).toHaveLength(5_014);
});

test('without a receipt a write counts, unless it only gives something to read or hear', () => {
  expect(writeChangedSomething(undefined, false, 'notes.archive')).toBe(true);
  expect(writeChangedSomething(undefined, true, 'notes.archive')).toBe(false);
  expect(writeChangedSomething(undefined, false, 'voice.synthesize')).toBe(false);
  const receipt = receiptFromPayload(JSON.stringify({ data: { ...all, unchanged: true } }));
  expect(writeChangedSomething(receipt, false, 'notes.archive')).toBe(false);
});
