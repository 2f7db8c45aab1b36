/**
 * The engine's statistics as plain records. A connection that can't be asked counts as one that has answered nothing,
 * so that whoever gathers always gets an answer.
 */
import { type Connection, connections } from './page-media';

export interface Stat {
  /** Among all connections; the engine's own ids are only told apart within one. */
  readonly key: string;
  readonly fields: Readonly<Record<string, unknown>>;
}

export async function readStats(): Promise<readonly Stat[]> {
  return (await Promise.all(connections.map(statsOf))).flat();
}

async function statsOf({ pc, id }: Connection): Promise<readonly Stat[]> {
  try {
    const stats: Stat[] = [];
    (await pc.getStats()).forEach((fields: Stat['fields'], name) => stats.push({ key: `${id} ${name}`, fields }));
    return stats;
  } catch {
    return [];
  }
}

export const isMedia = ({ fields }: Stat, type: string, kind: 'audio' | 'video') =>
  fields['type'] === type && fields['kind'] === kind;

export function numberIn({ fields }: Stat, name: string): number | undefined {
  const value = fields[name];
  return typeof value === 'number' ? value : undefined;
}

export function wordIn({ fields }: Stat, name: string): string {
  const value = fields[name];
  return typeof value === 'string' ? value : '';
}
