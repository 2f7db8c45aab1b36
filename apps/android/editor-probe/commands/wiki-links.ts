/**
 * Commands around links to notes, tasks and Flow cards. A link begins as the typed text "[[" with a query behind it; the
 * app looks for it and says which one the person picked.
 */
import { entityWikiToken, parseEntityWikiTarget } from '@quenvarlis/connector-core/notes/note-links';
import { TextSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { nonEmptyTextOr, numberFrom, oneOf, type UnknownRecord } from '@/domain/unknown-value';
import { endComposition } from '@/editor/document/changes';
import type { SessionHandle } from '@/editor/session/session-handle';
import { isNode, noteTypes } from '@/text/note-schema/note-types';
import { parseWikiLinkSource } from '@/text/note-text/wiki-links';
import { closeWikiQuery } from '../marks/wiki-query';
import type { CommandTable } from './command-table';
import { wikiSeedFromSelection } from './wiki-seed';

export const wikiLinkCommands: CommandTable = {
  wikiStart: (_command, handle) => {
    const { view } = handle;
    const { doc, selection, tr } = view.state;
    const { from, to } = selection;
    const seed = wikiSeedFromSelection(doc.textBetween(from, to, ' '));
    tr.insertText(`[[${seed}`, seed ? from : to, to);
    tr.setSelection(TextSelection.near(tr.doc.resolve(tr.mapping.map(to)), -1));
    view.dispatch(tr.scrollIntoView());
    handle.focus();
  },
  wikiPick,
  removeWiki: ({ value }, { view }) => {
    const { doc, tr } = view.state;
    doc.descendants((node, position) => {
      if (!isNode(node, 'wiki_link') || !isLinkToNote(node.attrs.target, String(value))) return;
      tr.delete(tr.mapping.map(position), tr.mapping.map(position + node.nodeSize));
    });
    if (tr.docChanged) view.dispatch(tr);
  },
};

function wikiPick(command: UnknownRecord, handle: SessionHandle): void {
  const { view } = handle;
  // Of the query the last word is still being written.
  if (view.composing) endComposition(view);
  const { doc, selection, tr } = view.state;
  const from = numberFrom(command['from']) ?? 0;
  // More may have been typed since the app was told where the query ends.
  const to = Math.max(numberFrom(command['to']) ?? 0, selection.from);
  const link = linkFrom(command);
  if (!link || !isQuery(view, from, to)) {
    closeWikiQuery();
    return;
  }
  tr.setSelection(TextSelection.create(doc, from, to));
  view.dispatch(tr.replaceSelectionWith(noteTypes(view.state).wiki_link.create({ ...link })).scrollIntoView());
  handle.focus();
}

function linkFrom(command: UnknownRecord) {
  const token = wikiTokenFrom(command);
  return token ? parseWikiLinkSource(token) : null;
}

/** The text of a link to what the app names. Empty when it names nothing; a line break would end the link. */
export function wikiTokenFrom({ value, entityType, title }: UnknownRecord): string {
  const entityId = String(value);
  const entity = { entityType: oneOf(['note', 'task', 'lead'], entityType, 'note'), entityId };
  return entityId && entityWikiToken(entity, nonEmptyTextOr(title, entityId).replace(/\s+/g, ' '));
}

function isQuery({ state: { doc } }: EditorView, from: number, to: number): boolean {
  if (from < 0 || from >= to || to > doc.content.size) return false;
  return doc.resolve(from).sameParent(doc.resolve(to)) && doc.textBetween(from, to, '', '\ufffc').startsWith('[[');
}

function isLinkToNote(target: unknown, id: string): boolean {
  const entity = typeof target === 'string' ? parseEntityWikiTarget(target) : null;
  return entity?.entityType === 'note' && entity.entityId === id;
}
