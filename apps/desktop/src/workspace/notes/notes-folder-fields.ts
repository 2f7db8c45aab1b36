/** Which extra fields the rows of a list of notes show: a choice for all folders, and one of its own for any folder. */
import { booleanOr, fieldsOf } from '@/domain/unknown-value';
import { accountRecord } from '@/foundation/account/account-record';

export const NOTES_FOLDER_FIELDS_KEY = 'quenvarlis-notes-folder-fields-v1';
export const NOTES_EXTRA_FIELD_KEYS = ['tags', 'audio_url'] as const;

type ExtraFieldKey = (typeof NOTES_EXTRA_FIELD_KEYS)[number];
export type ExtraFields = Readonly<Record<ExtraFieldKey, boolean>>;

export const DEFAULT_EXTRA_FIELDS: ExtraFields = { tags: true, audio_url: false };

export interface NotesFolderFieldsPrefs {
  readonly version: 1;
  readonly global: ExtraFields;
  /** By folder id. */
  readonly folders: Readonly<Record<string, ExtraFields>>;
}

type FolderId = string | null | undefined;

/** The fields that the list of notes shows until somebody chooses others. */
export function defaultNotesFolderFieldsPrefs(): NotesFolderFieldsPrefs {
  return { version: 1, global: { ...DEFAULT_EXTRA_FIELDS }, folders: {} };
}

const record = accountRecord({ key: NOTES_FOLDER_FIELDS_KEY, read: readPrefs });

export function loadNotesFolderFieldsPrefs(): NotesFolderFieldsPrefs {
  return record.get();
}

function readPrefs(stored: unknown): NotesFolderFieldsPrefs {
  const prefs = fieldsOf(stored);
  const global = readExtraFields(prefs['global'], DEFAULT_EXTRA_FIELDS);
  const folders = Object.entries(fieldsOf(prefs['folders']))
    .filter(([id]) => id !== '')
    .map(([id, fields]) => [id, readExtraFields(fields, global)]);
  return { version: 1, global, folders: Object.fromEntries(folders) };
}

function readExtraFields(value: unknown, defaults: ExtraFields): ExtraFields {
  const fields = fieldsOf(value);
  return {
    tags: booleanOr(fields['tags'], defaults.tags),
    audio_url: booleanOr(fields['audio_url'], defaults.audio_url),
  };
}

export function saveNotesFolderFieldsPrefs({ global, folders }: NotesFolderFieldsPrefs): void {
  record.set({ version: 1, global, folders });
}

/** Tells the list of notes each change, also that to another account's choices. Gives the function that ends it. */
export function subscribeNotesFolderFieldsPrefs(listener: (prefs: NotesFolderFieldsPrefs) => void): () => void {
  return record.subscribe(() => listener(record.get()));
}

// Rules

export function resolveExtraFields(prefs: NotesFolderFieldsPrefs, folderId: FolderId): ExtraFields {
  return { ...(ownFields(prefs, folderId) ?? prefs.global) };
}

/** Gives the same object for the same folder, so that the rows of the list need not be drawn again. */
export function extraFieldsResolver(prefs: NotesFolderFieldsPrefs): (folderId: FolderId) => ExtraFields {
  const resolved = new Map<FolderId, ExtraFields>();
  return (folderId) => {
    const fields = resolved.get(folderId) ?? resolveExtraFields(prefs, folderId);
    resolved.set(folderId, fields);
    return fields;
  };
}

export function folderHasOverride(prefs: NotesFolderFieldsPrefs, folderId: FolderId): boolean {
  return ownFields(prefs, folderId) !== undefined;
}

/** Chooses for all folders without a choice of their own. For the menu of the list. */
export function setGlobalExtraFields(prefs: NotesFolderFieldsPrefs, fields: ExtraFields): NotesFolderFieldsPrefs {
  return { ...prefs, global: { ...fields } };
}

export function setFolderExtraFields(
  prefs: NotesFolderFieldsPrefs,
  folderId: string,
  fields: ExtraFields,
): NotesFolderFieldsPrefs {
  return { ...prefs, folders: { ...prefs.folders, [folderId]: { ...fields } } };
}

export function clearFolderExtraFields(prefs: NotesFolderFieldsPrefs, folderId: string): NotesFolderFieldsPrefs {
  if (!folderHasOverride(prefs, folderId)) return prefs;
  const { [folderId]: _, ...folders } = prefs.folders;
  return { ...prefs, folders };
}

/** Shows or hides one field. For the menu of the list. */
export function toggleExtraField(fields: ExtraFields, key: ExtraFieldKey): ExtraFields {
  return { ...fields, [key]: !fields[key] };
}

function ownFields({ folders }: NotesFolderFieldsPrefs, folderId: FolderId): ExtraFields | undefined {
  return folderId && Object.hasOwn(folders, folderId) ? folders[folderId] : undefined;
}
