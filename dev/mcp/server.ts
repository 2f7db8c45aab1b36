/**
 * Lets any program that speaks the Model Context Protocol work in an account. Each request stands alone, so a program may end in
 * the middle of a call and go on after its next start.
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { WebStandardStreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/webStandardStreamableHttp.js';
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';
import { AjvJsonSchemaValidator } from '@modelcontextprotocol/sdk/validation/ajv';
import { bearerToken, readRequest } from '../cloud/web-http';
import { createTokens, type Grant, type Tokens } from './tokens';
import { callTool, listTools } from './tools';

/** In bytes: the longest recording that a tool takes, and what is around it. */
const LARGEST_CALL = 40_000_000;

export interface McpServer {
  readonly url: string;
  readonly tokens: Tokens;
  /** The same without a line in between. */
  respond(request: Request): Promise<Response>;
  close(): Promise<void>;
}

export async function startMcpServer(cloudUrl: string): Promise<McpServer> {
  const server = createServer();
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const tokens = createTokens();
  server.on('request', (incoming, outgoing) => {
    answer(incoming, outgoing).catch((error: unknown) => {
      // The program went away in the middle of its request.
      if (incoming.errored || outgoing.destroyed) return;
      console.error(error);
      outgoing.writeHead(500).end();
    });
  });
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}/mcp`,
    tokens,
    respond,
    close: async () => {
      const closed = once(server, 'close');
      server.close();
      server.closeAllConnections();
      await closed;
    },
  };

  async function answer(incoming: IncomingMessage, outgoing: ServerResponse): Promise<void> {
    const request = await readRequest(incoming);
    const response = await respond(request);
    outgoing.writeHead(response.status, Object.fromEntries(response.headers));
    outgoing.end(Buffer.from(await response.arrayBuffer()));
  }

  async function respond(request: Request): Promise<Response> {
    if (new URL(request.url).pathname !== '/mcp') return new Response(null, { status: 404 });
    // There is nothing to listen to between two calls.
    if (request.method !== 'POST') return new Response(null, { status: 405, headers: { allow: 'POST' } });
    const grant = tokens.find(bearerToken(request));
    if (!grant) return new Response('Unknown token', { status: 401, headers: { 'www-authenticate': 'Bearer' } });
    const transport = new WebStandardStreamableHTTPServerTransport({
      enableJsonResponse: true,
      maxRequestBodySize: LARGEST_CALL,
    });
    await protocolServer(cloudUrl, grant).connect(transport);
    return transport.handleRequest(request);
  }
}

/** Making one costs more than a call, and each server would make its own. */
const jsonSchemaValidator = new AjvJsonSchemaValidator();

function protocolServer(cloudUrl: string, grant: Grant): Server {
  const options = { capabilities: { tools: {} }, jsonSchemaValidator };
  const server = new Server({ name: 'quenvarlis', version: '1' }, options);
  server.setRequestHandler(ListToolsRequestSchema, () => ({ tools: listTools(grant) }));
  server.setRequestHandler(CallToolRequestSchema, ({ params }) =>
    callTool(cloudUrl, grant, params.name, params.arguments ?? {}),
  );
  return server;
}
