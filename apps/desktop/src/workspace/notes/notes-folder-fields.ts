/** Which extra fields the rows of a list of notes show: a choice for all folders, and one of its own for any folder. */
import { booleanOr, fieldsOf, parseRecord } from '@/domain/unknown-value';
import { readAccountLocal, writeAccountLocal } from '@/foundation/account/account-local';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { tryStorage } from '@/foundation/storage/try-storage';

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

export function defaultNotesFolderFieldsPrefs(): NotesFolderFieldsPrefs {
  return { version: 1, global: { ...DEFAULT_EXTRA_FIELDS }, folders: {} };
}

export function loadNotesFolderFieldsPrefs(): NotesFolderFieldsPrefs {
  const stored = fieldsOf(parseRecord(tryStorage(() => readAccountLocal(NOTES_FOLDER_FIELDS_KEY)) ?? ''));
  const global = readExtraFields(stored['global'], DEFAULT_EXTRA_FIELDS);
  const folders = Object.entries(fieldsOf(stored['folders']))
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

type Listener = (prefs: NotesFolderFieldsPrefs) => void;

const listeners = new Set<Listener>();

export function saveNotesFolderFieldsPrefs({ global, folders }: NotesFolderFieldsPrefs): void {
  const saved: NotesFolderFieldsPrefs = { version: 1, global, folders };
  tryStorage(() => writeAccountLocal(NOTES_FOLDER_FIELDS_KEY, JSON.stringify(saved)));
  for (const listener of listeners) listener(saved);
}

/** Gives the function that ends it. */
export function subscribeNotesFolderFieldsPrefs(listener: Listener): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

// A view that still held the last account's choices would save them for this one.
registerAccountSteps({
  recall() {
    const prefs = loadNotesFolderFieldsPrefs();
    for (const listener of listeners) listener(prefs);
  },
});

// Rules

export function resolveExtraFields(prefs: NotesFolderFieldsPrefs, folderId: FolderId): ExtraFields {
  return { ...(ownFields(prefs, folderId) ?? prefs.global) };
}

/** Gives the same object for the same folder, so that rows need not be drawn again. */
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

export function toggleExtraField(fields: ExtraFields, key: ExtraFieldKey): ExtraFields {
  return { ...fields, [key]: !fields[key] };
}

function ownFields({ folders }: NotesFolderFieldsPrefs, folderId: FolderId): ExtraFields | undefined {
  return folderId && Object.hasOwn(folders, folderId) ? folders[folderId] : undefined;
}
