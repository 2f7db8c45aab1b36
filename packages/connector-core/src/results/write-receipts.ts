/**
 * Tells whether a write really landed, by holding what was asked against the record that came back. A check that finds nothing
 * to compare says "not verified", never "failed".
 */
import { actionBindingForTool } from '@quenvarlis/action-registry';
import { fieldsOf, isRecord } from '@quenvarlis/api-client';
import { textOf } from '../record-values';
import { canonicalJson } from './canonical-json';
import { type ToolResult, toolResult } from './tool-result';

/** Null where the tool itself can't tell. */
export interface WriteReceipt {
  readonly applied: boolean | null;
  readonly persisted: boolean | null;
  /** The record that came back shows what was asked for. */
  readonly verified: boolean;
}

type Fields = Readonly<Record<string, unknown>>;
type Check = (input: Fields, answer: Fields) => boolean | WriteReceipt;

/** Adds the receipt to the answer of a tool that writes through the backend, unless the tool wrote one itself. */
export function applyWriteReceipt(toolName: string, input: Fields, result: ToolResult): ToolResult {
  const action = actionBindingForTool(toolName);
  if (result.isError || action?.handlerBackend !== 'backend' || action.risk === 'read') return result;
  const data = result.structuredContent?.data;
  // It has no more to say than that it did it.
  if (data === null) return toolResult({ applied: true, persisted: true, verified: false });
  if (!isRecord(data) || ['applied', 'persisted', 'verified'].some((flag) => typeof data[flag] === 'boolean')) {
    return result;
  }
  const check = RECEIPT_VERIFIERS.get(action.handlerKey);
  const checked = check?.(input, data) ?? false;
  const receipt = typeof checked === 'boolean' ? { applied: true, persisted: true, verified: checked } : checked;
  const isUnchanged = data['unchanged'] === true || (check === isRemoved && data['removed'] === false);
  return toolResult({ ...data, ...receipt, ...(isUnchanged && { unchanged: true, notice: unchangedNotice(data) }) });
}

function unchangedNotice({ notice }: Fields): string {
  const rest = typeof notice === 'string' && notice ? ` ${notice}` : '';
  return `No changes were applied.${rest}`;
}

/** Whether the record is the one that the input names and holds all its fields. */
export function rowMatchesInput(input: Fields, row: unknown, idField = 'id'): boolean {
  const record = fieldsOf(row);
  const identity = record['_id'] ?? record['id'];
  if (identity == null) return false;
  const { [idField]: id, request_id: _, ...asked } = input;
  if (typeof id === 'string' && textOf(identity) !== id) return false;
  return Object.entries(asked).every(([name, value]) => value === undefined || holdsValue(record, name, value));
}

function holdsValue(record: Fields, name: string, asked: unknown): boolean {
  const snakeCase = name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);
  const field = [name, snakeCase].find((candidate) => Object.hasOwn(record, candidate));
  if (field === undefined) return asked === null;
  const kept = record[field];
  const isName = name === 'title' || name === 'name';
  if (isName && typeof asked === 'string' && typeof kept === 'string') return asked.trim() === kept.trim();
  return canonicalJson(asked) === canonicalJson(kept);
}

// The checks

/** Cards and flows come back within the lists of all that the person has. */
const listed = ({ id }: Fields, list: unknown): unknown =>
  Array.isArray(list) ? list.find((row: unknown) => textOf(fieldsOf(row)['_id']) === id) : undefined;

const isSame: Check = (input, answer) => rowMatchesInput(input, answer);
const isDone: Check = ({ id }, answer) => answer['ok'] === true && textOf(answer['id']) === id;
const isRemoved: Check = (_input, { removed }) => {
  const isGone = removed === true;
  return { applied: isGone, persisted: isGone, verified: isGone };
};
const isReordered: Check = ({ orderedIds }, { count }) => Array.isArray(orderedIds) && count === orderedIds.length;
const isCardSame: Check = (input, { leads }) => rowMatchesInput(input, listed(input, leads));
const isCardGone: Check = (input, { leads }) => Array.isArray(leads) && listed(input, leads) === undefined;
/** The moves say where the cards of a stage go, not what the flow is. */
const isFlowSame: Check = (input, { flows }) =>
  rowMatchesInput({ ...input, stageMoves: undefined }, listed(input, flows));
const isFlowGone: Check = (input, { flows }) =>
  input['id'] !== 'default' && Array.isArray(flows) && listed(input, flows) === undefined;

/** It keeps metadata and custom fields that weren't sent. */
const isTaskSame: Check = ({ metadata, customFields, ...input }, answer) => {
  const kept = fieldsOf(answer['metadata']);
  const fields: unknown[] = Array.isArray(answer['customFields']) ? answer['customFields'] : [];
  const keptFields = new Set(fields.map((field) => canonicalJson(field)));
  return (
    rowMatchesInput(isRecord(metadata) ? input : { ...input, metadata }, answer) &&
    Object.entries(fieldsOf(metadata)).every(([name, value]) => holdsValue(kept, name, value)) &&
    (!Array.isArray(customFields) || customFields.every((field) => keptFields.has(canonicalJson(field))))
  );
};

/** What belongs to its kind stands in its metadata. The note that it comes from is linked to it, and no field of it. */
const isNewTaskSame: Check = (input, answer) => {
  const { sourceNoteId: _, recurrence, habitTarget, habitPeriod, viceStartedAt, metadata, ...fields } = input;
  const ofKind = { recurrence, target: habitTarget, period: habitPeriod, startedAt: viceStartedAt };
  const given = Object.entries(ofKind).filter(([, value]) => value !== undefined);
  return isTaskSame({ ...fields, metadata: { ...fieldsOf(metadata), ...Object.fromEntries(given) } }, answer);
};

const isProjectSame: Check = ({ automations: asked, ...input }, answer) => {
  const kept: unknown[] = Array.isArray(answer['automations']) ? answer['automations'] : [];
  const ids = new Set(kept.map((automation) => fieldsOf(automation)['id']));
  const isKept = (automation: unknown) => isRecord(automation) && ids.has(automation['id']);
  return rowMatchesInput(input, answer) && (!Array.isArray(asked) || asked.every(isKept));
};

const isRelapsed: Check = ({ id }, answer) => {
  const { metadata, relapsedAt } = answer;
  return rowMatchesInput({ id }, answer) && isRecord(metadata) && metadata['lastRelapseAt'] === relapsedAt;
};

const someSucceeded: Check = (_input, { succeeded }) => {
  const isAny = typeof succeeded === 'number' && succeeded > 0;
  return { applied: isAny, persisted: isAny, verified: false };
};

const CHECKS: readonly (readonly [Check, string])[] = [
  [isSame, 'create_document update_document create_folder update_folder create_task_project'],
  [isTaskSame, 'update_task'],
  [isNewTaskSame, 'create_task'],
  [isSame, 'create_tag rename_tag update_tag_color assign_tag save_feedback_draft'],
  [(input, answer) => rowMatchesInput({ ...input, status: 'completed' }, answer), 'complete_task'],
  [(input, answer) => isDone(input, answer) === true && Boolean(answer['archivedAt']), 'archive_task'],
  [isDone, 'restore_task delete_flow_card_attachment'],
  [isReordered, 'reorder_tasks reorder_folders reorder_task_projects'],
  [isProjectSame, 'update_task_project'],
  [isRemoved, 'unassign_tag unlink_entities delete_link_by_id'],
  [isCardSame, 'update_flow_card move_flow_card'],
  [isCardGone, 'archive_flow_card delete_flow_card'],
  [(input, { leads }) => listed(input, leads) !== undefined, 'restore_flow_card'],
  [isFlowSame, 'update_flow'],
  [isFlowGone, 'archive_flow delete_flow'],
  [(input, { flows }) => listed(input, flows) !== undefined, 'restore_flow'],
  [
    ({ id }, answer) => typeof answer['id'] === 'string' && answer['id'] !== id && answer['duplicatedFrom'] === id,
    'duplicate_flow_card',
  ],
  [isRelapsed, 'relapse_task'],
  [({ pinned }, answer) => answer['pinned'] === pinned, 'set_favorite'],
  [(_input, { saved }) => saved === true, 'save_flow_view'],
  [someSucceeded, 'bulk_update_flow_cards'],
];

/** By the tool's current name. A tool that isn't here is never verified. */
const RECEIPT_VERIFIERS: ReadonlyMap<string, Check> = new Map(
  CHECKS.flatMap(([check, names]) => names.split(' ').map((name) => [`quenvarlis_${name}`, check] as const)),
);
