/**
 * The note, task or flow card that work in the background was started from: its title and place in words, and the way back
 * there. Notes and folders are known here; tasks and flows register what they know, and until then can't be opened.
 */
import {
  normalizeProcessEntityOrigin,
  noteEntityOrigin,
  PROCESS_ENTITY_MODULES,
  type ProcessEntityOrigin,
} from '@/domain/processes/process-record';
import { trimmedText } from '@/domain/unknown-value';
import { describeError } from '@/foundation/failures/technical-text';
import { translateNow } from '@/workspace/translate';
import { useUiStore } from '@/foundation/screens/ui-store';
import { openNoteOnNotesPage } from '@/foundation/screens/open-on-page';
import { getAncestorIds } from '../folders/folder-tree';
import { useFoldersStore } from '../folders/folders-store';
import { documentsBackend } from '../notes/documents-backend';
import { useDocumentsStore } from '../notes/documents-store';

type Maybe<Value> = Value | undefined;

/** What is known without asking the backend. */
interface EntityLookup {
  readonly findNote: (id: string) => Maybe<{ readonly title: string; readonly folderId: string | null }>;
  /** From the outermost folder to this one. */
  readonly findFolderNames: (folderId: string) => readonly string[];
  readonly findTask: (id: string) => Maybe<{ readonly title: string; readonly projectId: string | null }>;
  readonly findProjectName: (id: string) => Maybe<string>;
  readonly findLead: (id: string) => Maybe<{ readonly title: string; readonly flowName?: string }>;
}

interface Found {
  /** In the archive or the trash. */
  readonly archived: boolean;
}

interface EntityOpeners {
  readonly getNote: (id: string) => Promise<Maybe<Found>>;
  readonly getTask: (id: string) => Promise<Maybe<Found>>;
  readonly openNote: (id: string) => unknown;
  readonly openTask: (id: string) => unknown;
  /** Tells the person by itself why a card can't be opened. */
  readonly openLead: (id: string) => Promise<OpenOutcome>;
  readonly openFolder: (id: string) => unknown;
  readonly openProject: (id: string) => unknown;
  readonly openFlow: (id: string) => unknown;
}

export type OpenOutcome = 'ok' | 'missing' | 'deleted' | 'archived' | 'forbidden' | 'unavailable';

function notRegistered(): never {
  throw new Error('No feature opens this here');
}

let known: EntityLookup & EntityOpeners = {
  findNote: (id) => {
    const note = shownNote(id) ?? archivedNote(id);
    return note && { title: note.title, folderId: note.folder_id };
  },
  findFolderNames(folderId) {
    const { folders, archivedFolders } = useFoldersStore.getState();
    const rows = [...folders, ...archivedFolders];
    const names = new Map(rows.map(({ id, name }) => [id, name]));
    return [folderId, ...getAncestorIds(rows, folderId)].toReversed().flatMap((id) => names.get(id) ?? []);
  },
  findTask: () => undefined,
  findProjectName: () => undefined,
  findLead: () => undefined,
  async getNote(id) {
    if (archivedNote(id)) return { archived: true };
    if (shownNote(id)) return { archived: false };
    return { archived: Boolean((await documentsBackend.get(id)).archived_at) };
  },
  getTask: notRegistered,
  openNote: openNoteOnNotesPage,
  openTask: notRegistered,
  openLead: notRegistered,
  openFolder(id) {
    useFoldersStore.getState().selectFolder(id);
    useUiStore.getState().requestPage('dictate');
  },
  openProject: notRegistered,
  openFlow: notRegistered,
};

/** For the stores of tasks and flows, each with its part. */
export function registerEntityAccess(part: Partial<EntityLookup & EntityOpeners>): void {
  known = { ...known, ...part };
}

/** The note as the lists on the screen have it. */
export function shownNote(id: string) {
  const { currentDocument, treeDocuments, documents } = useDocumentsStore.getState();
  const isMeant = (row: { readonly id: string }) => row.id === id;
  return currentDocument?.id === id ? currentDocument : (treeDocuments.find(isMeant) ?? documents.find(isMeant));
}

function archivedNote(id: string) {
  return useDocumentsStore.getState().archivedDocuments.find((row) => row.id === id);
}

// Where it is

interface Captured {
  readonly entityOrigin?: ProcessEntityOrigin | null;
  /** Features call everything a document that work can belong to, also tasks and cards. */
  readonly documentId?: string | null;
  readonly fallbackTitle: string;
  readonly lookup?: Partial<EntityLookup>;
}

export function captureProcessEntityOrigin(captured: Captured): ProcessEntityOrigin | null {
  const { entityOrigin, documentId, fallbackTitle, lookup } = captured;
  const given = normalizeProcessEntityOrigin(entityOrigin);
  const id = documentId?.trim();
  if (given || !id) return given;
  return resolveEntityOrigin(id, fallbackTitle, lookup) ?? noteEntityOrigin(id, fallbackTitle);
}

/** With the title and place of now, or as it was where they aren't known any more. */
export function refreshProcessEntityOrigin(
  origin: ProcessEntityOrigin,
  lookup?: Partial<EntityLookup>,
): ProcessEntityOrigin {
  const fresh = resolveEntityOrigin(origin.entityId, origin.title, lookup);
  return fresh?.entityType === origin.entityType ? fresh : origin;
}

function resolveEntityOrigin(
  entityId: string,
  fallbackTitle: string,
  lookup?: Partial<EntityLookup>,
): ProcessEntityOrigin | undefined {
  const { findNote, findFolderNames, findTask, findProjectName, findLead } = { ...known, ...lookup };
  const originOf = (entityType: ProcessEntityOrigin['entityType'], title: string, place: readonly string[]) => {
    const path = [...place, title].map((part) => part.trim()).filter(Boolean);
    return { entityType, entityId, title, path: path.join(' / '), module: PROCESS_ENTITY_MODULES[entityType] };
  };

  const note = findNote(entityId);
  if (note) {
    const folders = note.folderId === null ? [] : findFolderNames(note.folderId);
    return originOf('note', displayTitle(note.title) || translateNow('editor.untitled'), [
      translateNow('nav.notes'),
      ...folders,
    ]);
  }
  const task = findTask(entityId);
  if (task) {
    const { projectId } = task;
    const project = projectId === null ? translateNow('tasks.projectInbox') : (findProjectName(projectId) ?? '');
    const title = displayTitle(task.title) || fallbackTitle.trim() || entityId;
    return originOf('task', title, [translateNow('nav.tasks'), project]);
  }
  const lead = findLead(entityId);
  if (!lead) return undefined;
  const title = displayTitle(lead.title) || fallbackTitle.trim() || entityId;
  return originOf('lead', title, [translateNow('nav.crm'), lead.flowName ?? '']);
}

/** The title to show. "Untitled", stored in one language, is shown in the person's own. */
function displayTitle(stored: string): string {
  const title = stored.trim();
  return /^(?:untitled|sin t[ií]tulo)$/i.test(title.normalize('NFC')) ? translateNow('editor.untitled') : title;
}

// Going there

/** An id alone means a note. */
type Target = string | { readonly entityType?: string; readonly entityId: string } | null | undefined;

/** Never fails: what goes wrong is an outcome, too. */
export async function openEntityOrigin(target: Target, openers?: Partial<EntityOpeners>): Promise<OpenOutcome> {
  const { entityType, entityId } = typeof target === 'string' ? { entityId: target } : (target ?? {});
  const id = trimmedText(entityId);
  if (id === '') return 'missing';
  try {
    return await openEntity(trimmedText(entityType), id, { ...known, ...openers });
  } catch (failure) {
    return classifyOriginError(failure);
  }
}

async function openEntity(type: string, id: string, openers: EntityOpeners): Promise<OpenOutcome> {
  switch (type) {
    case 'task':
      return openFound(await openers.getTask(id), () => openers.openTask(id));
    case 'lead':
    case 'flow_card':
      return openers.openLead(id);
    case 'folder':
      return openFound(FOUND, () => openers.openFolder(id));
    case 'project':
    case 'task_project':
      return openFound(FOUND, () => openers.openProject(id));
    case 'flow':
      return openFound(FOUND, () => openers.openFlow(id));
    default:
      return openFound(await openers.getNote(id), () => openers.openNote(id));
  }
}

const FOUND: Found = { archived: false };

async function openFound(found: Maybe<Found>, open: () => unknown): Promise<OpenOutcome> {
  if (!found) return 'deleted';
  if (found.archived) return 'archived';
  await open();
  return 'ok';
}

export function classifyOriginError(failure: unknown): OpenOutcome & ('deleted' | 'forbidden' | 'unavailable') {
  const text = describeError(failure);
  if (/not found|no encontrado|missing/i.test(text)) return 'deleted';
  return /forbidden|another user|not authorized/i.test(text) ? 'forbidden' : 'unavailable';
}

const REASONS = {
  missing: 'originMissing',
  deleted: 'originDeleted',
  archived: 'originArchived',
  forbidden: 'originForbidden',
  unavailable: 'originUnavailable',
  ok: 'originUnavailable',
} as const satisfies Record<OpenOutcome, string>;

/** The key of the text that says why something wasn't opened. Each screen may have its own texts. */
export function originReasonKey<const Prefix extends string = 'activity'>(
  outcome: OpenOutcome,
  prefix: Prefix = 'activity' as Prefix,
): `${Prefix}.${(typeof REASONS)[OpenOutcome]}` {
  return `${prefix}.${REASONS[outcome]}`;
}
