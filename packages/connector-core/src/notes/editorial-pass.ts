/**
 * Polishes a saved note with AI, without touching it: what comes back waits among the note's versions until the person wants it.
 * The service is paid, so its answer is handed over even where it couldn't be kept.
 */
import { fieldsOf, requireLoadedContent } from '@quenvarlis/api-client';
import { redactActivityText } from '../activity-text';
import { connectorErrorResult, isDefiniteRejection, messageOf } from '../results/connector-errors';
import { ToolRefusal } from '../results/tool-refusal';
import type { ApiProviders } from '../services/api-providers';
import { splitNoteHead } from './note-head';

/**
 * Input of one polish. A non-empty text is refused, because the note named by the id is what gets
 * polished.
 */
export interface EditorialPassOptions {
  readonly text?: string | undefined;
  readonly language?: string | undefined;
  readonly title_hint?: string | undefined;
}

/**
 * Splits the head off the note, sends only the trimmed body to be polished, then puts the head
 * back in front and stores the result as a proposed version. Refusals are thrown up to the check
 * of the answer; after that the function returns the polished text whether or not saving works.
 */
export async function runEditorialPassOnNote(
  { documents, documentsProvider }: Pick<ApiProviders, 'documents' | 'documentsProvider'>,
  id: string,
  { text, language, title_hint }: EditorialPassOptions,
): Promise<object> {
  if (text) throw new ToolRefusal('text_with_document_id: Give text or document_id, not both. Nothing was changed.');
  const note = await documents.get(id);
  const { head, body } = splitNoteHead(requireLoadedContent(note, id));
  if (!body.trim()) throw new ToolRefusal(`empty_note: Note ${id} has no text to polish. Nothing was changed.`);
  // An empty title_hint is passed on as it is; only a missing one falls back to the note's title.
  const hint = title_hint ?? note.title;
  const polished = fieldsOf(
    await documentsProvider.suggestEditorialPass({ text: body.trim(), language, title_hint: hint }),
  );
  const { title, markdown } = polished;
  // An answer that is missing, not a string or just whitespace ends here, so no empty proposal can
  // be saved over the note's text.
  if (typeof markdown !== 'string' || !markdown.trim()) {
    throw new ToolRefusal('The editorial pass gave no text back. Nothing was changed.');
  }
  // A head that ends without a line break would run into the first polished line: a closing ---
  // followed by Text would become ---Text.
  const lineBreak = head && !/[\r\n]$/.test(head) ? '\n' : '';
  const proposal = {
    title: (typeof title === 'string' && title.trim()) || note.title,
    content: head + lineBreak + markdown,
  };
  // Built before saving, so that every return below carries the polished fields. The spread comes
  // first, which lets applied and document_id win over fields of the same name in the service's
  // answer.
  const result = { ...polished, applied: false, document_id: id };
  try {
    const { id: proposal_version_id } = await documents.proposeVersion(id, proposal);
    return { ...result, proposal_version_id, notice: SAVED };
  } catch (failure) {
    // A definite rejection means that nothing was saved. Any other failure, such as a lost answer,
    // leaves that open, so the two get different notices and only the open case logs a detail.
    const refused = isDefiniteRejection(failure);
    const error = failure instanceof Error ? failure.name : typeof failure;
    const detail = refused ? undefined : redactActivityText(messageOf(failure), LONGEST_DETAIL);
    console.error(JSON.stringify({ event: 'connector.editorial_pass.proposal_not_saved', refused, error, detail }));
    if (!refused) return { ...result, notice: NOT_CONFIRMED };
    return { ...result, proposal_error: connectorErrorResult(failure).content[0]?.text, notice: NOT_SAVED };
  }
}

const LONGEST_DETAIL = 2_000;

const SAVED =
  "The note did not change. The polished version is saved in the note's history as an AI proposal. Show it to the person. Apply it only if they accept, with quenvarlis_restore_note_version, passing document_id and proposal_version_id as version_id.";
const NOT_SAVED =
  "The note did not change. The polish ran but could not be saved in the note's history, so there is no AI proposal to restore. Give the person the polished title and markdown in the chat now, and tell them it could not be saved in the note's history. Do not call the editorial pass again on your own, even if proposal_error suggests trying again.";
const NOT_CONFIRMED =
  "The note did not change. The polish ran but saving it was not confirmed, so it is not known whether the AI proposal is in the note's history. Give the person the polished title and markdown in the chat now. Before saying whether the proposal was saved, look for it with quenvarlis_list_note_versions. Do not call the editorial pass again on your own.";
