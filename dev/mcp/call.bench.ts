/** What a call costs beside the time of the backend, which answers at once here: from the official client to the connector and back. */
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import { ACTION_SCOPES } from '@quenvarlis/action-registry';
import { bench } from 'vitest';
import { startMcpServer } from './server';

const BACKEND = 'http://backend.example';
/**
 * The content is 10 characters repeated 2,000 times, so a note of 20,000.
 */
const value = { _id: 'note', title: 'Plan', content: 'Call Ana.\n'.repeat(2_000) };
/**
 * Kept before the replacement below, which would otherwise call itself.
 */
const send = globalThis.fetch;
// Answers calls to the backend at once and passes the others on, such as those of the client to
// the local server.
globalThis.fetch = async (input, init) => {
  const url = input instanceof Request ? input.url : String(input);
  return url.startsWith(BACKEND) ? Response.json({ status: 'success', value }) : send(input, init);
};

const server = await startMcpServer(BACKEND);
const token = server.tokens.grant(async () => 'token', ACTION_SCOPES);
const client = new Client({ name: 'bench', version: '1' });
const requestInit = { headers: { authorization: `Bearer ${token}` } };
// Connects once, outside the benchmarks, so the handshake isn't measured.
await client.connect(new StreamableHTTPClientTransport(new URL(server.url), { requestInit }));

bench('reading a note', async () => {
  await client.callTool({ name: 'quenvarlis_get_document', arguments: { id: 'note' } });
});

bench('writing a note once', async () => {
  // The request_id is the same in each round, so the rounds name one and the same request.
  const note = { title: 'Plan', content: value.content, request_id: 'once' };
  await client.callTool({ name: 'quenvarlis_create_document', arguments: note });
});
