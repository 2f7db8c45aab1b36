/**
 * The tools of external MCP servers that the person set up on this computer. They run the person's own code: nobody
 * here knows what a call changes.
 */
import { action } from '../action';
import { openObject } from '../define';
import { flag, integer, list, nullable, object, text } from '../json-schema';

/**
 * Declares the route to external tools in three steps: servers gives the ids, tools gives each
 * tool's name and input schema, and call runs one of them. What one step returns feeds the next,
 * with serverId passed on as server_id. The two discovery actions share discover, which is a read;
 * call builds on local alone and states its own scope and risk.
 */
const local = { domain: 'mcp', surfaces: ['assistant', 'desktop'], handlerBackend: 'desktop' } as const;
/**
 * The verb is list for both mcp.servers and mcp.tools, so a lookup by domain and verb would not
 * tell them apart; the action id does.
 */
const discover = { ...local, verb: 'list', scope: 'mcp.read', risk: 'read', result: 'collection' } as const;

export const mcpActions = [
  action('mcp.servers', 'quenvarlis_mcp_servers', function () {
    // Both toolCount and lastError are required yet nullable, so the keys are there even for a
    // server with nothing to report, and a consumer tests for null.
    return {
      ...discover,
      title: 'Listar servidores MCP del usuario',
      description:
        'List the user-configured external MCP servers (stdio) with connection state. When empty, tell the user how to add one to mcp-servers.json instead of inventing tools.',
      inputSchema: object({}),
      outputSchema: object(
        {
          data: object(
            {
              servers: list(
                object({ id: text(), connected: flag(), toolCount: nullable(integer()), lastError: nullable(text()) }, [
                  'id',
                  'connected',
                  'toolCount',
                  'lastError',
                ]),
              ),
            },
            ['servers'],
          ),
        },
        ['data'],
      ),
      authNotes: 'Desktop-only; servers are spawned locally from the user-owned config file.',
    };
  }),
  action('mcp.tools', 'quenvarlis_mcp_tools', function () {
    // Without server_id a broken server does not show in this answer; its cause is found in
    // lastError of mcp.servers. The qualifiedName is no input of mcp.call, which takes the server
    // and the tool name apart.
    return {
      ...discover,
      title: 'Descubrir herramientas MCP',
      description:
        'Discover tools offered by external MCP servers (connects lazily). Each tool carries its full inputSchema: build mcp.call args from that schema (required, nested properties, enums), never by guessing from the name or description. Prefer server_id to target one server; without it, tools from every healthy server are listed and broken servers surface via mcp.servers lastError.',
      inputSchema: object({ server_id: text(1, 0, 'Restrict discovery to one configured server id.') }),
      outputSchema: object(
        {
          data: object(
            {
              tools: list(
                object(
                  {
                    serverId: text(),
                    name: text(),
                    qualifiedName: text(),
                    description: nullable(text()),
                    inputSchema: openObject(),
                  },
                  ['serverId', 'name', 'qualifiedName', 'description', 'inputSchema'],
                ),
              ),
            },
            ['tools'],
          ),
        },
        ['data'],
      ),
      authNotes: 'Desktop-only; discovery spawns the configured server processes locally.',
    };
  }),
  action('mcp.call', 'quenvarlis_mcp_call', function () {
    // The arguments are not required, so a tool that needs none is called with server_id and name
    // alone. The spread puts a description on a copy of the open schema. A tool's failure can
    // arrive as an ordinary answer with isError set, so that flag has to be read before text is
    // used as a result.
    return {
      ...local,
      title: 'Llamar herramienta MCP externa',
      description:
        'Call one tool on a user-configured external MCP server. Side effects are unknown (the server is user code), so this is a review-gated write: it runs in full-access mode and is proposed otherwise. Discover tools with mcp.tools first; never guess server ids or tool names.',
      verb: 'call',
      scope: 'mcp.write',
      risk: 'consequential',
      result: 'text',
      inputSchema: object(
        {
          server_id: text(1, 0, 'Configured MCP server id (see mcp.servers).'),
          name: text(1, 0, 'Tool name on that server (see mcp.tools).'),
          // Open, because the external tool's own schema decides what it takes.
          args: { ...openObject(), description: 'Tool arguments as a JSON object.' },
        },
        ['server_id', 'name'],
      ),
      outputSchema: object(
        {
          data: object({ serverId: text(), name: text(), isError: flag(), text: text() }, [
            'serverId',
            'name',
            'isError',
            'text',
          ]),
        },
        ['data'],
      ),
      effects:
        'Executes code in a user-configured external MCP server. Side effects are whatever that server does; assume non-idempotent and externally visible.',
      authNotes: 'Desktop-only; executes local user-configured server code with the user approval mode.',
    };
  }),
];
