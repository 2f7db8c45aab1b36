/**
 * Brings what others write into a note of the cloud into the editor that shows it. The live line tells the time and the hash of the
 * note's text; the text itself is read only where the editor has another one.
 *
 *     shown     the editor has the cloud's text
 *       ↓ a change is told
 *     told      waits while something of the editor's own isn't saved: that save brings both texts, joined
 *       ↓ all is saved, and the text isn't the told one
 *     reading   "shown" with the answer, and "told" again where somebody wrote meanwhile: it may be an old one
 */
import { sha256Hex } from '@quenvarlis/api-client';
import { isVaultId } from '@host-shared/vault-ids';
import { isUnansweredCall } from '@/foundation/cloud/backend/backend-retry';
import { isLiveLineThere } from '@/foundation/cloud/backend/live-client';
import { watchBackendQuery } from '@/foundation/cloud/backend/watch-query';
import { abortableDelay } from '@/foundation/failures/abort';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { noteTarget, type OpenEditorAdapter } from '../open-editors/open-editors';
import { metadataByIds } from './cloud-documents';
import { documentsBackend } from './documents-backend';
import type { DocumentRow } from './rows/document-row';

type FollowingEditor = Pick<OpenEditorAdapter, 'isDirty' | 'applyExternalSnapshot'> & {
  readonly shownText: () => string;
};

/** Between two looks at an editor in which somebody writes. */
const LOOK_EACH_MS = 200;

/** Gives the function that ends it. */
export function followNote(id: string, editor: FollowingEditor): () => void {
  if (isVaultId(id)) return () => undefined;
  const end = new AbortController();
  const { signal } = end;
  /** The latest state that isn't shown yet, without its text. */
  let told: DocumentRow | undefined;
  let readUntil = '';
  /** Undefined until the note's first state is told. */
  let wasArchived: boolean | undefined;

  /** Ends with true once the editor shows that state, or a later one. */
  const show = async ({ content_hash: hash, updated_at: time }: DocumentRow): Promise<boolean> => {
    const shown = editor.shownText();
    if (time <= readUntil || hash === (await sha256Hex(shown))) return true;
    const note = await documentsBackend.get(id).catch((failure: unknown) => {
      if (!isUnansweredCall(failure)) throw failure;
    });
    if (!note || signal.aborted || editor.isDirty() || editor.shownText() !== shown) return false;
    readUntil = note.updated_at;
    // What is written here since others archived the note lies in a new one, and its old text would come between the words.
    if (note.archived_at !== undefined && !wasArchived) return true;
    const { title, content } = note;
    // The cloud may have cut off blanks around the text.
    if (content.trim() !== shown.trim()) await editor.applyExternalSnapshot({ ...noteTarget(id), title, content });
    return true;
  };
  const catchUp = async (): Promise<void> => {
    while (told) {
      const state = told;
      const isShown = !editor.isDirty() && (await show(state));
      if (!isShown) await abortableDelay(signal, LOOK_EACH_MS);
      else if (told === state) told = undefined;
    }
  };
  watchNote(id, signal, (state) => {
    wasArchived ??= state.archived_at !== undefined;
    const isCatchingUp = told !== undefined;
    told = state;
    if (isCatchingUp) return;
    catchUp().catch((failure: unknown) => {
      told = undefined;
      if (!signal.aborted) logErrorOnly('documents.follow', failure);
    });
  });
  return () => end.abort();
}

/** Tells each state of a note, without its text. Where no live line does, it looks when the window comes to the front. */
function watchNote(id: string, signal: AbortSignal, onState: (state: DocumentRow) => void): void {
  let isLive = false;
  const tell = (state: DocumentRow | undefined) => {
    if (state && !signal.aborted) onState(state);
  };
  const onFailure = (failure: unknown) => {
    isLive = false;
    logErrorOnly('documents.watch', failure);
  };
  const look = async () => {
    if (isLive && isLiveLineThere()) return;
    const answer = await documentsBackend.listMetaByIds([id]);
    tell(answer ? answer.rows[0] : await documentsBackend.get(id));
  };
  window.addEventListener('focus', () => void look().catch(onFailure), { signal });
  const onAnswer = (answer: unknown) => {
    isLive = true;
    tell(metadataByIds(answer).rows[0]);
  };
  try {
    signal.addEventListener('abort', watchBackendQuery('documents:listMetaByIds', { ids: [id] }, onAnswer, onFailure));
  } catch (failure) {
    onFailure(failure);
  }
}
