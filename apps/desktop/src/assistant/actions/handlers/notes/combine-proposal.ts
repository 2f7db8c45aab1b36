/** What a person must know before several notes become one: which they are, and what would be lost. */
import { documentContentState } from '@quenvarlis/api-client';
import { isVaultId } from '@host-shared/vault-ids';
import { messageOf } from '@quenvarlis/connector-core/results/connector-errors';
import { textsOf } from '@/domain/unknown-value';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import type { DocumentRow } from '@/workspace/notes/rows/document-row';
import { t } from '../../../translate';

interface CombineFacts {
  /** What the person calls each note, in order. */
  readonly sources: readonly string[];
  /**
   * Obstacles, read failures and the loss of recordings, in this order, joined by " · ". Null when
   * there is nothing to tell.
   */
  readonly notice: string | null;
  /** Nobody may accept it as it is. */
  readonly blocked: boolean;
}

/**
 * A note that couldn't be found or read still yields a Source, with note undefined and state
 * "not_loaded", so that it keeps its place in the list.
 */
interface Source {
  readonly isInVault: boolean;
  readonly note: DocumentRow | undefined;
  readonly state: ReturnType<typeof documentContentState>;
  /** Why it couldn't be read. */
  readonly failure?: string;
}

/**
 * The last parameter lifts only the obstacle that all notes are empty. Vault notes and notes that
 * aren't loaded block in any case.
 */
export async function combineProposalFacts(
  sourceIds: unknown,
  locale: 'en' | 'es',
  allowEmptyStructure = false,
): Promise<CombineFacts> {
  // Promise.all keeps the order of the ids. A failed read comes back as a Source instead of
  // rejecting, so the other notes keep their labels.
  const sources = await Promise.all(textsOf(sourceIds).map(readSource));
  // every is true for an empty list, so without the length check no sources at all would count as
  // all empty.
  const isAllEmpty = sources.length > 0 && sources.every(({ state }) => state === 'empty');
  // Only these texts block. A vault note that isn't loaded is named once, as a vault note, and not
  // a second time as unloaded.
  const obstacles = [
    sources.some(({ isInVault }) => isInVault) && t('assistant.registry.combineVault', locale),
    sources.some(({ isInVault, state }) => !isInVault && state === 'not_loaded') &&
      t('assistant.registry.combineUnloaded', locale),
    isAllEmpty && !allowEmptyStructure && t('assistant.registry.combineAllEmpty', locale),
  ].filter((text) => text !== false);
  const failures = sources.flatMap(({ failure }) => failure ?? []);
  // Losing recordings is a warning and doesn't block: the person may accept it.
  const audio = losesAudio(sources) ? [t('assistant.registry.combineAudio', locale)] : [];
  return {
    sources: sources.map((source) => labelOf(source, locale)),
    notice: [...obstacles, ...failures, ...audio].join(' · ') || null,
    blocked: obstacles.length > 0,
  };
}

async function readSource(id: string): Promise<Source> {
  const isInVault = isVaultId(id);
  try {
    // Vault notes are looked up among those already in the store; only other notes are asked of
    // the backend.
    const note = isInVault ? knownNote(id) : await documentsBackend.get(id);
    return { isInVault, note, state: note ? documentContentState(note) : 'not_loaded' };
  } catch (failure) {
    const told = messageOf(failure);
    return { isInVault, note: undefined, state: 'not_loaded', failure: told };
  }
}

function knownNote(id: string): DocumentRow | undefined {
  const { documents, treeDocuments, archivedDocuments } = useDocumentsStore.getState();
  return [...documents, ...treeDocuments, ...archivedDocuments].find((note) => note.id === id);
}

function labelOf({ note, state }: Source, locale: string): string {
  if (!note) return t('assistant.registry.unknownNote', locale);
  // A title of nothing but blanks counts as untitled. An empty note called Plan is shown as "Plan
  // (empty)".
  const title = note.title.trim() || t('editor.untitled', locale);
  return state === 'empty' ? `${title} (${t('assistant.registry.combineEmptySource', locale)})` : title;
}

/** The new note has one recording at most. */
function losesAudio(sources: readonly Source[]): boolean {
  // Notes without voice are skipped, and null stands for a voice note without a recording address.
  // Two notes with the same address lose nothing; two different addresses do, and so does a single
  // null, since there is no recording to carry over.
  const urls = sources.flatMap(({ note }) => (note && hasVoice(note) ? [note.audio_url || null] : []));
  return new Set(urls).size > 1 || urls.includes(null);
}

function hasVoice({ audio_url: url, source, content }: DocumentRow): boolean {
  return Boolean(url) || source === 'transcription' || source === 'live' || TRANSCRIPTION.test(content);
}

/**
 * Matches the attribute with double, single or no quotes. The word boundary keeps out a longer
 * name such as "transcriptions".
 */
const TRANSCRIPTION = /\sdata-quenvarlis-block=["']?transcription\b/;
