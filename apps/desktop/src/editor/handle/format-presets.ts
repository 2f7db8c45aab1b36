/** Quick styles on the selection: one replaces all inline formats that are there, and what is there can become one. */
import { closeHistory } from '@milkdown/kit/prose/history';
import type { Mark, MarkType, Schema } from '@milkdown/kit/prose/model';
import type { EditorState, Transaction } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import type { TextRange } from '@/domain/text-ranges';
import type { FormatOperation, FormatOperationKey } from '@/text/format-presets/preset';
import { isNode, type MarkName, type NoteAttributes, noteMarks, noteTypes } from '@/text/note-schema/note-types';
import { addFormat } from '../document/add-format';
import { selectedTextblocks } from '../document/selected-blocks';
import { markOf, selectedMarks } from '../document/selected-formats';
import { getPrimaryRanges } from '../plugins/selection/multi-selection';
import { liftOutOfQuotes } from './blocks';
import type { HandlePorts } from './ports';

export interface FormatPresets {
  /** False when nothing changed. So does clearing. */
  applyFormatPreset(preset: Preset, target?: Target): boolean;
  /** Takes all inline formats away, and makes plain paragraphs of headings and quotes. */
  clearFormatPreset(target?: Target): boolean;
  /** The formats that cover the whole selection. */
  captureFormatPresetOperations(): FormatOperation[];
  getFormatPresetCoverage(preset: Preset): Coverage;
}

type Preset = { readonly operations: readonly FormatOperation[] };
/** What is selected, or the whole blocks that it touches. */
type Target = 'selection' | 'block';
type Coverage = 'none' | 'mixed' | 'all';

type FormatMark = { [Name in MarkName]: readonly [mark: Name, attribute?: keyof NoteAttributes<Name>] }[MarkName];

/** The mark of each format, and its attribute for a colour or a font. */
const FORMAT_MARKS: ReadonlyMap<FormatOperationKey, FormatMark> = new Map<FormatOperationKey, FormatMark>([
  ['bold', ['strong']],
  ['italic', ['emphasis']],
  ['underline', ['underline']],
  ['strike', ['strike_through']],
  ['code', ['inlineCode']],
  ['spoiler', ['spoiler']],
  ['subscript', ['subscript']],
  ['superscript', ['superscript']],
  ['textColor', ['textColor', 'color']],
  ['highlight', ['highlight', 'color']],
  ['fontFamily', ['fontFamily', 'value']],
  ['fontSize', ['fontSize', 'value']],
]);
const FORMAT_MARK_NAMES: ReadonlySet<string> = new Set([...FORMAT_MARKS.values()].map(([name]) => name));

export function formatPresets({ view }: HandlePorts): FormatPresets {
  return {
    applyFormatPreset: ({ operations }, target = 'selection') => {
      const live = view();
      return live !== null && operations.length > 0 && dispatch(live, formatted(live.state, operations, target));
    },
    clearFormatPreset: (target = 'selection') => {
      const live = view();
      return live !== null && dispatch(live, cleared(live.state, target));
    },
    captureFormatPresetOperations: () => {
      const live = view();
      return live ? operationsOf(selectedMarks(live.state)) : [];
    },
    getFormatPresetCoverage: ({ operations }) => {
      const live = view();
      return live ? coverageOf(selectedMarks(live.state), operations) : 'none';
    },
  };
}

function dispatch(view: EditorView, transaction: Transaction): boolean {
  const isAtCaret = transaction.storedMarksSet && !transaction.docChanged;
  if (!view.editable || !(isAtCaret || !transaction.doc.eq(transaction.before))) return false;
  view.dispatch(isAtCaret ? transaction.setMeta('addToHistory', false) : closeHistory(transaction));
  view.focus();
  return true;
}

function formatted(state: EditorState, operations: readonly FormatOperation[], target: Target): Transaction {
  const { schema, selection, storedMarks, tr } = state;
  const marks = operations.flatMap((operation) => createMark(schema, operation) ?? []);
  const ranges = targetRanges(state, target).filter(({ from, to }) => from < to);
  for (const { from, to } of ranges) {
    for (const type of formatMarkTypes(schema)) tr.removeMark(from, to, type);
    for (const mark of marks) addFormat(tr, from, to, mark);
  }
  if (ranges.length > 0) return tr;
  const others = (storedMarks ?? selection.$from.marks()).filter(({ type }) => !FORMAT_MARK_NAMES.has(type.name));
  return tr.setStoredMarks(marks.reduce<readonly Mark[]>((set, mark) => mark.addToSet(set), others));
}

function cleared(state: EditorState, target: Target): Transaction {
  const hasFormats = selectedMarks(state).some((marks) => marks.some(({ type }) => FORMAT_MARK_NAMES.has(type.name)));
  const tr = hasFormats || target === 'block' ? formatted(state, [], target) : state.tr;
  for (const { node, position } of selectedTextblocks(state)) {
    if (isNode(node, 'heading')) tr.setNodeMarkup(position, noteTypes(state).paragraph, node.attrs);
  }
  return liftOutOfQuotes(state, tr);
}

function targetRanges(state: EditorState, target: Target): TextRange[] {
  if (target === 'selection') return getPrimaryRanges(state);
  return selectedTextblocks(state).map(({ node, position }) => ({
    from: position + 1,
    to: position + 1 + node.content.size,
  }));
}

function formatMarkTypes({ marks }: Schema): MarkType[] {
  return Object.values(marks).filter(({ name }) => FORMAT_MARK_NAMES.has(name));
}

function createMark(schema: Schema, { key, value }: FormatOperation): Mark | undefined {
  const [name, attribute] = FORMAT_MARKS.get(key) ?? [];
  return name && noteMarks({ schema })[name].create(attribute ? { [attribute]: value } : null);
}

function operationsOf(sets: readonly (readonly Mark[])[]): FormatOperation[] {
  const candidates = [...FORMAT_MARKS].flatMap(([key, [name, attribute]]): FormatOperation[] => {
    const mark = markOf(sets[0] ?? [], name);
    if (!mark) return [];
    return [attribute ? { key, value: String(mark.attrs[attribute] ?? '') } : { key }];
  });
  return candidates.filter((operation) => sets.every((marks) => hasFormat(marks, operation)));
}

/** How much of the selection has these formats: "all" only if it has no others. */
function coverageOf(sets: readonly (readonly Mark[])[], operations: readonly FormatOperation[]): Coverage {
  const found = operations.flatMap((operation) => sets.map((marks) => hasFormat(marks, operation)));
  if (!found.includes(true)) return 'none';
  const names: readonly (string | undefined)[] = operations.map(({ key }) => FORMAT_MARKS.get(key)?.[0]);
  const isOther = ({ type }: Mark) => FORMAT_MARK_NAMES.has(type.name) && !names.includes(type.name);
  return found.includes(false) || sets.some((marks) => marks.some(isOther)) ? 'mixed' : 'all';
}

function hasFormat(marks: readonly Mark[], { key, value }: FormatOperation): boolean {
  const [name, attribute] = FORMAT_MARKS.get(key) ?? [];
  const mark = name && markOf(marks, name);
  return mark !== undefined && (!attribute || mark.attrs[attribute] === value);
}
