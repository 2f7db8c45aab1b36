/** What an assistant of the person's own choice is offered. Older tool names still work but aren't shown. */
import { type CatalogEntry, listExecutableBindings } from '@quenvarlis/action-registry';
import { TOOLS } from './tool-families';
import { asTool } from './tool-names';

export interface McpTool extends Pick<CatalogEntry, 'description' | 'inputSchema'> {
  readonly name: string;
  readonly action: CatalogEntry;
}

export const MCP_TOOLS: readonly McpTool[] = listExecutableBindings({ surface: 'mcp' })
  .filter(({ legacyAliasFor, handlerKey }) => !legacyAliasFor && TOOLS.has(handlerKey))
  .map((action) => {
    const { toolName: name, description, inputSchema } = asTool(action);
    return { name, description, inputSchema, action };
  });
