/** Results too long for an engine that only writes text: it gets their beginning, and reads on with a tool. */
import { numberFrom, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { wholeCharacters } from '@/domain/whole-characters';
import { READ_CLIPPED_RESULT_TOOL } from '../activity/tool-names';

export const TOOL_RESULT_CLIP_CHARS = 30_000;
const CLIPPED_WINDOW_MAX_CHARS = 28_000;

/** A tool as such an engine knows it: with one line about it. */
export interface ProtocolTool {
  readonly name: string;
  readonly usage: string;
  readonly execute: (args: UnknownRecord) => unknown;
}

export interface ClippedResults {
  /** As the engine reads it. */
  readonly clip: (value: unknown) => string;
  readonly reader: ProtocolTool;
}

export function createClippedResults(): ClippedResults {
  const kept = new Map<string, string>();
  return {
    clip(value) {
      const whole = typeof value === 'string' ? value : JSON.stringify(value);
      if (whole.length <= TOOL_RESULT_CLIP_CHARS) return whole;
      const id = `toolresult-${kept.size + 1}`;
      kept.set(id, whole);
      const shown = wholeCharacters(whole.slice(0, TOOL_RESULT_CLIP_CHARS));
      const next = JSON.stringify({ id, offset: shown.length });
      return `${shown}\n[tool result clipped: showing ${shown.length} of ${whole.length} chars. Call ${READ_CLIPPED_RESULT_TOOL} with ${next} to read on.]`;
    },
    reader: {
      name: READ_CLIPPED_RESULT_TOOL,
      usage: `Read a clipped tool result window: ${JSON.stringify({ id: 'toolresult-N', offset: 0, limit: CLIPPED_WINDOW_MAX_CHARS })}. Use the id from a [tool result clipped] notice; nextOffset null means done.`,
      execute(args) {
        const id = trimmedText(args['id']);
        const whole = kept.get(id);
        if (whole === undefined) throw new Error(`Unknown clipped result id: ${id || '(empty)'}.`);
        const offset = Math.max(0, wholeNumber(args, 'offset', 0));
        const limit = wholeNumber(args, 'limit', CLIPPED_WINDOW_MAX_CHARS);
        return windowOf({ id, whole, offset }, Math.min(CLIPPED_WINDOW_MAX_CHARS, Math.max(1, limit)));
      },
    },
  };
}

function wholeNumber(args: UnknownRecord, name: string, fallback: number): number {
  const number = numberFrom(args[name] ?? fallback);
  if (number === undefined) throw new Error(`${READ_CLIPPED_RESULT_TOOL} needs a numeric ${name}.`);
  return Math.floor(number);
}

interface KeptResult {
  readonly id: string;
  readonly whole: string;
  readonly offset: number;
}

/** As much as fits: some characters take more room in JSON. */
function windowOf({ id, whole, offset }: KeptResult, limit: number): object {
  const piece = whole.slice(offset, offset + limit);
  const text = wholeCharacters(piece) || piece;
  const end = offset + text.length;
  const result = { id, offset, nextOffset: end < whole.length ? end : null, totalChars: whole.length, text };
  const size = JSON.stringify({ ok: true, result }).length;
  if (size <= TOOL_RESULT_CLIP_CHARS || text.length <= 1) return result;
  return windowOf({ id, whole, offset }, Math.max(1, Math.floor((text.length * TOOL_RESULT_CLIP_CHARS) / size)));
}
