/**
 * The ways in which a call of the assistant reads on the screen. Their names are stored with each turn, so none is renamed or
 * dropped. Each has its texts in `activity-texts.ts`: it doesn't compile without them.
 */
import type { IconName } from '@quenvarlis/design-tokens';

interface StatusVariant {
  readonly icon: IconName;
  /** It has a text for one thing that was found. */
  readonly one?: true;
  /** It has a text for several things that were found or changed. */
  readonly many?: true;
  /** What is named behind the text. */
  readonly object?: ObjectRule;
  /** Calls that did this to one thing, or in one place, are shown as one. */
  readonly groupBy?: 'target' | 'container';
  /** How a change is shown in the answer. */
  readonly card?: StatusCard;
}

/** What to name of a call. `activity-objects.ts` finds it. */
export type ObjectRule =
  | 'target'
  /** The same, or else what kind of thing it is about. */
  | 'anything'
  | 'read'
  | 'named'
  | 'newName'
  | 'container'
  | 'query'
  | 'listed'
  | 'localName'
  | 'stage'
  | 'goal'
  | 'fileName'
  | 'taskList'
  | 'page'
  | 'files'
  | 'screen';

export type StatusCard = 'create' | 'write' | 'move' | 'title';

export const TOOL_STATUS_VARIANTS = {
  noteReadFull: { icon: 'description', many: true, object: 'read', groupBy: 'container' },
  noteRead: { icon: 'description', many: true, object: 'read', groupBy: 'container' },
  noteSearch: { icon: 'find_in_page', one: true, many: true, object: 'query' },
  notesList: { icon: 'search', one: true, many: true, object: 'listed' },
  workspaceSearch: { icon: 'search', one: true, many: true, object: 'query' },
  workspaceMap: { icon: 'account_tree' },
  noteOpen: { icon: 'open_in_new', object: 'target' },
  screenOpen: { icon: 'open_in_new', object: 'screen' },
  screenView: { icon: 'view_quilt', object: 'screen' },
  screenSort: { icon: 'swap_vert', object: 'screen' },
  screenConfig: { icon: 'tune', object: 'screen' },
  screenSplit: { icon: 'vertical_split', object: 'screen' },
  screenSettings: { icon: 'settings' },
  screenExport: { icon: 'download', object: 'screen' },
  trashList: { icon: 'delete', one: true, many: true, object: 'listed' },
  foldersList: { icon: 'folder', one: true, many: true, object: 'listed' },
  tasksList: { icon: 'checklist', one: true, many: true, object: 'listed' },
  taskRead: { icon: 'task_alt', many: true, object: 'target', groupBy: 'container' },
  cardsList: { icon: 'view_kanban', one: true, many: true, object: 'listed' },
  cardRead: { icon: 'view_kanban', many: true, object: 'target', groupBy: 'container' },
  flowsList: { icon: 'account_tree', object: 'target' },
  tagsList: { icon: 'label' },
  linksList: { icon: 'link' },
  appGuide: { icon: 'menu_book' },
  versionsList: { icon: 'history', object: 'target' },
  webSearch: { icon: 'travel_explore', one: true, many: true, object: 'query' },
  webFetch: { icon: 'public', many: true, object: 'page', groupBy: 'container' },
  attachmentsList: { icon: 'attach_file', one: true, many: true, object: 'listed' },
  attachmentRead: { icon: 'attach_file', many: true, object: 'target', groupBy: 'container' },
  attachmentExtract: { icon: 'document_scanner', object: 'target' },
  localFilesList: { icon: 'folder_open', one: true, many: true, object: 'localName' },
  localFilesSearch: { icon: 'manage_search', one: true, many: true, object: 'query' },
  localFileRead: { icon: 'draft', many: true, object: 'localName' },
  processes: { icon: 'pending_actions' },
  codeRun: { icon: 'terminal', object: 'files' },
  fileCreate: { icon: 'description', object: 'fileName' },
  subagent: { icon: 'hub', object: 'goal' },
  noteCreate: { icon: 'note_add', many: true, object: 'target', groupBy: 'container', card: 'create' },
  noteTitle: { icon: 'edit', many: true, object: 'newName', groupBy: 'target', card: 'title' },
  noteMove: { icon: 'drive_file_move', many: true, object: 'container', groupBy: 'container', card: 'move' },
  noteEdit: { icon: 'edit_note', many: true, object: 'target', groupBy: 'target', card: 'write' },
  noteUpdate: { icon: 'tune', many: true, object: 'target', groupBy: 'target', card: 'write' },
  noteDuplicate: { icon: 'content_copy', many: true, object: 'target', groupBy: 'container', card: 'create' },
  noteExtract: { icon: 'content_cut', object: 'target', card: 'create' },
  noteCombine: { icon: 'merge', object: 'newName', card: 'create' },
  noteImage: { icon: 'add_photo_alternate', many: true, object: 'target', groupBy: 'target', card: 'write' },
  noteTrash: { icon: 'delete', many: true, object: 'target', groupBy: 'container', card: 'write' },
  noteRestore: { icon: 'restore_from_trash', many: true, object: 'target', groupBy: 'container', card: 'write' },
  noteDelete: { icon: 'delete_forever', many: true, object: 'target', groupBy: 'container' },
  versionRestore: { icon: 'history', object: 'target', card: 'write' },
  versionSave: { icon: 'bookmark_add', object: 'target' },
  folderCreate: { icon: 'create_new_folder', many: true, object: 'named', groupBy: 'container', card: 'create' },
  folderRename: { icon: 'drive_file_rename_outline', object: 'newName', groupBy: 'target', card: 'write' },
  folderMove: { icon: 'drive_file_move', many: true, object: 'container', groupBy: 'container', card: 'move' },
  folderTrash: { icon: 'delete', many: true, object: 'target', groupBy: 'container', card: 'write' },
  taskCreate: { icon: 'add_task', many: true, object: 'taskList', groupBy: 'container', card: 'create' },
  taskUpdate: { icon: 'edit', many: true, object: 'target', groupBy: 'target', card: 'write' },
  taskComplete: { icon: 'task_alt', many: true, object: 'target', groupBy: 'container', card: 'write' },
  taskTrash: { icon: 'delete', many: true, object: 'target', groupBy: 'container', card: 'write' },
  taskReminder: { icon: 'alarm', object: 'target', card: 'write' },
  cardCreate: { icon: 'add_card', many: true, object: 'container', groupBy: 'container', card: 'create' },
  cardUpdate: { icon: 'edit', many: true, object: 'target', groupBy: 'target', card: 'write' },
  cardMove: { icon: 'swap_horiz', many: true, object: 'stage', groupBy: 'container', card: 'move' },
  cardTrash: { icon: 'delete', many: true, object: 'target', groupBy: 'container', card: 'write' },
  cardNote: { icon: 'sticky_note_2', object: 'target', card: 'write' },
  flowCreate: { icon: 'account_tree', object: 'target', card: 'create' },
  flowUpdate: { icon: 'edit', object: 'target', groupBy: 'target', card: 'write' },
  tagAssign: { icon: 'label', many: true, object: 'container', groupBy: 'container', card: 'write' },
  tagUnassign: { icon: 'label_off', many: true, object: 'container', groupBy: 'container', card: 'write' },
  tagCreate: { icon: 'new_label', object: 'named', card: 'create' },
  tagMerge: { icon: 'merge', object: 'target', card: 'write' },
  appearanceSet: { icon: 'palette', card: 'write' },
  linkCreate: { icon: 'link', many: true, groupBy: 'container', card: 'write' },
  linkDelete: { icon: 'link_off', many: true, groupBy: 'container', card: 'write' },
  translateText: { icon: 'translate' },
  mcpCall: { icon: 'extension' },
  verify: { icon: 'verified' },
  blocksList: { icon: 'view_agenda' },
  genericRead: { icon: 'visibility', object: 'anything' },
  genericCreate: { icon: 'add_circle', many: true, object: 'anything', groupBy: 'container', card: 'create' },
  genericUpdate: { icon: 'edit', many: true, object: 'anything', groupBy: 'target', card: 'write' },
  genericTrash: { icon: 'delete', many: true, object: 'anything', groupBy: 'container', card: 'write' },
  genericRestore: { icon: 'restore_from_trash', many: true, object: 'anything', groupBy: 'container', card: 'write' },
  genericDelete: { icon: 'delete_forever', many: true, object: 'anything', groupBy: 'container' },
  genericAction: { icon: 'bolt', object: 'anything' },
  genericTool: { icon: 'build' },
} as const satisfies Readonly<Record<string, StatusVariant>>;

export type ToolStatusVariant = keyof typeof TOOL_STATUS_VARIANTS;

export function isToolStatusVariant(name: unknown): name is ToolStatusVariant {
  return typeof name === 'string' && Object.hasOwn(TOOL_STATUS_VARIANTS, name);
}

/** The variant of this name, typed so that also fields which it lacks can be asked for. */
export function statusVariant(name: ToolStatusVariant): StatusVariant {
  return TOOL_STATUS_VARIANTS[name];
}
