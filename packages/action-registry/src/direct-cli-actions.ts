/** The actions that the command line runs by itself, without the MCP server. */
export const DIRECT_CLI_ACTION_IDS: readonly string[] = Object.freeze([
  'mcp_tokens.list',
  'mcp_tokens.create',
  'mcp_tokens.revoke',
  'mcp_tokens.list_audit',
]);
