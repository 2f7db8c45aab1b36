/**
 * The tools that move, join, group and link what stands in notes. A model says which part it means, and never writes it anew: a
 * name or a number would change here and there.
 */
import type { ActionInput } from '@quenvarlis/action-registry';
import { requireLoadedContent } from '@quenvarlis/api-client';
import { editTogether } from '../results/edit-conflict';
import { ToolRefusal } from '../results/tool-refusal';
import { toolResult, type ToolResult } from '../results/tool-result';
import type { ToolFamily, ToolServices } from '../tool-family';
import { withToolNames } from '../tool-names';
import { readAppGuide } from './app-guide/read-app-guide';
import { combineDocuments } from './combine-tool';
import type { DocumentsAdapter } from './documents-adapter';
import { runEditorialPassOnNote } from './editorial-pass';
import { extractDocument } from './extract-tool';
import { groupUnderHeading } from './heading-groups';
import { addNoteLinks, type LinkedNote } from './link-notes';
import { noteBacklinksFromGraph } from './note-backlinks';
import { failedResult, readActiveNote, rewriteNote } from './rewrite-note';

/**
 * Spread into refusals that come back as results and not as a thrown ToolRefusal, so the caller
 * still reads in fields that the note is as it was.
 */
const NOT_WRITTEN = { applied: false, persisted: false, verified: false };
/** Nothing had to be written, and what was asked for holds. */
const HELD_ALREADY = { applied: false, persisted: false, verified: true };

export const notePartTools = {
  quenvarlis_extract_document: (input: ActionInput<'notes.extract'>, { documents }: ToolServices) =>
    extractDocument(documents, input),

  quenvarlis_combine_documents: (input: ActionInput<'notes.combine'>, { documents }: ToolServices) =>
    combineDocuments(documents, input),

  // With no place given, the work goes through editTogether under the id of the note. With `at`,
  // it runs directly, and at zero too, since the test is for undefined and not for a falsy value.
  quenvarlis_group_under_heading: (input: ActionInput<'notes.group_under_heading'>, { documents }: ToolServices) => {
    // Wrapped in a function, so that each run reads the note and looks for the section afresh;
    // nothing read earlier is carried into it.
    const group = () => groupSection(documents, input);
    // A place may be that of other words by then.
    return input.at === undefined ? editTogether(input.id, group) : group();
  },

  quenvarlis_link_notes: async ({ id, targetIds }: ActionInput<'notes.link_notes'>, { documents }: ToolServices) => {
    // Repeated ids fall together at their first mention and empty ones drop out: ['b', '', 'b',
    // 'a'] becomes ['b', 'a']. The links are then asked for in that order.
    const ids = [...new Set(targetIds)].filter((targetId) => targetId !== '');
    if (ids.includes(id)) throw new ToolRefusal('self_link: A note cannot link to itself. Nothing was changed.');
    // The note itself is tested along with its targets, so a vault note is refused on either side.
    // This and the test for a self link come before any note is read.
    const local = [id, ...ids].filter((one) => one.startsWith('vault:'));
    if (local.length > 0) {
      throw new ToolRefusal(
        `vault_note: Local vault notes (${local.join(', ')}) are linked from the editor with [[. Nothing was changed.`,
      );
    }
    // Both the note and its targets are read inside the callback, so a run works with the titles
    // and the content of that moment.
    return editTogether(id, () => linkNotes(documents, id, ids));
  },

  quenvarlis_list_note_backlinks: async ({ id }: ActionInput<'notes.list_backlinks'>, { entities }: ToolServices) =>
    toolResult(await noteBacklinksFromGraph(entities.graph, id)),

  quenvarlis_editorial_pass: async (
    { document_id, text, language, title_hint }: ActionInput<'notes.editorial_pass'>,
    services: ToolServices,
  ) => {
    // A document id wins over text: the note is then worked on, and the text is handed along with
    // it. An empty id counts as none.
    if (document_id) {
      return toolResult(await runEditorialPassOnNote(services, document_id, { text, language, title_hint }));
    }
    // Reached without a document id. An empty text is refused like a missing one, before the
    // provider is called.
    if (!text) throw new ToolRefusal('editorial_pass requires text or document_id');
    return toolResult(await services.documentsProvider.suggestEditorialPass({ text, language, title_hint }));
  },

  quenvarlis_read_app_guide: ({ topic }: ActionInput<'app_guide.read'>, { surface }: ToolServices) =>
    toolResult(readAppGuide({ topic }, surface === 'mcp' ? withToolNames : undefined)),
} satisfies ToolFamily;

/**
 * Reads the note, computes its whole new text with groupUnderHeading, and writes it only if it
 * differs. The note read at the start also goes to rewriteNote, so that the write is based on the
 * same state as the computation.
 */
async function groupSection(
  documents: DocumentsAdapter,
  { id, ...request }: ActionInput<'notes.group_under_heading'>,
): Promise<ToolResult> {
  const note = await readActiveNote(documents, id);
  const content = requireLoadedContent(note, id);
  const grouped = groupUnderHeading(content, request);
  // A heading that can't be settled is an answer, not an exception: the candidates go back with
  // it, so the next call can name one of them.
  if (!grouped.ok) {
    const { code, error, candidates } = grouped;
    return failedResult({ code, message: `${error} Nothing was changed.`, candidates, ...NOT_WRITTEN });
  }
  const { text, title, level, moved, span, collapsed, note: remark } = grouped;
  const summary = { title, level, headingsMoved: moved, span, collapsed, note: remark };
  // Compared as whole strings: if grouping gives the very same text, no write takes place and the
  // result says that the state asked for holds.
  if (text === content) {
    const notice = 'The section already folds under its title. Nothing was changed. Tell the user.';
    return toolResult({ ...summary, ...HELD_ALREADY, alreadyGrouped: true, notice });
  }
  // The receipt of the write is spread last, so its fields win over those of the summary where
  // names meet.
  return toolResult({ ...summary, ...(await rewriteNote(documents, 'group', note, text)) });
}

/**
 * Reads the note first, then its targets one after another, and writes once at the end. If reading
 * any of them throws, no link has been written yet.
 */
async function linkNotes(documents: DocumentsAdapter, id: string, targetIds: readonly string[]): Promise<ToolResult> {
  const note = await readActiveNote(documents, id);
  const targets: LinkedNote[] = [];
  for (const targetId of targetIds) {
    // The label of a link is the title stored in the target, not something the caller supplies. An
    // empty title becomes 'Untitled'.
    const { title } = await readActiveNote(documents, targetId, 'target_in_trash');
    targets.push({ id: targetId, title: title || 'Untitled' });
  }
  const linked = addNoteLinks(requireLoadedContent(note, id), targets);
  if (!linked.ok) {
    return failedResult({ code: linked.code, message: `${linked.error} Nothing was changed.`, ...NOT_WRITTEN });
  }
  const titlesOf = (notes: readonly LinkedNote[]) => notes.map(({ title }) => title);
  // Titles stand here in place of ids, split into links that are new and links that were there. A
  // null heading becomes undefined, which JSON leaves out.
  const summary = {
    linked: titlesOf(linked.added),
    alreadyLinked: titlesOf(linked.already),
    underHeading: linked.underHeading ?? undefined,
  };
  // With nothing added there is nothing to write, so the call ends as a success without touching
  // the note.
  if (linked.added.length === 0) {
    const notice = 'The note already links to every target. Nothing was changed. Tell the user.';
    return toolResult({ ...summary, ...HELD_ALREADY, notice });
  }
  return toolResult({ ...summary, ...(await rewriteNote(documents, 'links', note, linked.text)) });
}
