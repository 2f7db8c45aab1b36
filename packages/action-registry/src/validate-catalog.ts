/**
 * Refuses a list in which two actions could answer to one name, or one could never run. The catalog checks the names
 * while it loads, so a clash shows at the first start and never in a call; tests check the definitions too.
 */
import type { ActionDefinition } from './define';
import { DIRECT_CLI_ACTION_IDS } from './direct-cli-actions';

type Checked = Pick<ActionDefinition, 'id' | 'toolName' | 'aliases'> & Partial<Pick<ActionDefinition, 'surfaces'>>;

export function validateActionCatalog(definitions: readonly (Checked | null | undefined)[]): void {
  const ids = new Set<string>();
  const toolNames = new Set<string>();

  for (const [index, definition] of definitions.entries()) {
    if (typeof definition !== 'object' || definition === null) {
      throw new Error(`Action definition at index ${index} is undefined or invalid`);
    }
    const { id, toolName, aliases, surfaces = [] } = definition;
    addOnce(ids, id, 'Duplicate action id');
    addOnce(toolNames, toolName, 'Duplicate tool name');
    for (const alias of aliases) addOnce(toolNames, alias, 'Duplicate tool name or alias');
    if (surfaces.includes('cli') && !surfaces.includes('mcp') && !DIRECT_CLI_ACTION_IDS.includes(id)) {
      throw new Error(`Action ${id} declares cli without mcp and has no direct CLI dispatcher`);
    }
  }
}

function addOnce(seen: Set<string>, name: string, complaint: string): void {
  if (seen.has(name)) throw new Error(`${complaint}: ${name}`);
  seen.add(name);
}
