/** What a program sees of the connector's tools, and how it calls one. A failure of any kind is an answer that a model can read. */
import type { CallToolResult, Tool } from '@modelcontextprotocol/sdk/types.js';
import {
  ApiError,
  createAiEditApi,
  createApiClient,
  createConnectorTranscribeApi,
  createDictateApi,
  createDocumentsApi,
  createGrammarApi,
  createLargeDocumentTransport,
  createLiveApi,
  createReaderApi,
  createTranscribeApi,
  createTranslateApi,
  createTtsApi,
  createUsageApi,
  type RequestHook,
} from '@quenvarlis/api-client';
import { createInjectedConnectorDispatch } from '@quenvarlis/connector-core';
import { MCP_TOOLS, type McpTool } from '@quenvarlis/connector-core/mcp-tools';
import { connectorErrorResult, refusalResult } from '@quenvarlis/connector-core/results/connector-errors';
import { ConvexHttpClient } from 'convex/browser';
import { makeFunctionReference } from 'convex/server';
import { inactivityFetch } from '../../apps/desktop/src/foundation/cloud/backend/inactivity-fetch';
import type { Grant } from './tokens';

/** Without schemas of the answers: a client refuses one that doesn't fit, when the work is done already. */
export function listTools({ scopes, isRevoked }: Grant): Tool[] {
  const allowed = MCP_TOOLS.filter(({ action }) => !isRevoked && scopes.includes(action.scope));
  return allowed.map(({ name, description, inputSchema, action }) => ({
    name,
    description,
    inputSchema: { ...inputSchema, type: 'object' } as Tool['inputSchema'],
    annotations: {
      title: action.title,
      readOnlyHint: action.risk === 'read',
      destructiveHint: action.risk === 'destructive',
      idempotentHint: action.idempotent,
      openWorldHint: action.openWorld,
    },
  }));
}

export async function callTool(cloudUrl: string, grant: Grant, name: string, input: unknown): Promise<CallToolResult> {
  const { content, ...result } = await answerOf(cloudUrl, grant, name, input);
  return { ...result, content: [...content] };
}

async function answerOf(cloudUrl: string, grant: Grant, name: string, input: unknown) {
  const tool = MCP_TOOLS.find((one) => isCalled(one, name));
  if (!tool) return refusalResult(`Unknown tool: ${name}`);
  if (grant.isRevoked) return connectorErrorResult(new ApiError(401, 'The token was revoked.'));
  if (!grant.scopes.includes(tool.action.scope)) return connectorErrorResult(new ApiError(403, tool.action.scope));
  try {
    const connector = connectorOf(cloudUrl, await grant.accountToken());
    return await connector.runRegisteredAction(tool.action.id, input, { surface: 'mcp' });
  } catch (failure) {
    return connectorErrorResult(failure);
  }
}

const isCalled = ({ name, action }: McpTool, called: string) => name === called || action.aliases.includes(called);

/** Acts for the account of the token. */
function connectorOf(cloudUrl: string, token: string) {
  const backend = new ConvexHttpClient(cloudUrl, { logger: false, fetch: inactivityFetch, auth: token });
  const caller = createLargeDocumentTransport({
    query: (name, args) => backend.query(makeFunctionReference<'query'>(name), { ...args }),
    mutation: (name, args) => backend.mutation(makeFunctionReference<'mutation'>(name), { ...args }),
  });
  const client = createApiClient({ baseUrl: cloudUrl, token, requestHook: answeringInTime() });
  const api = {
    aiEdit: createAiEditApi(client),
    connectorTranscribe: createConnectorTranscribeApi(client),
    dictate: createDictateApi(client),
    documentsProvider: createDocumentsApi(client),
    grammar: createGrammarApi(client),
    live: createLiveApi(client),
    reader: createReaderApi(client),
    transcribe: createTranscribeApi(client),
    translate: createTranslateApi(client),
    tts: createTtsApi(client),
    usage: createUsageApi(client),
  };
  return createInjectedConnectorDispatch({ caller, api });
}

/** Programs give a call up after a minute, and would never hear what to do next. */
const LONGEST_CALL_MS = 50_000;

/** Waits no longer for a service than the call has time from now on. What the service does goes on. */
function answeringInTime(): RequestHook {
  const end = Date.now() + LONGEST_CALL_MS;
  return async ({ run }) => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const isLate = new Promise<never>((_, reject) => {
      const failure = new DOMException('The service did not answer in time', 'TimeoutError');
      timer = setTimeout(reject, end - Date.now(), failure);
    });
    try {
      return await Promise.race([run(), isLate]);
    } finally {
      clearTimeout(timer);
    }
  };
}
