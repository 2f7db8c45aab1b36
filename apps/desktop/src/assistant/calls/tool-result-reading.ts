/** Reads what a tool answered, in whatever wrapping it came, far enough to tell whether two answers say the same. */
import { canonicalJson } from '@quenvarlis/connector-core/results/canonical-json';
import { hashText53 } from '@/domain/text-hash';
import { fieldsOf, isRecord, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { parseJson } from './loose-json';

/** The record that says what came of the call; undefined where there is none. */
export function unwrapToolResult(result: unknown): UnknownRecord | undefined {
  const record = typeof result === 'string' ? parseJson(result) : result;
  if (!isRecord(record)) return undefined;
  const { result: inner, structuredContent, data, message } = record;
  return (
    unwrapToolResult(inner) ??
    unwrapToolResult(structuredContent) ??
    (isRecord(data) ? unwrapToolResult(data) : undefined) ??
    (typeof message === 'string' ? unwrapToolResult(message) : undefined) ??
    record
  );
}

export function toolResultCode(result: unknown): string {
  const told = unwrapToolResult(result);
  if (told) return trimmedText(told['code']) || trimmedText(told['status']) || 'unknown';
  return typeof result === 'string' && result !== '' ? result.slice(0, 80) : 'unknown';
}

/** How far the work is, or which version of a thing the answer speaks of. */
export function resultProgressMarker(result: unknown): string | number | undefined {
  const told = fieldsOf(unwrapToolResult(result));
  for (const name of ['revision', 'percent', 'progress', 'observedRevision']) {
    const marker = told[name];
    const text = trimmedText(marker);
    if (typeof marker === 'number' || text !== '') return typeof marker === 'number' ? marker : text;
  }
  return undefined;
}

/** The same for results that say the same, whenever they came and however long they took. */
export function resultFingerprint(result: unknown): string {
  const text = canonicalJson(stripVolatileKeys(unwrapToolResult(result) ?? result));
  return `len=${text.length}:fnv=${hashText53(text).toString(36)}`;
}

const VOLATILE_KEYS = new Set(
  [
    'request_id',
    'correlation_id',
    'trace_id',
    'span_id',
    'timestamp',
    'elapsed',
    'elapsed_ms',
    'duration',
    'duration_ms',
    'latency',
    'latency_ms',
    'took',
    'took_ms',
    'attempt',
    'attempt_count',
    'retry_count',
  ].flatMap((name) => [name, name.replace('_', '')]),
);

function stripVolatileKeys(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(stripVolatileKeys);
  if (!isRecord(value)) return value;
  const names = Object.keys(value).filter((name) => !VOLATILE_KEYS.has(name.toLowerCase()));
  return Object.fromEntries(names.map((name) => [name, stripVolatileKeys(value[name])]));
}
