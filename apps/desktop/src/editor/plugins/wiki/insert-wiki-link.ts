/** Puts a link to what was picked in the place of the brackets and the letters typed for it. */
import { entityWikiToken, type WikiEntity } from '@quenvarlis/connector-core/notes/note-links';
import {
  formatInternalReference,
  type InternalReference,
} from '@quenvarlis/connector-core/references/internal-references';
import type { Mark, Node } from '@milkdown/kit/prose/model';
import { type EditorState, TextSelection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import type { TextRange } from '@/domain/text-ranges';
import { PRESERVE_SCROLL_META } from '@/domain/transaction-meta';
import { reportError } from '@/foundation/failures/report-error';
import { isMark, noteMarks, noteTypes } from '@/text/note-schema/note-types';
import { parseWikiLinkSource } from '@/text/note-text/wiki-links';
import { applyAsOwnStep, applyBesideTyping, endComposition } from '../../document/changes';
import { followPlace } from '../../document/followed-place';
import { withoutConventionMarks } from '../../schema/markdown-convention';
import { wordTaken } from '../upkeep-plugin';
import { useWikiServices, type WikiSuggestItem } from './wiki-services';
import { dismissWikiSuggest, getWikiSuggestState } from './wiki-suggest-state';

export function pickWikiSuggestItem(view: EditorView, item: WikiSuggestItem): void {
  const { view: owner, from } = getWikiSuggestState();
  if (owner !== view) return;
  // Of the query the last word is still being written.
  if (view.composing) endComposition(view);
  dismissWikiSuggest(view);
  const typed = { from, to: view.state.selection.from };
  if ('entityId' in item) insertEntityLink(view, item, typed);
  else if ('internalRef' in item) insertWikiReferenceLink(view, item.title, item.internalRef, typed);
  else void insertOnceKnown(view, item.title, item.resolveInternalRef, typed);
  view.focus();
}

/** A link in the note's text to a place that is no note, task or lead. */
export function insertWikiReferenceLink(
  view: EditorView,
  title: string,
  reference: InternalReference,
  range: TextRange,
): void {
  const { state } = view;
  const link = noteMarks(state).link.create({ href: formatInternalReference(reference) });
  replaceTyped(view, range, state.schema.text(title, link.addToSet(formatsAt(state, range.from))));
}

/** The person goes on writing meanwhile. Nothing is inserted when the letters behind the brackets have changed. */
async function insertOnceKnown(
  view: EditorView,
  title: string,
  resolve: () => Promise<InternalReference>,
  typed: TextRange,
): Promise<void> {
  const textAt = (from: number) => {
    const { content } = view.state.doc;
    return content.textBetween(from, Math.min(from + typed.to - typed.from, content.size), '\n', '\n');
  };
  const text = textAt(typed.from);
  try {
    await followPlace(view, typed.from, async (place) => {
      const reference = await resolve();
      await wordTaken(view);
      const from = place.now();
      if (from === null || !view.editable || textAt(from) !== text) return;
      insertWikiReferenceLink(view, title, reference, { from, to: from + typed.to - typed.from });
    });
  } catch (failure) {
    reportError('wikilink.resolveInternalReference', failure);
  }
}

function insertEntityLink(view: EditorView, item: WikiSuggestItem & WikiEntity, typed: TextRange): void {
  const { entityType, entityId, title } = item;
  // A line break would end the link.
  const link = parseWikiLinkSource(entityWikiToken({ entityType, entityId }, title.replace(/\s+/g, ' ')));
  if (!link) return;
  const chip = noteTypes(view.state).wiki_link.create({ ...link }, null, formatsAt(view.state, typed.from));
  const isSpaceNew = replaceTyped(view, typed, chip);
  void removeUnlessAllowed(view, { entityType, entityId }, chip, isSpaceNew);
}

async function removeUnlessAllowed(view: EditorView, entity: WikiEntity, chip: Node, isSpaceNew: boolean) {
  const { wikiEntityLinkCheck, afterWikiEntityLinkRemoved } = useWikiServices.getState();
  try {
    await wikiEntityLinkCheck?.(entity);
  } catch {
    // Whoever refuses a link says why.
    await wordTaken(view);
    if (!view.isDestroyed) applyBesideTyping(view, (state) => removeLink(state, chip, isSpaceNew));
    await afterWikiEntityLinkRemoved?.();
  }
}

/** Null when the person has deleted or changed it since. */
function removeLink({ doc, tr }: EditorState, chip: Node, withSpace: boolean) {
  let from = -1;
  doc.descendants((node, position) => {
    if (node === chip) from = position;
    return from < 0;
  });
  if (from < 0) return null;
  const to = from + chip.nodeSize;
  const hasSpace = withSpace && isSpaceAt(doc, to);
  return tr.delete(from, hasSpace ? to + 1 : to).setMeta(PRESERVE_SCROLL_META, true);
}

// In the place of what was typed

/** The space behind a link that the person didn't type, in the document that it came into. */
const spaces = new WeakMap<EditorView, { readonly doc: Node; readonly end: number }>();

/** True for the first space that is typed behind a new link: it stands there already. */
export function absorbSpace(view: EditorView, position: number): boolean {
  const space = spaces.get(view);
  spaces.delete(view);
  return space?.doc === view.state.doc && space.end === position;
}

/** Sees to it that a space follows the link, and leads the caret behind it. Answers whether the space is a new one. */
function replaceTyped(view: EditorView, { from, to }: TextRange, link: Node): boolean {
  const isSpaceNew = !isSpaceAt(view.state.doc, to);
  const isCaretThere = view.state.selection.head === to;
  applyAsOwnStep(view, (state) => {
    const { schema, tr } = state;
    tr.replaceWith(from, to, isSpaceNew ? [link, schema.text(' ', formatsAt(state, from))] : link);
    if (!isCaretThere) return tr;
    return tr.setSelection(TextSelection.create(tr.doc, from + link.nodeSize + 1)).scrollIntoView();
  });
  if (isCaretThere) spaces.set(view, { doc: view.state.doc, end: view.state.selection.from });
  return isSpaceNew;
}

/** The formats at a position, without those of brackets and links, for what takes their place. */
function formatsAt({ doc }: EditorState, position: number): readonly Mark[] {
  return withoutConventionMarks(doc.nodeAt(position)?.marks ?? []).filter((mark) => !isMark(mark, 'link'));
}

function isSpaceAt(doc: Node, position: number): boolean {
  return doc.resolve(position).nodeAfter?.text?.startsWith(' ') === true;
}
