/** One outside program with a few tools, as people set them up for their assistants. It speaks the real protocol, without a process. */
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js';
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';

/**
 * Names the server, and begins each qualified name, as in "shed.count_tools".
 */
const SERVER_ID = 'shed';

interface Tool {
  readonly description: string;
  readonly inputSchema: { readonly type: 'object'; readonly [key: string]: unknown };
  readonly run: (args: Readonly<Record<string, unknown>>) => object;
}

/**
 * Both the listing and the calls read this table, and the server count comes from it too, so a
 * tool added here shows up in all three.
 */
const TOOLS: Readonly<Record<string, Tool>> = {
  count_tools: {
    description: 'How many tools hang in the shed.',
    inputSchema: { type: 'object', properties: {} },
    // The answer lies in `structuredContent` alone; whoever reads just `content` gets an empty
    // list.
    run: () => ({ content: [], structuredContent: { spades: 2, rakes: 1 } }),
  },
  send_postcard: {
    description: 'Sends a postcard.',
    inputSchema: { type: 'object', properties: { to: { type: 'string' }, text: { type: 'string' } }, required: ['to'] },
    // Arguments arrive as unknown values, so `to` is tested before use. Without a string the tool
    // still answers, with `isError` set: the call then comes back as `ok: true` holding a failed
    // result, not as `mcp_call_failed`.
    run: ({ to }) =>
      typeof to === 'string'
        ? { content: [{ type: 'text', text: `Sent to ${to}.` }] }
        : { isError: true, content: [{ type: 'text', text: 'To whom?' }] },
  },
};

export function toolMembers() {
  // Holds the promise, not the client, so that two calls at the same moment share one connection.
  // It is filled by the first listing or call.
  let connected: Promise<Client> | undefined;
  const connect = () => (connected ??= connectToShed());
  // A missing id means the one server there is. An empty string counts as another server.
  const ofOther = (serverId?: string) => serverId !== undefined && serverId !== SERVER_ID;
  const unknown = (serverId = '') => {
    const message = `There is no MCP server "${serverId}" in mcp-servers.json.`;
    return { ok: false, code: 'mcp_unknown_server', message, serverId };
  };

  return {
    'assistantMcp.servers': async () => {
      // Looks at the promise without calling `connect`, so asking for the servers opens nothing;
      // until something else has connected, the count is null.
      const toolCount = connected ? Object.keys(TOOLS).length : null;
      return { ok: true, servers: [{ id: SERVER_ID, connected: connected !== undefined, toolCount, lastError: null }] };
    },
    'assistantMcp.tools': async (serverId?: string) => {
      if (ofOther(serverId)) return unknown(serverId);
      const { tools } = await (await connect()).listTools();
      const named = tools.map(({ name, description = null, inputSchema }) => {
        return { serverId: SERVER_ID, name, qualifiedName: `${SERVER_ID}.${name}`, description, inputSchema };
      });
      return { ok: true, tools: named };
    },
    'assistantMcp.call': async ({ serverId, name, args }: ToolCall) => {
      if (ofOther(serverId)) return unknown(serverId);
      try {
        // Whatever is thrown here, by connecting or by a tool name the server doesn't know,
        // becomes an `mcp_call_failed` answer instead of a rejection.
        const called = await (await connect()).callTool({ name, arguments: args });
        const { content = [], structuredContent, isError = false } = called;
        return { ok: true, result: { serverId, name, isError, content, structuredContent } };
      } catch (failure) {
        return { ok: false, code: 'mcp_call_failed', message: String(failure), serverId };
      }
    },
  };
}

interface ToolCall {
  readonly serverId: string;
  readonly name: string;
  readonly args: Record<string, unknown>;
}

async function connectToShed(): Promise<Client> {
  const server = new Server({ name: SERVER_ID, version: '1' }, { capabilities: { tools: {} } });
  server.setRequestHandler(ListToolsRequestSchema, () => ({
    tools: Object.entries(TOOLS).map(([name, { description, inputSchema }]) => ({ name, description, inputSchema })),
  }));
  server.setRequestHandler(CallToolRequestSchema, ({ params: { name, arguments: args = {} } }) => {
    // With a plain lookup, a name such as "toString" would find what every object inherits and
    // pass for a tool.
    const tool = Object.hasOwn(TOOLS, name) ? TOOLS[name] : undefined;
    if (!tool) throw new Error(`There is no tool "${name}".`);
    return tool.run(args);
  });
  const [here, there] = InMemoryTransport.createLinkedPair();
  // The server takes its end first: the client's `connect` waits for the reply to its greeting,
  // and would wait in vain if nobody were listening yet.
  await server.connect(there);
  const client = new Client({ name: 'desktop shell', version: '1' });
  await client.connect(here);
  return client;
}
