/**
 * Personal tokens with which other programs reach the workspace over MCP. A token may never make or revoke tokens, so
 * these actions stay away from MCP and the assistant.
 */
import { action } from '../action';
import { WEB_CLI_SURFACES, idString } from '../define';
import { integer, list, object, text, url } from '../json-schema';

/**
 * Declares the life of a token: create gives the secret once, list shows metadata, revoke ends the
 * token and list_audit shows its events. The blocks narrow in steps, from account with its
 * surfaces and access note to read and write with their scopes. The access note is kept in a
 * constant of its own because create repeats it with a sentence added.
 */
const SIGNED_IN_PERSON =
  'Requires a web dashboard session, or a command-line session on the backend opened with "quenvarlis session login". Never available through MCP personal tokens or the assistant.';

const account = {
  domain: 'mcp_tokens',
  surfaces: WEB_CLI_SURFACES,
  handlerBackend: 'web',
  authNotes: SIGNED_IN_PERSON,
} as const;
const read = { ...account, scope: 'mcp_tokens.read', risk: 'read' } as const;
/**
 * Holds no risk, because the two writes differ: creating is consequential and revoking is
 * destructive. Each of them has to set it.
 */
const write = { ...account, scope: 'mcp_tokens.write' } as const;

export const mcpTokenActions = [
  action('mcp_tokens.list', 'quenvarlis_list_mcp_tokens', function () {
    return {
      ...read,
      title: 'Listar tokens MCP',
      description: 'List personal MCP tokens for the authenticated user (metadata only).',
      verb: 'list',
      result: 'collection',
      inputSchema: object({}),
    };
  }),
  action('mcp_tokens.create', 'quenvarlis_create_mcp_token', function () {
    // A secret lost after this answer can't be read again through the list, which gives metadata
    // only. The input may leave scopes out or send it empty; otherwise it holds up to 50 items of
    // 1 to 64 characters. The authNotes here replaces the one from account, so the template has to
    // include SIGNED_IN_PERSON again or that rule would drop out.
    return {
      ...write,
      title: 'Crear token MCP',
      description: 'Create a personal MCP token. The raw secret is returned once and is never logged.',
      verb: 'create',
      risk: 'consequential',
      result: 'entity',
      inputSchema: object(
        {
          name: text(1, 120, 'Name of the token.'),
          audience: url(1, 2048, 'Bound resource audience (absolute http/https URL without credentials).'),
          scopes: list(
            text(1, 64),
            0,
            50,
            'Optional scope list. When provided, each item must be non-empty after trim; whitespace-only entries are rejected.',
          ),
        },
        ['name', 'audience'],
      ),
      examples: [
        {
          title: 'Create a token for the managed MCP resource',
          input: {
            name: 'Claude Desktop',
            audience: 'https://mcp.example.com/mcp',
            scopes: ['read', 'write'],
            request_id: 'token-create-1',
          },
        },
      ],
      authNotes: `${SIGNED_IN_PERSON} Raw token appears only in the create response.`,
    };
  }),
  action('mcp_tokens.revoke', 'quenvarlis_revoke_mcp_token', function () {
    // Takes the id of the token and not its secret, so a token whose secret is lost can still be
    // revoked.
    return {
      ...write,
      title: 'Revocar token MCP',
      description: 'Revoke a personal MCP token.',
      verb: 'revoke',
      risk: 'destructive',
      result: 'operation',
      inputSchema: object({ id: idString('ID of the token.') }, ['id']),
    };
  }),
  action('mcp_tokens.list_audit', 'quenvarlis_list_mcp_token_audit', function () {
    return {
      ...read,
      title: 'Listar auditoría de tokens MCP',
      description: 'List audit events for personal MCP tokens.',
      verb: 'list_audit',
      result: 'collection',
      inputSchema: object({ limit: integer({ minimum: 1, maximum: 500 }) }),
    };
  }),
];
