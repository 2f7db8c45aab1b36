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
import { bearerToken, readHead, readRequest } from '../cloud/web-http';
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
  const { port } = server.address() as AddressInfo;
  const url = `http://127.0.0.1:${port}/mcp`;
  server.on('request', (incoming, outgoing) => {
    answer(incoming, outgoing).catch((error: unknown) => {
      // The program went away in the middle of its request.
      if (incoming.errored || outgoing.destroyed) return;
      console.error(error);
      outgoing.writeHead(500).end();
    });
  });
  return {
    url,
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
    const refused = admit(readHead(incoming));
    const isRefused = refused instanceof Response;
    const response = isRefused ? refused : await respond(await readRequest(incoming));
    const headers = Object.fromEntries(response.headers);
    outgoing.writeHead(response.status, isRefused ? { ...headers, connection: 'close' } : headers);
    outgoing.end(Buffer.from(await response.arrayBuffer()));
  }

  /** What the caller may do, or why they aren't let in. For that nobody's body is read. */
  function admit(request: Request): Grant | Response {
    const { host, origin, pathname } = new URL(request.url);
    // A page can give this server a name of its own, and call it from there.
    const isOurs = host === `127.0.0.1:${port}` || host === `localhost:${port}`;
    if (!isOurs || ![null, origin].includes(request.headers.get('origin'))) return new Response(null, { status: 403 });
    if (pathname !== '/mcp') return new Response(null, { status: 404 });
    // There is nothing to listen to between two calls.
    if (request.method !== 'POST') return new Response(null, { status: 405, headers: { allow: 'POST' } });
    const unknown = { status: 401, headers: { 'www-authenticate': 'Bearer' } };
    return tokens.find(bearerToken(request)) ?? new Response('Unknown token', unknown);
  }

  async function respond(request: Request): Promise<Response> {
    const grant = admit(request);
    if (grant instanceof Response) return grant;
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
