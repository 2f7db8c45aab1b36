/** Which way each tool and each action of the catalog reads on the screen. Some depend on what they are asked for. */
import type { ActionId, ActionRisk } from '@quenvarlis/action-registry';
import { textsOf, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import type { UiActionId } from '../screen/ui-actions';
import type { ToolStatusVariant } from './status-variants';

type Variant = ToolStatusVariant | ((input: UnknownRecord) => ToolStatusVariant);

// Rules

function noteReading(input: UnknownRecord): ToolStatusVariant {
  const offset = Number(input['offset'] ?? input['charOffset'] ?? 0);
  return offset > 0 || input['limit'] != null || input['maxChars'] != null ? 'noteRead' : 'noteReadFull';
}

function documentReading({ from, to }: UnknownRecord): ToolStatusVariant {
  return typeof from === 'number' || typeof to === 'number' ? 'noteRead' : 'noteReadFull';
}

function titlesListing({ module, kind }: UnknownRecord): ToolStatusVariant {
  const listed = typeof module === 'string' ? module : trimmedText(kind);
  if (listed.startsWith('task')) return 'tasksList';
  return listed.startsWith('flow') || listed === 'crm' ? 'cardsList' : 'notesList';
}

/** The names of what a call changes. Kept calls hold them in `fields`, without the values. */
function changedFields(input: UnknownRecord): readonly string[] {
  const names = Array.isArray(input['fields']) ? textsOf(input['fields']) : Object.keys(input);
  return names.filter((name) => !['id', 'request_id', 'why', 'fields'].includes(name));
}

const areOnly = (fields: readonly string[], name: string) => fields.includes(name) && new Set(fields).size === 1;

function noteUpdate(input: UnknownRecord): ToolStatusVariant {
  const fields = changedFields(input);
  if (fields.includes('content')) return 'noteEdit';
  if (fields.includes('title')) return 'noteTitle';
  return areOnly(fields, 'folderId') ? 'noteMove' : 'noteUpdate';
}

function folderUpdate(input: UnknownRecord): ToolStatusVariant {
  const fields = changedFields(input);
  return fields.includes('name') || !fields.includes('parentId') ? 'folderRename' : 'folderMove';
}

function cardUpdate(input: UnknownRecord): ToolStatusVariant {
  const fields = changedFields(input).filter((name) => name !== 'flowId');
  return areOnly(fields, 'stage') ? 'cardMove' : 'cardUpdate';
}

// The assistant's own tools

interface Tool {
  readonly variant: Variant;
  readonly risk: ActionRisk | null;
}

const reading = (variant: Variant): Tool => ({ variant, risk: 'read' });
const EDITING: Tool = { variant: 'noteEdit', risk: 'reversible' };

const TOOLS = new Map<string, Tool>([
  ['read_note', reading(noteReading)],
  ['read_document', reading(documentReading)],
  ['read_document_block', reading('noteRead')],
  ['search_in_note', reading('noteSearch')],
  ['search_document', reading('noteSearch')],
  ['search_document_blocks', reading('noteSearch')],
  ['search_workspace', reading('workspaceSearch')],
  ['read_notes', reading('noteReadFull')],
  ['list_titles', reading(titlesListing)],
  ['map_app', reading('workspaceMap')],
  ['open_note', reading('noteOpen')],
  ['activity_status', reading('processes')],
  ['run_subagent', { variant: 'subagent', risk: null }],
  ['write_document', EDITING],
  ['apply_patch', EDITING],
  ['rearrange_document_blocks', EDITING],
  ['group_under_heading', EDITING],
  ['replace_document_block', EDITING],
  ['revert_document_block', EDITING],
  ['list_document_blocks', reading('blocksList')],
  ['finish', reading('verify')],
]);

export function toolRisk(tool: string): ActionRisk | null {
  return TOOLS.get(tool)?.risk ?? null;
}

// The actions of the catalog

/** Those that say more than their verb does. */
const ACTION_VARIANTS = {
  'app_guide.read': 'appGuide',
  'attachments.list': 'attachmentsList',
  'attachments.get': 'attachmentRead',
  'attachments.extract': 'attachmentExtract',
  'code.run': 'codeRun',
  'entity_versions.list': 'versionsList',
  'entity_versions.create': 'versionSave',
  'files.create': 'fileCreate',
  'flow_activities.complete': 'taskComplete',
  'flow_activities.list_for_card': 'tasksList',
  'flow_cards.list': 'cardsList',
  'flow_cards.list_active': 'cardsList',
  'flow_cards.get': 'cardRead',
  'flow_cards.create': 'cardCreate',
  'flow_cards.duplicate': 'cardCreate',
  'flow_cards.import': 'cardCreate',
  'flow_cards.update': cardUpdate,
  'flow_cards.bulk_update': 'cardUpdate',
  'flow_cards.set_fields': 'cardUpdate',
  'flow_cards.move': 'cardMove',
  'flow_cards.reorder': 'cardMove',
  'flow_cards.archive': 'cardTrash',
  'flow_cards.bulk_archive': 'cardTrash',
  'flow_cards.list_archived': 'trashList',
  'flow_cards.add_note': 'cardNote',
  'flow_cards.attach_task': 'linkCreate',
  'flow_cards.detach_task': 'linkDelete',
  'flow_cards.list_attachments': 'attachmentsList',
  'flow_fields.create': 'flowUpdate',
  'flow_fields.update': 'flowUpdate',
  'flow_fields.list_trashed': 'trashList',
  'flows.list_compact': 'flowsList',
  'flows.get': 'flowsList',
  'flows.list_upcoming': 'flowsList',
  'flows.list_views': 'flowsList',
  'flows.list_archived': 'trashList',
  'flows.create': 'flowCreate',
  'flows.duplicate': 'flowCreate',
  'flows.update': 'flowUpdate',
  'flows.set_automation_enabled': 'flowUpdate',
  'flows.set_card_column': 'flowUpdate',
  'flows.save_view': 'flowUpdate',
  'folders.list': 'foldersList',
  'folders.list_archived': 'trashList',
  'folders.create': 'folderCreate',
  'folders.update': folderUpdate,
  'folders.reorder': 'folderMove',
  'folders.archive': 'folderTrash',
  'graph.list_notes': 'notesList',
  'graph.list_tasks': 'tasksList',
  'graph.list_flows': 'flowsList',
  'graph.list_tags': 'tagsList',
  'graph.list_tag_links': 'tagsList',
  'graph.source_counts': 'workspaceMap',
  'language.translate': 'translateText',
  'links.list': 'linksList',
  'links.list_for_entity': 'linksList',
  'links.create': 'linkCreate',
  'links.delete': 'linkDelete',
  'links.delete_by_id': 'linkDelete',
  'local_files.list': 'localFilesList',
  'local_files.search': 'localFilesSearch',
  'local_files.read': 'localFileRead',
  'mcp.call': 'mcpCall',
  'note_versions.list': 'versionsList',
  'note_versions.get': 'versionsList',
  'note_versions.create': 'versionSave',
  'note_versions.restore': 'versionRestore',
  'note_versions.copy': 'noteCreate',
  'notes.list': 'notesList',
  'notes.get': noteReading,
  'notes.search_in_document': 'noteSearch',
  'notes.create': 'noteCreate',
  'notes.create_linked_to_card': 'noteCreate',
  'notes.duplicate': 'noteDuplicate',
  'notes.extract': 'noteExtract',
  'notes.combine': 'noteCombine',
  'notes.update': noteUpdate,
  'notes.group_under_heading': 'noteEdit',
  'notes.insert_image': 'noteImage',
  'notes.link_notes': 'linkCreate',
  'notes.list_backlinks': 'linksList',
  'notes.list_archived': 'trashList',
  'notes.archive': 'noteTrash',
  'notes.restore': 'noteRestore',
  'notes.delete_permanently': 'noteDelete',
  'preferences.set_appearance': 'appearanceSet',
  'processes.list': 'processes',
  'processes.get': 'processes',
  'reader.import_url': 'noteCreate',
  'tags.list': 'tagsList',
  'tags.list_for_entity': 'tagsList',
  'tags.list_entities': 'tagsList',
  'tags.list_all_links': 'tagsList',
  'tags.create': 'tagCreate',
  'tags.merge': 'tagMerge',
  'tags.assign': 'tagAssign',
  'tags.unassign': 'tagUnassign',
  'tasks.list': 'tasksList',
  'tasks.list_for_flow_card': 'tasksList',
  'tasks.export': 'tasksList',
  'tasks.list_archived': 'trashList',
  'tasks.get': 'taskRead',
  'tasks.create': 'taskCreate',
  'tasks.duplicate': 'taskCreate',
  'tasks.update': 'taskUpdate',
  'tasks.relapse': 'taskUpdate',
  'tasks.complete': 'taskComplete',
  'tasks.archive': 'taskTrash',
  'tasks.set_reminder': 'taskReminder',
  'vault_documents.list': 'notesList',
  'vault_documents.get': noteReading,
  'vault_documents.search_in_document': 'noteSearch',
  'vault_documents.create': 'noteCreate',
  'vault_documents.update': noteUpdate,
  'vault_documents.trash': 'noteTrash',
  'web.search': 'webSearch',
  'web.fetch': 'webFetch',
  'workspace.search': 'workspaceSearch',
  'workspace.get_map': 'workspaceMap',
  'workspace.list_titles': titlesListing,
  'ui.open_module': 'screenOpen',
  'ui.open_item': 'screenOpen',
  'ui.set_view': 'screenView',
  'ui.apply_view': 'screenView',
  'ui.set_sort': 'screenSort',
  'ui.open_config': 'screenConfig',
  'ui.split_notes': 'screenSplit',
  'ui.open_settings': 'screenSettings',
  'ui.export': 'screenExport',
} as const satisfies Partial<Readonly<Record<ActionId | UiActionId, Variant>>>;

const ACTIONS = new Map<string, Variant>(Object.entries(ACTION_VARIANTS));

interface Asked {
  readonly tool: string;
  readonly actionId: string | null;
  readonly verb: string | null;
  readonly risk: string | null;
  readonly input: UnknownRecord;
}

export function pickToolVariant({ tool, actionId, verb, risk, input }: Asked): ToolStatusVariant {
  const variant = actionId === null ? TOOLS.get(tool)?.variant : ACTIONS.get(actionId);
  if (variant === undefined) return actionId === null ? 'genericTool' : genericVariantFor(verb ?? '', risk);
  return typeof variant === 'function' ? variant(input) : variant;
}

const VERBS: readonly (readonly [RegExp, ToolStatusVariant])[] = [
  [/^(?:create|upsert|import|add_word|start|duplicate)$/, 'genericCreate'],
  [/^(?:trash|bulk_archive)$/, 'genericTrash'],
  [/^restore$/, 'genericRestore'],
  [/^(?:delete|delete_permanently|delete_attachment|remove_word)$/, 'genericDelete'],
  [/^(?:update|rename|save|move|reorder|complete|set_|attach_|detach_|add_)/, 'genericUpdate'],
];

function genericVariantFor(verb: string, risk: string | null): ToolStatusVariant {
  if (risk === 'read') return 'genericRead';
  return VERBS.find(([pattern]) => pattern.test(verb))?.[1] ?? 'genericAction';
}
