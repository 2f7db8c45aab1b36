/** The app's menus for what is inserted into a note, and for the links, boxes and code at the selection. */
import { Selection } from '@milkdown/kit/prose/state';
import { fieldsOf, nonEmptyTextOr, numberFrom, oneOf, type UnknownRecord } from '@/domain/unknown-value';
import { applyAndFocus, applyAtCaret } from '@/editor/document/changes';
import { insertBlock } from '@/editor/handle/insert-block';
import type { SessionHandle } from '@/editor/session/session-handle';
import { translateNow } from '@/foundation/i18n/translate';
import { type NoteAttributes, noteTypes } from '@/text/note-schema/note-types';
import { wrapSelectionInTurn } from '@/text/transcript/section-nodes';
import { nearestNodeOfType, setNodeAttrsAtSelection, topLevelBlockAtSelection } from '../blocks/at-selection';
import { sendEditorEvent } from '../bridge/events';
import type { CommandTable } from './command-table';
import { wikiTokenFrom } from './wiki-links';

export const menuInsertCommands: CommandTable = {
  'AND-088': (_command, handle) => {
    // Toggled only where there is no level 2 heading yet, since toggling one would turn it back.
    if (!handle.isActive('heading', { level: 2 })) handle.toggleBlock('heading', { level: 2 });
    // Comes after the toggle because it needs a heading at the selection to set the attributes on.
    setNodeAttrsAtSelection(handle.view, 'heading', { collapsed: false, foldSize: null });
  },
  'AND-089': (_command, handle) => handle.toggleBlock('codeBlock'),
  'AND-090': (_command, handle) => handle.insertToggle(),
  'AND-091': (_command, handle) => handle.insertCallout(),
  'AND-092': (_command, handle) => handle.setHorizontalRule(),
  'AND-093': insertSpeakerTurn,
  'AND-094': setWebLink,
  'AND-097': (_command, handle) => {
    const link = handle.getLinkContext();
    // Where there is no link, nothing is done and the command still succeeds.
    if (link) handle.setLink(link, null);
  },
  'AND-159': (command, handle) => {
    const token = wikiTokenFrom(command);
    if (!token) throw new Error('unsupported_editor_command');
    handle.insertMarkdown(token);
  },

  'AND-1254': (_command, { view }) => {
    const { checked } = nearestNodeOfType(view.state, 'list_item').node.attrs;
    // Plain list items have the same node type as tasks. Only a boolean `checked` tells a task, so
    // a plain item is refused here and not turned into one.
    if (typeof checked !== 'boolean') throw new Error('select_checkbox_first');
    setNodeAttrsAtSelection(view, 'list_item', { checked: !checked });
  },
  'AND-1258': leaveBlock,
  'AND-1260': ({ value }, { view }) => setNodeAttrsAtSelection(view, 'code_block', { language: String(value) }),
  'AND-1261': (_command, { view }) => {
    const { node } = nearestNodeOfType(view.state, 'code_block');
    sendEditorEvent('clipboard', { text: node.textContent, html: '' });
  },
  'AND-1262': ({ value }, { view }) => {
    setNodeAttrsAtSelection(view, 'callout_block', { variant: oneOf(['info', 'tip'], value, 'tip') });
  },
};

/** Inserts a speaker's turn around the selected blocks or, without a selection, an empty one. */
function insertSpeakerTurn({ value }: UnknownRecord, { view, isSelectionEmpty }: SessionHandle): void {
  const speaker = translateNow('editor.turn.speaker');
  const name = nonEmptyTextOr(value, speaker);
  if (!isSelectionEmpty()) {
    // With a selection the blocks are wrapped or the command fails; it doesn't go on to insert an
    // empty turn beside them.
    if (!wrapSelectionInTurn(view, { speaker, name })) throw new Error('select_block_first');
    return;
  }
  // A new id keeps this speaker apart from the others in the note, even from one with the same
  // name, so that renaming by id doesn't join them.
  const attrs: Partial<NoteAttributes<'transcript_turn'>> = { name, speakerId: crypto.randomUUID(), me: false };
  applyAtCaret(view, (state) => {
    // `createAndFill` adds the content that the schema requires of a turn. When insertBlock gives
    // nothing back, null is passed on in place of a transaction.
    return insertBlock(state.tr, noteTypes(state).transcript_turn.createAndFill(attrs))?.scrollIntoView() ?? null;
  });
}

const LINK_SCHEMES = ['https:', 'http:', 'mailto:'];

function setWebLink({ value, range }: UnknownRecord, handle: SessionHandle): void {
  const given = fieldsOf(range);
  const [from, to] = [numberFrom(given['from']), numberFrom(given['to'])];
  // The app's range counts only when both ends can be read; with just one of them, the link
  // context is used. The comparison is with undefined because 0 is a number like any other here.
  const place = from === undefined || to === undefined ? handle.getLinkContext() : { from, to };
  if (!place) throw new Error('selection_unavailable');
  const href = String(value);
  // The scheme is read from the parsed address, which has it in lower case, so "HTTPS:" passes
  // too. A scheme outside the list is refused before the note is touched.
  if (!LINK_SCHEMES.includes(new URL(href).protocol)) throw new Error('unsafe_link');
  handle.setLink(place, href);
}

/** Puts the caret into the line behind the block, which is made at the note's end. */
function leaveBlock(_command: UnknownRecord, { view }: SessionHandle): void {
  applyAndFocus(view, (state) => {
    const { node, start } = topLevelBlockAtSelection(state);
    const { doc, tr } = state;
    // The position right behind the block: one that starts at 30 and has a size of 12 ends at 42.
    const end = start + node.nodeSize;
    // Only the last block of the note has nothing behind it. The paragraph goes in at `end`
    // itself, so `end` stays right and now lies just before the paragraph.
    if (end === doc.content.size) tr.insert(end, noteTypes(state).paragraph.create());
    // A divider there isn't selected: the next letter would take its place.
    const $end = tr.doc.resolve(end);
    // Looks forwards from `end` for the first place that takes text. The position is resolved in
    // `tr.doc` because the new paragraph isn't in `doc`. If no such place follows, the nearest
    // selection of any kind is used.
    return tr.setSelection(Selection.findFrom($end, 1, true) ?? Selection.near($end)).scrollIntoView();
  });
}
