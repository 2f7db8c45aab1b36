/*
 * Checks what the editor offers for each file format, through the lookup by extension and the two
 * questions asked of its result. Markdown is unconstrained and agrees to everything, while other
 * formats agree only to what their set holds. The insert menu's items are checked through the
 * capability that each one needs.
 */
import { expect, test } from 'vitest';
import {
  capabilitySupports,
  editorCapabilitiesForFormat,
  insertActionAllowed,
  isTextOnlyFormat,
} from './document-editor-capabilities';

test('a Markdown note offers everything, whatever its ending is written like', () => {
  const native = editorCapabilitiesForFormat();
  // The very same object is expected: a missing format falls back to Markdown, and letter case is
  // dropped before the lookup.
  for (const format of ['', null, 'md', 'MD', 'Markdown']) expect(editorCapabilitiesForFormat(format)).toBe(native);
  expect(editorCapabilitiesForFormat('textbundle')).toEqual({ ...native, persistsVisualMetadata: false });
  expect(capabilitySupports(native, 'task-list')).toBe(true);
  expect(insertActionAllowed(native, 'somethingNew')).toBe(true);
});

test.each([
  { format: 'docx', textOnly: false, has: ['bold', 'text-color'], lacks: ['bullet-list', 'task-list'] },
  { format: 'pages', textOnly: false, has: ['bullet-list', 'link', 'insert-table'], lacks: ['text-color'] },
  { format: 'odt', textOnly: true, has: ['insert-transcription'], lacks: ['bold'] },
  { format: 'PDF', textOnly: true, has: ['transform-case'], lacks: ['insert-transcription'] },
  // A dot or a name that objects know by themselves is no known format.
  { format: '.md', textOnly: true, has: ['transform-case'], lacks: ['bold'] },
  { format: 'constructor', textOnly: true, has: ['transform-case'], lacks: ['bold'] },
] as const)('$format offers what it can hold', ({ format, textOnly, has, lacks }) => {
  const capabilities = editorCapabilitiesForFormat(format);
  expect(isTextOnlyFormat(format)).toBe(textOnly);
  // Filtering for the wrong ones makes a failure name the capabilities concerned.
  expect(has.filter((capability) => !capabilitySupports(capabilities, capability))).toEqual([]);
  expect(lacks.filter((capability) => capabilitySupports(capabilities, capability))).toEqual([]);
  // Asking the assistant needs nothing of the format, so it is allowed everywhere; an unknown item
  // is refused once a format is constrained.
  expect(insertActionAllowed(capabilities, 'askAi')).toBe(true);
  expect(insertActionAllowed(capabilities, 'somethingNew')).toBe(false);
});

test('an item of the insert menu needs what it brings in', () => {
  const odt = editorCapabilitiesForFormat('odt');
  expect(insertActionAllowed(odt, 'transcription')).toBe(true);
  expect(insertActionAllowed(odt, 'heading')).toBe(false);
});
