/** The features that a person can discover, and the hints that show easier ways to work, each once. */
export type DiscoverGroup = 'speak' | 'listen' | 'audio' | 'write' | 'agent' | 'organize' | 'bring';

/**
 * The shape that each entry of DISCOVER_ITEMS is checked against. The id is a plain string here
 * because DiscoverId is derived from that list, and using it here would make the types refer to
 * themselves.
 */
export interface DiscoverItem {
  readonly id: string;
  readonly group: DiscoverGroup;
  /** A glyph of the icon font. */
  readonly icon: string;
  /** The command whose keys do the same. */
  readonly shortcut?: string;
}

/**
 * The const assertion keeps each id as a literal for DiscoverId, and satisfies checks the entries
 * without widening them. The ids are also stored in people's progress, synced to other devices and
 * put into the names of usage events such as tasks_done. After a rename, progress stored under the
 * old id no longer matches the feature.
 */
export const DISCOVER_ITEMS = [
  { id: 'any_app', group: 'speak', icon: 'keyboard', shortcut: 'global.dictate' },
  { id: 'note_dictation', group: 'speak', icon: 'mic' },
  { id: 'output_language', group: 'speak', icon: 'translate' },
  { id: 'prompt', group: 'speak', icon: 'tune' },
  { id: 'paste_last', group: 'speak', icon: 'content_paste', shortcut: 'global.sttPaste' },
  { id: 'read_note', group: 'listen', icon: 'volume_up' },
  { id: 'read_selection', group: 'listen', icon: 'record_voice_over', shortcut: 'global.readClipboard' },
  { id: 'read_document', group: 'listen', icon: 'picture_as_pdf' },
  { id: 'selection_translate', group: 'listen', icon: 'spellcheck', shortcut: 'global.translate' },
  { id: 'transcribe_file', group: 'audio', icon: 'audio_file' },
  { id: 'transcribe_link', group: 'audio', icon: 'link' },
  { id: 'meeting', group: 'audio', icon: 'groups' },
  { id: 'speakers', group: 'audio', icon: 'record_voice_over' },
  { id: 'autocomplete', group: 'write', icon: 'keyboard_tab', shortcut: 'autocomplete.accept' },
  { id: 'improve_selection', group: 'write', icon: 'auto_fix_high', shortcut: 'editor.improveSelection' },
  { id: 'ask_ai', group: 'write', icon: 'edit', shortcut: 'editor.askAi' },
  { id: 'summary', group: 'agent', icon: 'summarize' },
  { id: 'assistant_folders', group: 'agent', icon: 'create_new_folder' },
  { id: 'assistant_notes', group: 'agent', icon: 'note_add' },
  { id: 'assistant_tasks', group: 'agent', icon: 'add_task' },
  { id: 'assistant_flows', group: 'agent', icon: 'add_card' },
  { id: 'assistant_search', group: 'agent', icon: 'manage_search' },
  { id: 'assistant_tags', group: 'agent', icon: 'sell' },
  { id: 'tasks', group: 'organize', icon: 'task_alt' },
  { id: 'flows', group: 'organize', icon: 'view_kanban' },
  { id: 'graph_links', group: 'organize', icon: 'hub' },
  { id: 'split', group: 'organize', icon: 'splitscreen_right' },
  { id: 'versions', group: 'organize', icon: 'history' },
  { id: 'palette', group: 'organize', icon: 'search', shortcut: 'app.search' },
  { id: 'vault', group: 'bring', icon: 'folder_open' },
  { id: 'import', group: 'bring', icon: 'upload_file' },
  { id: 'export', group: 'bring', icon: 'download' },
  { id: 'clipboard', group: 'bring', icon: 'content_paste_search' },
  { id: 'connect_ai', group: 'bring', icon: 'hub' },
] as const satisfies readonly DiscoverItem[];

/**
 * A new entry joins this type by itself. LAUNCHES is partial, so the entry compiles without a way
 * to open it there.
 */
export type DiscoverId = (typeof DISCOVER_ITEMS)[number]['id'];

/**
 * Separate from the features, though some names are in both lists, such as autocomplete and
 * note_dictation: a hint that was seen doesn't make the feature of that name done. These ids are
 * stored and synced as well, so a renamed hint counts as one that nobody has seen.
 */
export const HINT_IDS = [
  'after_transcript',
  'after_meeting',
  'note_dictation',
  'outside_dictation',
  'three_dictations',
  'document_import',
  'manual_folder',
  'manual_task',
  'flows_first',
  'autocomplete',
  'selection',
  'wikilink',
  'two_notes',
  'big_undo',
  'empty_search',
  'long_typing',
  'copy_text',
  'connect_recordings',
] as const;

/**
 * An id taken out of the list stops the code that still offers it from compiling, such as the
 * table of moments in the store.
 */
export type HintId = (typeof HINT_IDS)[number];
