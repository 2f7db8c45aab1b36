/**
 * Our own texts name actions by their ids, as the app's assistant knows them. Programs outside the app know each by its tool. No text of
 * a person's may come through here: it can hold the same words.
 */
import { actionBindingForId, type CatalogEntry } from '@quenvarlis/action-registry';

/** Actions that such programs aren't offered keep their ids. */
export function withToolNames(text: string): string {
  return text.replace(/\b[a-z_]+\.[a-z_]+\b/g, (id) => {
    const action = actionBindingForId(id)?.action;
    return action?.surfaces.includes('mcp') ? action.toolName : id;
  });
}

const described = new WeakMap<CatalogEntry, CatalogEntry>();

/** The action as such a program is told of it, also where its input is refused. The same record each time. */
export function asTool(action: CatalogEntry): CatalogEntry {
  const known = described.get(action);
  if (known) return known;
  const tool = {
    ...action,
    id: action.toolName,
    description: withToolNames(action.description),
    // Only descriptions hold ids.
    inputSchema: JSON.parse(withToolNames(JSON.stringify(action.inputSchema))) as CatalogEntry['inputSchema'],
  };
  described.set(action, tool);
  return tool;
}
