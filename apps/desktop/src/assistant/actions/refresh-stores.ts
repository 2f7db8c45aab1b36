/**
 * Brings lists and open editors up to date after a write of the assistant, with as little as shows it: one changed note or task costs
 * one row. It runs while nobody can write in what was changed. What fails here leaves the write as it is, and can be run again.
 */
import type { ActionDefinition } from '@quenvarlis/action-registry';
import { fieldsOf, listOf, nonEmptyTextOr, textsOf, type UnknownRecord } from '@/domain/unknown-value';
import { saveAvatar } from '@/foundation/account/avatar';
import { followAccount } from '@/foundation/account/account-action';
import { rehydrateAppSettings } from '@/foundation/settings/cloud-sync';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { seedDictionaryWords } from '@/text/spellcheck/custom-dictionary';
import { useCrmStore } from '@/workspace/crm/crm-store';
import { entityLinksBackend } from '@/workspace/entities/entity-links-backend';
import { PROPERTIES_CHANGED_EVENT } from '@/workspace/entities/properties-backend';
import { bumpDocumentsRevision } from '@/workspace/entities/workspace-revision';
import { receiveServerFavorites } from '@/workspace/folders/favorites-sync';
import { useFoldersStore } from '@/workspace/folders/folders-store';
import { useTagsStore } from '@/workspace/folders/tags-store';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import {
  type EntityTarget,
  noteTarget,
  pushExternalRemoval,
  pushExternalSnapshot,
  pushExternalTitle,
} from '@/workspace/open-editors/open-editors';
import { fetchUserPreferences } from '@/workspace/preferences/cloud-preferences';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { useTaskProjectsStore } from '@/workspace/tasks/task-projects';
import { useTasksStore } from '@/workspace/tasks/tasks-store';
import { useSpacesStore } from '../conversation/spaces-store';
import { editorHtmlForStoredBody } from './stored-body-html';
import { registryWriteTargets, titleOnlyRename } from './write-targets';

type Action = Pick<ActionDefinition, 'id' | 'domain' | 'verb' | 'risk'>;

interface LandedWrite {
  readonly action: Action;
  readonly input: UnknownRecord;
  /** What the action answered. */
  readonly data: UnknownRecord;
  /** False once another account has signed in: it is shown nothing of this. */
  readonly isOurs: () => boolean;
}

/** Fails with what couldn't be shown. */
export async function refreshStoresAfterWrite(
  action: Action,
  input: UnknownRecord,
  { structuredContent }: { readonly structuredContent?: UnknownRecord },
): Promise<void> {
  if (action.risk === 'read') return;
  const write = { action, input, data: fieldsOf(structuredContent?.['data']), isOurs: followAccount() };
  const sourceNoteId = nonEmptyTextOr(input['sourceNoteId'], '');
  if (sourceNoteId !== '' && ['tasks.create', 'flow_cards.create'].includes(action.id)) {
    entityLinksBackend.notifyChanged([{ entityType: 'note', entityId: sourceNoteId }]);
  }
  const refresh = REFRESH_BY_ACTION.get(action.id) ?? REFRESH_BY_DOMAIN.get(action.domain);
  await refresh?.(write);
}

/** For a write of which nobody knows whether it landed: what it may have changed is asked for, and nothing is taken as done. */
export async function reloadStoresAfterLostWrite(action: Action, input: UnknownRecord): Promise<void> {
  const write = { action, input, data: {}, isOurs: followAccount() };
  const id = nonEmptyTextOr(input['id'], '');
  if (action.domain === 'notes' && id !== '') await showNote(id, id, write.isOurs);
  const reloadAll = RELOAD_BY_DOMAIN.get(action.domain) ?? REFRESH_BY_DOMAIN.get(action.domain);
  await reloadAll?.(write);
}

type Refresh = (write: LandedWrite) => unknown;

/** For what the graph shows, and all else that is made of everything. */
function inGraph(refresh: Refresh): Refresh {
  return async (write) => {
    await refresh(write);
    if (write.isOurs()) bumpDocumentsRevision();
  };
}

const REFRESH_BY_DOMAIN: ReadonlyMap<string, Refresh> = new Map<string, Refresh>([
  ['notes', inGraph(refreshNotes)],
  ['vault_documents', inGraph(refreshVault)],
  ['tasks', inGraph(refreshTasks)],
  ['task_sessions', inGraph(refreshTasks)],
  ['task_events', inGraph(refreshTasks)],
  ['flow_cards', inGraph(refreshCards)],
  ['flow_activities', inGraph(refreshCards)],
  ['flow_fields', inGraph(refreshFields)],
  ['flows', inGraph(refreshFlows)],
  ['folders', inGraph(refreshFolders)],
  ['task_projects', inGraph(refreshProjects)],
  ['tags', inGraph(() => reload(useTagsStore, 'fetchTags'))],
  ['links', inGraph(() => entityLinksBackend.notifyChanged([]))],
  ['graph', inGraph(() => undefined)],
  ['assistant_chats', refreshChats],
  ['preferences', refreshSettings],
  ['dictionary', refreshDictionary],
  ['profile', refreshProfile],
  ['processes', () => useProcessesStore.getState().syncFromServer()],
]);

/** Where a refresh relies on what the write did. */
const RELOAD_BY_DOMAIN: ReadonlyMap<string, Refresh> = new Map<string, Refresh>([
  ['notes', inGraph(() => reloadNotes())],
  ['vault_documents', inGraph(() => reloadNotes())],
  ['tasks', inGraph(() => reloadTasks())],
  ['flow_cards', inGraph(() => reloadFlows())],
]);

const REFRESH_BY_ACTION: ReadonlyMap<string, Refresh> = new Map<string, Refresh>([
  ['note_versions.restore', inGraph(refreshNotes)],
  ['note_versions.copy', inGraph(refreshNotes)],
  [
    'preferences.set_favorite',
    ({ data }) => Array.isArray(data['favoriteIds']) && receiveServerFavorites(data['favoriteIds']),
  ],
  // It is in use already.
  ['preferences.set_appearance', () => undefined],
  // These leave a new note.
  ...['reader.import_url', 'voice.transcribe_url', 'voice.transcribe_attachment'].map((id): [string, Refresh] => [
    id,
    inGraph(({ input }) => input['save'] !== false && reloadNotes()),
  ]),
]);

const LEAVES_LISTS = new Set(['archive', 'trash', 'delete_permanently']);

// Notes

async function refreshNotes({ action, input, data, isOurs }: LandedWrite): Promise<void> {
  const { showDocumentTitle } = useDocumentsStore.getState();
  const id = nonEmptyTextOr(
    input['id'],
    action.id === 'note_versions.restore' ? nonEmptyTextOr(input['document_id'], '') : '',
  );
  const title = titleOnlyRename(action, input);
  if (title !== undefined) {
    showDocumentTitle(id, title);
    pushExternalTitle(noteTarget(id), title);
    return;
  }
  if (id !== '' && LEAVES_LISTS.has(action.verb)) return showNoteGone(id);
  const changed = [id, nonEmptyTextOr(input['targetId'], ''), answeredId(data)].filter((one) => one !== '');
  if (changed.length === 0) return reloadNotes();
  for (const one of new Set(changed)) await showNote(one, one, isOurs);
}

/** The id of what the action made or changed; for some, the note stands within the answer. */
function answeredId(data: UnknownRecord): string {
  const { _id, id, document } = data;
  return document === undefined ? nonEmptyTextOr(_id, nonEmptyTextOr(id, '')) : answeredId(fieldsOf(document));
}

async function refreshVault({ action, input, data, isOurs }: LandedWrite): Promise<void> {
  const id = nonEmptyTextOr(input['id'], '');
  if (id !== '' && action.verb === 'trash') return showNoteGone(id);
  // A new name gives the file a new id.
  const now = nonEmptyTextOr(data['id'], id);
  if (now === '') return reloadNotes();
  return showNote(now, id || now, isOurs);
}

async function showNote(id: string, before: string, isOurs: () => boolean): Promise<void> {
  const document = await documentsBackend.get(id);
  if (!isOurs()) return;
  const { title, content } = document;
  await pushExternalSnapshot(noteTarget(before), { ...noteTarget(document.id), title, content, document });
  useDocumentsStore.getState().showChangedDocument(document, before);
}

function showNoteGone(id: string): void {
  useDocumentsStore.getState().forgetDocument(id);
  pushExternalRemoval(noteTarget(id));
}

const reloadNotes = () => reload(useDocumentsStore, 'refreshLists');

async function refreshFolders({ action }: LandedWrite): Promise<void> {
  await reloadFolders();
  // A folder takes along what is in it.
  if (GOES_WHOLE.has(action.verb)) await reloadNotes();
}

const GOES_WHOLE = new Set([...LEAVES_LISTS, 'restore', 'duplicate', 'delete']);

// Tasks

async function refreshProjects({ action }: LandedWrite): Promise<void> {
  await reloadProjects();
  if (GOES_WHOLE.has(action.verb)) await reloadTasks();
}

async function refreshTasks({ action, input, data, isOurs }: LandedWrite): Promise<void> {
  const ids = registryWriteTargets(action, input).map(({ id }) => id);
  if (action.verb === 'reorder') return reloadTasks();
  if (LEAVES_LISTS.has(action.verb)) {
    useTasksStore.getState().forgetTasks(ids);
    for (const id of ids) pushExternalRemoval({ kind: 'task', id });
    return;
  }
  // The archive would keep it.
  if (action.verb === 'restore') useTasksStore.getState().forgetTasks(ids);
  const made = action.domain === 'tasks' ? answeredId(data) : '';
  const changed = new Set([...ids, made].filter((id) => id !== ''));
  if (changed.size === 0) return reloadTasks();
  for (const id of changed) await showTask(id, isOurs);
}

async function showTask(id: string, isOurs: () => boolean): Promise<void> {
  const { title, body } = await useTasksStore.getState().fetchTaskById(id);
  if (isOurs()) await showBody({ kind: 'task', id }, title, body);
}

async function showBody(target: EntityTarget, title: string | null, body: string | null): Promise<void> {
  await pushExternalSnapshot(target, { ...target, title: title ?? '', content: editorHtmlForStoredBody(body) });
}

// Flows and their cards

async function refreshCards({ action, input, data, isOurs }: LandedWrite): Promise<void> {
  const targets = registryWriteTargets(action, input);
  const changed = targets.filter(({ kind }) => kind === 'flow_card').map(({ id }) => id);
  const answered = listOf(data['leads']).map((row) => answeredId(fieldsOf(row)));
  const cards = [...changed, ...answered].filter((id) => id !== '');
  if (!(await useCrmStore.getState().syncChangedCards(cards))) await reloadFlows();
  if (!isOurs()) return;
  for (const target of targets) {
    if (target.kind === 'task') {
      await showTask(target.id, isOurs);
      continue;
    }
    const card = useCrmStore.getState().leads.find(({ id }) => id === target.id);
    if (card) await showBody(target, card.name, card.note);
    else pushExternalRemoval(target);
  }
  if (action.id === 'flow_cards.set_fields') tellPropertiesChanged();
}

async function refreshFlows({ action }: LandedWrite): Promise<void> {
  await reloadBoards();
  if (FLOW_FOLDER_ACTIONS.has(action.id) && useFoldersStore.getState().hydrated) await reloadFolders();
}

/** A flow has a folder of its own, which follows it. */
const FLOW_FOLDER_ACTIONS = new Set(
  ['create', 'update', 'duplicate', 'archive', 'restore', 'delete_permanently'].map((verb) => `flows.${verb}`),
);

async function refreshFields(): Promise<void> {
  await reloadBoards();
  tellPropertiesChanged();
}

async function reloadBoards(): Promise<void> {
  await Promise.all([reloadFlows(), reloadTasks(), reloadProjects()]);
}

const tellPropertiesChanged = () => window.dispatchEvent(new Event(PROPERTIES_CHANGED_EVENT));
const reloadTasks = () => reload(useTasksStore, 'fetchTasks');
const reloadFlows = () => reload(useCrmStore, 'fetchCrm');
const reloadProjects = () => reload(useTaskProjectsStore, 'fetchProjects');
const reloadFolders = () => reload(useFoldersStore, 'fetchFolders');

// What the person chose

function refreshChats({ input: { chatId, chatIds } }: LandedWrite): void {
  useSpacesStore.getState().invalidateChats([...textsOf([chatId]), ...textsOf(chatIds)].filter((id) => id !== ''));
}

async function refreshSettings({ isOurs }: LandedWrite): Promise<void> {
  const changed = await rehydrateAppSettings();
  if (changed && isOurs()) await useSettingsStore.getState().load();
}

async function refreshDictionary({ isOurs }: LandedWrite): Promise<void> {
  const preferences = await fetchUserPreferences();
  if (!preferences || !isOurs()) return;
  seedDictionaryWords(preferences.customDictionary);
  useSettingsStore.getState().setGrammarCheck(preferences.grammarCheck);
}

async function refreshProfile({ isOurs }: LandedWrite): Promise<void> {
  const preferences = await fetchUserPreferences();
  if (preferences?.avatar && isOurs()) saveAvatar(preferences.avatar);
}

// Lists

/** Loads of lists don't fail. What went wrong stands in their store. */
async function reload<Name extends string>(
  store: { readonly getState: () => Record<Name, () => Promise<unknown>> & { readonly error: string | null } },
  load: Name,
): Promise<void> {
  await store.getState()[load]();
  const { error } = store.getState();
  if (error !== null) throw new Error(error);
}
