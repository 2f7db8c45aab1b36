/**
 * Keeps a write that only this page can do from being done twice, as the cloud's ledger does for the others: the latest writes are
 * remembered by their requests, also after the window was closed. What failed may be tried again under the same request.
 */
import { runOnce } from '@quenvarlis/connector-core';
import type { ToolResult } from '@quenvarlis/connector-core/results/tool-result';
import { fieldsOf, isRecord, type UnknownRecord } from '@/domain/unknown-value';
import { accountRecord } from '@/foundation/account/account-record';

/** By action and request, the latest last. */
const writes = accountRecord<UnknownRecord>({ key: 'quenvarlis.assistantPageWrites', read: fieldsOf });

const WRITES_KEPT = 50;

export function runPageWriteOnce(
  actionId: string,
  input: UnknownRecord,
  requestId: string,
  run: () => Promise<ToolResult>,
): Promise<ToolResult> {
  return runOnce({ mutation: ledger }, { actionId, requestId, input, handlerBackend: 'desktop' }, run);
}

async function ledger(name: string, args: object): Promise<unknown> {
  const { actionId, requestId, inputHash, resultJson } = fieldsOf(args);
  const request = `${String(actionId)}\0${String(requestId)}`;
  const { [request]: known, ...others } = writes.get();
  const keep = (entry: object) =>
    writes.set({ ...Object.fromEntries(Object.entries(others).slice(1 - WRITES_KEPT)), [request]: entry });
  switch (name) {
    case 'actionExecutions:begin':
      if (isRecord(known)) return known['inputHash'] === inputHash ? known : { state: 'conflict' };
      keep({ inputHash, state: 'pending' });
      return { state: 'started' };
    case 'actionExecutions:complete':
      return void keep({ inputHash, state: 'replay', resultJson });
    default:
      return void writes.set(others);
  }
}
