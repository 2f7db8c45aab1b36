/**
 * Reads values of unknown shape: what comes from storage, from a server, from the desktop host or from another version
 * of the app. A value that doesn't fit gives the fallback, and nothing here throws.
 */

export type UnknownRecord = Readonly<Record<string, unknown>>;

/** The fields of a record; anything else has none. */
export function fieldsOf(value: unknown): UnknownRecord {
  return isRecord(value) ? value : {};
}

/** True for every object but a list. */
export function isRecord(value: unknown): value is UnknownRecord {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** The record that a text holds as JSON, if it holds one. */
export function parseRecord(text: string): UnknownRecord | undefined {
  if (!/^\s*\{/.test(text)) return undefined;
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

export function oneOf<const T>(allowed: readonly T[], value: unknown, fallback: T): T {
  return allowed.find((item) => item === value) ?? fallback;
}

export function booleanOr(value: unknown, fallback: boolean): boolean {
  return typeof value === 'boolean' ? value : fallback;
}

export function nonEmptyTextOr(value: unknown, fallback: string): string {
  return typeof value === 'string' && value !== '' ? value : fallback;
}

export function textOrNull(value: unknown): string | null {
  return typeof value === 'string' ? value : null;
}

export function trimmedText(value: unknown): string {
  return typeof value === 'string' ? value.trim() : '';
}

/** The items of a list; anything else has none. */
export function listOf(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}

/** The texts of a list, without whatever else stands in it. */
export function textsOf(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((item) => typeof item === 'string') : [];
}

export function finiteNumber(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined;
}

/** A finite number, also from a text such as "1.5". */
export function numberFrom(value: unknown): number | undefined {
  return finiteNumber(typeof value === 'string' && value.trim() !== '' ? Number(value) : value);
}

/** The bytes of a file, however a host hands them over. */
export function bytesFrom(value: unknown): Uint8Array<ArrayBuffer> | null {
  if (value instanceof ArrayBuffer) return new Uint8Array(value);
  return value instanceof Uint8Array ? (value as Uint8Array<ArrayBuffer>) : null;
}

/** The value and what caused it, at most five in all, because a chain of causes may run in a circle. */
export function causeChain(failure: unknown): unknown[] {
  const chain = [failure];
  while (chain.length < 5) {
    const last = chain.at(-1);
    const { cause } = fieldsOf(last);
    if (cause == null || cause === last) break;
    chain.push(cause);
  }
  return chain;
}
