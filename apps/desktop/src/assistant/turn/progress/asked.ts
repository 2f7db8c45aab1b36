/** What a call asks for, in forms that can be compared with those of other calls. */
import { canonicalJson } from '@quenvarlis/connector-core/results/canonical-json';
import { fieldsOf, isRecord, trimmedText, type UnknownRecord } from '@/domain/unknown-value';

export interface AskedCall {
  readonly tool: string;
  readonly args: UnknownRecord;
}

/** The tool, with the action of the catalog that it runs. */
export function stepKey({ tool, args }: AskedCall): string {
  const { actionId } = args;
  return typeof actionId === 'string' && actionId !== '' ? `${tool}:${actionId}` : tool;
}

/** The same for calls that ask for the same. */
export function callKey({ tool, args }: AskedCall): string {
  return `${tool}|${canonicalArguments(args)}`;
}

export function canonicalArguments(args: UnknownRecord): string {
  const input = args['input'];
  return canonicalJson(isRecord(input) ? { ...plain(args), input: plain(input) } : plain(args));
}

/** The arguments without those that are new in every call. */
function plain({ why: _why, request_id: _request, ...asked }: UnknownRecord): UnknownRecord {
  return asked;
}

/** The words that a call searches for; empty for no search. */
export function queryOf({ args }: AskedCall): string {
  const words = trimmedText(args['query']) || trimmedText(fieldsOf(args['input'])['query']);
  return words.replace(/\s+/g, ' ').toLowerCase();
}

const ITEM_KEYS = ['id', 'noteId', 'documentId', 'document_id', 'taskId', 'cardId', 'entityId'];

/** The one thing that is opened. */
export function itemOf({ args }: AskedCall): string | undefined {
  const input = isRecord(args['input']) ? args['input'] : args;
  return ITEM_KEYS.map((key) => trimmedText(input[key])).find((id) => id !== '');
}
