/** For Node tests: programs of the Model Context Protocol at work in the accounts of a cloud. The official client drives them. */
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { ACTION_SCOPES } from '@quenvarlis/action-registry';
import type { ToolResult } from '@quenvarlis/connector-core/results/tool-result';
import { onTestFinished } from 'vitest';
import type { Cloud } from '../cloud/cloud';
import { startCloud } from '../cloud/server';
import { type McpServer, startMcpServer } from '../mcp/server';

export interface Program {
  /** The part of a tool's name behind "quenvarlis_". */
  call(tool: string, input?: object): Promise<ToolResult>;
  /** What the tool answered; throws when it failed. */
  read(tool: string, input?: object): Promise<unknown>;
  readonly client: Client;
}

export interface McpWorld {
  readonly cloud: Cloud;
  readonly server: McpServer;
  /** Gives a token of somebody's account. */
  admit(email: string, scopes?: readonly string[]): string;
  connect(token: string, send?: typeof fetch): Promise<Program>;
}

export async function mcpWorld(): Promise<McpWorld> {
  const cloud = await startCloud();
  // Node knows no names below "localhost".
  const server = await startMcpServer(cloud.url.replace('cloud.localhost', '127.0.0.1'));
  onTestFinished(async () => {
    await server.close();
    await cloud.close();
  });
  return {
    cloud,
    server,
    admit: (email, scopes = ACTION_SCOPES) => {
      const account = cloud.accounts.byEmail(email) ?? cloud.accounts.add(email);
      const accountToken = cloud.accounts.issueToken(account);
      return server.tokens.grant(() => accountToken, scopes);
    },
    connect: (token, send = fetch) => connectProgram(server.url, token, send),
  };
}

/** The id of an account, and the tokens of both servers. */
const SECRET = /\b(?:user_|qv_)[\da-f]{8}-[\da-f-]{27}|\beyJ[\w-]+\.eyJ[\w-]+/;

async function connectProgram(url: string, token: string, send: typeof fetch): Promise<Program> {
  const client = new Client({ name: 'any assistant', version: '1' });
  const requestInit = { headers: { authorization: `Bearer ${token}` } };
  await client.connect(new StreamableHTTPClientTransport(new URL(url), { requestInit, fetch: send }));
  const call: Program['call'] = async (tool, input = {}) => {
    const result = await client.callTool({ name: `quenvarlis_${tool}`, arguments: { ...input } });
    const secret = SECRET.exec(JSON.stringify(result))?.[0];
    if (secret) throw new Error(`The answer of ${tool} holds ${secret}`);
    return result as unknown as ToolResult;
  };
  return {
    client,
    call,
    read: async (tool, input) => {
      const result = await call(tool, input);
      if (result.isError) throw new Error(result.content[0]?.text);
      return result.structuredContent?.data;
    },
  };
}
