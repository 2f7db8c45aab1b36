/** The tools of outside programs that the person set up on this computer. The desktop app speaks with them. */
import { fieldsOf, listOf, textOrNull, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';

class McpClientError extends Error {
  override readonly name = 'McpClientError';

  constructor(
    readonly code: string,
    message: string,
    readonly serverId: string | null = null,
  ) {
    super(message);
  }
}

type McpMember = 'servers' | 'tools' | 'call';

async function ask(member: McpMember, ...input: readonly unknown[]): Promise<UnknownRecord> {
  const call = getDesktopBridge()?.assistantMcp?.[member];
  if (!call) {
    throw new McpClientError(
      'mcp_unavailable',
      'External MCP servers need the Quenvarlis desktop app (local process spawn is unavailable here).',
    );
  }
  const reply = fieldsOf(await call(...input));
  if (reply['ok'] === true) return reply;
  const { code, message, serverId } = reply;
  throw new McpClientError(
    textOrNull(code) ?? 'mcp_failed',
    textOrNull(message) ?? 'The external server gave no answer.',
    textOrNull(serverId),
  );
}

export async function listMcpServers() {
  const { servers } = await ask('servers');
  return listOf(servers).map((server) => {
    const { id, connected, toolCount, lastError } = fieldsOf(server);
    return {
      id: textOrNull(id) ?? '',
      connected: connected === true,
      toolCount: typeof toolCount === 'number' ? toolCount : null,
      lastError: textOrNull(lastError),
    };
  });
}

/** Those of all servers, without an id. */
export async function listMcpTools(serverId?: string) {
  const { tools } = await ask('tools', ...(serverId === undefined ? [] : [serverId]));
  return listOf(tools).map((tool) => {
    const { serverId: of, name, qualifiedName, description, inputSchema } = fieldsOf(tool);
    return {
      serverId: textOrNull(of) ?? '',
      name: textOrNull(name) ?? '',
      qualifiedName: textOrNull(qualifiedName) ?? '',
      description: textOrNull(description),
      inputSchema: fieldsOf(inputSchema),
    };
  });
}

interface McpResult {
  readonly serverId: string;
  readonly name: string;
  readonly isError: boolean;
  readonly content: readonly unknown[];
  readonly structuredContent?: unknown;
}

export async function callMcpTool(serverId: string, name: string, args: object = {}): Promise<McpResult> {
  const result = fieldsOf((await ask('call', { serverId, name, args }))['result']);
  return {
    serverId: textOrNull(result['serverId']) ?? serverId,
    name: textOrNull(result['name']) ?? name,
    isError: result['isError'] === true,
    content: listOf(result['content']),
    structuredContent: result['structuredContent'],
  };
}

export function mcpResultText({ serverId, name, isError, content, structuredContent }: McpResult): string {
  const texts = content.flatMap((part) => {
    const text = textOrNull(fieldsOf(part)['text']);
    return text?.trim() ? [text] : [];
  });
  if (structuredContent !== undefined) texts.push(asJson(structuredContent));
  const head = `${serverId}.${name}${isError ? ' (tool reported an error)' : ''}`;
  return `${head}\n${texts.join('\n\n').trim() || '(empty result)'}`;
}

function asJson(value: unknown): string {
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}

/** Reads and checks the input of a call to an outside tool. */
export function readMcpCall(input: UnknownRecord) {
  const [serverId, name] = [trimmedText(input['server_id']), trimmedText(input['name'])];
  if (serverId === '') throw new Error('mcp.call needs a non-empty server_id (see mcp.servers).');
  if (name === '') throw new Error('mcp.call needs a non-empty tool name (see mcp.tools).');
  const { args: given } = input;
  return { serverId, name, args: typeof given === 'object' && given !== null ? given : {} };
}
