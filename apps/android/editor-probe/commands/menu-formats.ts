/** The app's menus for formats: of words, of paragraphs, and of the whole note. */
import { isRecord, nonEmptyTextOr, numberFrom, oneOf, type UnknownRecord } from '@/domain/unknown-value';
import { BLOCK_SPACINGS } from '@/editor/schema/block-layout';
import type { SessionHandle } from '@/editor/session/session-handle';
import { FORMAT_PRESET_OPERATION_KEYS, type FormatOperation } from '@/text/format-presets/preset';
import { flushDurableNote } from '../bridge/durability';
import { sendEditorEvent } from '../bridge/events';
import type { CommandTable } from './command-table';

/**
 * A command without a value arrives with an empty text. The text color, font and size then hand
 * null to the handle, while the highlight falls back to its own color. A size is looked up by name
 * first, so "large" becomes "20px"; a text that has no entry goes through as it is.
 */
export const menuFormatCommands: CommandTable = {
  'AND-053': (_command, handle) => void handle.undo(),
  'AND-054': (_command, handle) => void handle.redo(),
  'AND-055': (_command, handle) => handle.toggle('bold'),
  'AND-056': (_command, handle) => handle.toggle('italic'),
  'AND-057': (_command, handle) => handle.toggle('underline'),
  'AND-058': (_command, handle) => handle.toggle('strike'),
  'AND-059': (_command, handle) => handle.toggle('subscript'),
  'AND-060': (_command, handle) => handle.toggle('superscript'),
  'AND-061': (_command, handle) => handle.transformCase(),
  'AND-062': ({ value }, handle) => handle.setTextColor(String(value) || null),
  'AND-063': ({ value }, handle) => handle.setHighlight(String(value) || '#fbbf24'),
  'AND-069': (_command, handle) => handle.toggle('spoiler'),
  'AND-071': (_command, handle) => handle.toggle('code'),

  'AND-064': (_command, handle) => handle.toggleBlock('bulletList'),
  'AND-065': (_command, handle) => handle.toggleBlock('orderedList'),
  'AND-066': (_command, handle) => handle.toggleBlock('taskList'),
  'AND-067': (_command, handle) => handle.indent('out'),
  'AND-068': (_command, handle) => handle.indent('in'),
  'AND-070': (_command, handle) => handle.toggleBlock('blockquote'),
  'AND-075': (_command, handle) => handle.toggleBlock('paragraph'),
  'AND-076': ({ value }, handle) => handle.toggleBlock('heading', { level: headingLevel(value) }),
  'AND-077': (_command, handle) => handle.setOrderedListStart('continue'),
  'AND-078': (_command, handle) => handle.setOrderedListStart('restart'),
  'AND-079': (_command, handle) => handle.setAlign('left'),
  'AND-080': (_command, handle) => handle.setAlign('center'),
  'AND-081': (_command, handle) => handle.setAlign('right'),
  'AND-082': (_command, handle) => handle.setAlign('justify'),
  'AND-083': ({ value }, handle) => handle.setFontFamily(String(value) || null),
  'AND-084': ({ value }, handle) => handle.setFontSize(FONT_SIZES.get(value) ?? (String(value) || null)),
  'AND-085': async ({ value }, handle) => {
    // The present preferences are spread in first, so that only the spacing changes. A value that
    // isn't one of BLOCK_SPACINGS becomes "relaxed".
    handle.setDocTextPrefs({ ...handle.getDocTextPrefs(), spacing: oneOf(BLOCK_SPACINGS, value, 'relaxed') });
    // Awaited so that the command doesn't end, for the app, before the flush has.
    await flushDurableNote();
  },

  'AND-103': (command, handle) => applyStyle(command, handle, 'selection'),
  'AND-104': (command, handle) => applyStyle(command, handle, 'block'),
  'AND-105': ({ target }, handle) => {
    handle.clearFormatPreset(oneOf(['selection', 'block'], target, 'selection'));
  },
  'AND-106': (_command, handle) => {
    sendEditorEvent('preset', { operations: handle.captureFormatPresetOperations() });
  },
};

function headingLevel(value: unknown): number {
  const level = numberFrom(value) ?? 2;
  // A level out of range isn't moved to the nearest one: 0, 7 and 2.5 all give 2, as does an empty
  // value.
  return Number.isInteger(level) && level >= 1 && level <= 6 ? level : 2;
}

/**
 * The key type is unknown so that the app's raw value can be looked up without a check; what isn't
 * a known name is just not found.
 */
const FONT_SIZES: ReadonlyMap<unknown, string> = new Map([
  ['small', '12px'],
  ['normal', '16px'],
  ['large', '20px'],
]);

/** Quick styles that every phone has. Others come with the command. */
const STYLES: ReadonlyMap<unknown, readonly FormatOperation[]> = new Map<unknown, readonly FormatOperation[]>([
  ['Destacado', [{ key: 'bold' }, { key: 'textColor', value: '#3525cd' }]],
  ['Pendiente', [{ key: 'highlight', value: '#fbbf24' }]],
  ['Código', [{ key: 'code' }]],
  ['Cita cliente', [{ key: 'italic' }]],
]);

/**
 * Operations that the app sends win over the name of a style. An array that is empty, or in which
 * nothing can be read, stays an empty list and doesn't turn into a style; "Destacado" is used only
 * when there is no array and the name isn't known.
 */
function applyStyle({ operations, value }: UnknownRecord, handle: SessionHandle, target: 'selection' | 'block'): void {
  const given = Array.isArray(operations) ? operations.flatMap(readOperation) : STYLES.get(value);
  handle.applyFormatPreset({ operations: given ?? STYLES.get('Destacado') ?? [] }, target);
}

/**
 * Gives a list of one or none, so that flatMap drops what can't be read and keeps the rest in
 * order.
 */
function readOperation(given: unknown): FormatOperation[] {
  if (!isRecord(given)) return [];
  // `find` returns the entry of the known list and not the app's text, which gives the key its
  // narrow type.
  const key = FORMAT_PRESET_OPERATION_KEYS.find((known) => known === given['key']);
  const value = nonEmptyTextOr(given['value'], '');
  // An empty value is left out of the operation: a bold with the value "" becomes just a bold.
  return key ? [value ? { key, value } : { key }] : [];
}
