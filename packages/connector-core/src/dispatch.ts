/**
 * Runs the actions of the catalog against any backend that it is handed. It keeps nothing between two calls: what became of an
 * earlier one stands in the backend's ledger.
 */
import { type ActionSurface, actionBindingForId, actionBindingForTool } from '@quenvarlis/action-registry';
import type { BackendCaller } from '@quenvarlis/api-client';
import { parseRegisteredActionInput } from './action-input';
import { type BackendEntities, createBackendEntities } from './entities/backend-entities';
import { systemTimeZone } from './entities/time-zones';
import { handsOnRequestId, runOnce } from './execution-ledger';
import { createDocumentsAdapter } from './notes/documents-adapter';
import { createHistoryAdapter } from './notes/history-adapter';
import { answerThatFits, shortened } from './results/answer-size';
import { connectorErrorResult, refusalResult, toolErrorResult } from './results/connector-errors';
import { ToolRefusal } from './results/tool-refusal';
import { OUTCOME_META_KEY, type ToolResult } from './results/tool-result';
import { applyWriteReceipt } from './results/write-receipts';
import { findLandedEdit } from './landed-edits';
import { type ApiProviders, createApiProviders } from './services/api-providers';
import { TOOLS } from './tool-families';
import { asTool } from './tool-names';

export { mayHaveLanded, reconcilesByRequestId, runOnce } from './execution-ledger';
export { preserveWriteReceipt } from './results/tool-result';

export interface ConnectorOptions {
  readonly caller: BackendCaller;
  readonly api: Partial<ApiProviders>;
}

export interface ConnectorDispatch {
  /** The workspace itself, for who needs no tool's answer. */
  readonly entities: BackendEntities;
  /** Runs a tool with an input that was checked already, by its current name or an older one. Every failure is a result. */
  dispatchTool(name: string, input: object): Promise<ToolResult>;
  /**
   * Checks an action and its input, and runs it. What is wrong with these is thrown before anything happens. A write with a
   * `request_id` is done once, however often it is asked for.
   */
  runRegisteredAction(actionId: string, input: unknown, options?: RunOptions): Promise<ToolResult>;
}

export interface RunOptions {
  /** Who asks. Without it, any action runs. */
  readonly surface?: ActionSurface;
}

export function createInjectedConnectorDispatch({ caller, api }: ConnectorOptions): ConnectorDispatch {
  const providers = createApiProviders(api, createDocumentsAdapter(caller), createHistoryAdapter(caller));
  const entities = createBackendEntities(caller, { habitCheckin: true, timeZone: systemTimeZone });
  const services = { ...providers, backend: caller, entities };

  const runTool = async (name: string, input: object, surface?: ActionSurface): Promise<ToolResult> => {
    const action = actionBindingForTool(name);
    const tool = TOOLS.get(action?.handlerKey ?? name);
    if (!tool) return refusalResult(`Unknown tool: ${name}`);
    try {
      return await answerThatFits(action, { ...input }, async (asked) =>
        // Each tool takes the input that its action's schema describes.
        applyWriteReceipt(name, asked, await tool(asked as never, { ...services, surface })),
      );
    } catch (failure) {
      return connectorErrorResult(failure);
    }
  };

  return {
    entities,
    dispatchTool: (name, input) => runTool(name, input),
    async runRegisteredAction(actionId, given, { surface } = {}) {
      const action = actionBindingForId(actionId)?.action;
      if (!action || action.handlerBackend === 'none') {
        throw new ToolRefusal(`Unknown or non-executable action: ${actionId}`);
      }
      if (surface && !action.surfaces.includes(surface)) {
        throw new ToolRefusal(`Action ${actionId} is not available on surface ${surface}`);
      }
      const { toolName, risk, handlerBackend } = action;
      const run = (input: object) => runTool(toolName, input, surface);
      const checked = surface === 'mcp' ? asTool(action) : action;
      if (risk === 'read') {
        const input = parseRegisteredActionInput(checked, withoutRequestId(given));
        return unlessLost(await run(input), READ_AGAIN);
      }
      const { request_id, ...input } = parseRegisteredActionInput(checked, given);
      const requestId = typeof request_id === 'string' ? request_id.trim() : '';
      if (!requestId) return unlessLost(await run(input), LOOK_FIRST);
      const takesRequestId = FORWARDS_REQUEST_ID.has(actionId) || handsOnRequestId(actionId);
      return runOnce(
        caller,
        { actionId, requestId, input, handlerBackend },
        () => run(takesRequestId ? { ...input, request_id: requestId } : input),
        async () => {
          const landed = await findLandedEdit(actionId, toolName, input, services);
          return landed && shortened(landed);
        },
      );
    },
  };
}

/** Their services take the id, too. */
const FORWARDS_REQUEST_ID = new Set(['notes.convert', 'reader.import_url']);

/** Models send one with everything, and are told to by an answer that was lost. Reading needs none. */
function withoutRequestId(input: unknown): unknown {
  if (typeof input !== 'object' || input === null || Array.isArray(input)) return input;
  const { request_id: _, ...rest } = input as { request_id?: unknown };
  return rest;
}

// A lost answer promises that a repeated call does nothing twice. Without a request_id it must say something else.

const READ_AGAIN = toolErrorResult(
  'The connection to Quenvarlis was lost before it answered. Reading changes nothing: call the tool again.',
  'transient',
);
const LOOK_FIRST = toolErrorResult(
  'The connection to Quenvarlis was lost or it could not finish, so it is not known whether this was applied. Read the current state before you call the tool again: without a request_id, Quenvarlis would repeat the action.',
  'uncertain',
);

function unlessLost(result: ToolResult, lost: ToolResult): ToolResult {
  return result._meta?.[OUTCOME_META_KEY] === 'uncertain' ? lost : result;
}
