/** The short form of a call's arguments that the record of a turn keeps: what it was about, and never what it wrote. */
import { redactActivityText, safeUrlForLog } from '@quenvarlis/connector-core/activity-text';
import { isRecord, textsOf, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { GATEWAY_TOOL_NAMES } from '../activity/tool-names';
import { TURN_RECORD_LIMITS } from '../calls/turn-record-limits';

const KEPT = (
  'id title name query url module kind goal stage status priority taskType folderId parentId projectId flowId cardId tagId leadId ' +
  'targetId entityType entityId fromType fromId toType toId document_id version_id offset limit charOffset maxChars move dueAt remind_at'
).split(' ');

const LONGEST_TEXT = 120;
const LONGEST_GOAL = 160;
const MOST_IDS = 6;
const MOST_FIELDS = 24;

export function compactToolArgs(args: unknown): UnknownRecord {
  if (!isRecord(args)) return {};
  const kept: Record<string, unknown> = {};
  for (const name of KEPT) {
    const value = name === 'url' ? safeUrlForLog(args[name]) : shortValue(args[name], name);
    if (value !== undefined) kept[name] = value;
  }
  const { path, ids } = args;
  if (typeof path === 'string' && kept['name'] === undefined) {
    kept['name'] = redactActivityText(path.split(/[\\/]/).findLast(Boolean), LONGEST_TEXT);
  }
  if (Array.isArray(ids)) {
    const all = textsOf(ids);
    kept['ids'] = all.slice(0, MOST_IDS).map((id) => id.slice(0, TURN_RECORD_LIMITS.id));
    kept['idCount'] = all.length;
  }
  const fields = Object.keys(args).filter((name) => name !== 'request_id' && name !== 'why');
  if (fields.length > 0) kept['fields'] = fields.slice(0, MOST_FIELDS);
  return kept;
}

function shortValue(value: unknown, name: string): unknown {
  if (typeof value === 'string') return redactActivityText(value, name === 'goal' ? LONGEST_GOAL : LONGEST_TEXT);
  return value === null || typeof value === 'boolean' || Number.isFinite(value) ? value : undefined;
}

/** The arguments as the steps of a turn tell them. Of an action of the catalog, its own. */
export function toolCallFactArgs(
  toolName: string,
  args: UnknownRecord,
): { readonly actionId?: string; readonly input: UnknownRecord } {
  if (toolName !== GATEWAY_TOOL_NAMES.run) return { input: compactToolArgs(args) };
  const actionId = trimmedText(args['actionId']);
  return { ...(actionId && { actionId }), input: compactToolArgs(args['input']) };
}
