/** Results too long for an engine that only writes text: it gets their beginning, and reads on with a tool. */
import { numberFrom, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { wholeCharacters } from '@/domain/whole-characters';
import { READ_CLIPPED_RESULT_TOOL } from '../activity/tool-names';
import type { AgentTool } from '../calls/agent-types';
import { functionTool } from '../tools/function-tool';

export const TOOL_RESULT_CLIP_CHARS = 30_000;
const CLIPPED_WINDOW_MAX_CHARS = 28_000;

export interface ClippedResults {
  /** As the engine reads it. The same text is clipped once, however often it is told. */
  readonly clip: (whole: string) => { readonly text: string; readonly isPart: boolean };
  readonly reader: AgentTool;
}

export function createClippedResults(): ClippedResults {
  const kept: string[] = [];
  return {
    clip(whole) {
      if (whole.length <= TOOL_RESULT_CLIP_CHARS) return { text: whole, isPart: false };
      if (!kept.includes(whole)) kept.push(whole);
      const id = idOf(kept.indexOf(whole));
      const shown = wholeCharacters(whole.slice(0, TOOL_RESULT_CLIP_CHARS));
      const next = JSON.stringify({ id, offset: shown.length });
      const notice = `[tool result clipped: showing ${shown.length} of ${whole.length} chars. Call ${READ_CLIPPED_RESULT_TOOL} with ${next} to read on.]`;
      return { text: `${shown}\n${notice}`, isPart: true };
    },
    reader: {
      schema: functionTool(
        READ_CLIPPED_RESULT_TOOL,
        `Read a clipped tool result window: ${JSON.stringify({ id: 'toolresult-N', offset: 0, limit: CLIPPED_WINDOW_MAX_CHARS })}. Use the id from a [tool result clipped] notice; nextOffset null means done.`,
        {
          type: 'object',
          properties: { id: { type: 'string' }, offset: { type: 'number' }, limit: { type: 'number' } },
        },
      ),
      execute(args) {
        const id = trimmedText(args['id']);
        const whole = kept.find((_, index) => idOf(index) === id);
        if (whole === undefined) throw new Error(`Unknown clipped result id: ${id || '(empty)'}.`);
        const offset = Math.max(0, wholeNumber(args, 'offset', 0));
        const limit = wholeNumber(args, 'limit', CLIPPED_WINDOW_MAX_CHARS);
        const most = Math.min(CLIPPED_WINDOW_MAX_CHARS, Math.max(1, limit));
        return JSON.stringify(windowOf({ id, whole, offset }, most));
      },
    },
  };
}

const idOf = (index: number) => `toolresult-${index + 1}`;

function wholeNumber(args: UnknownRecord, name: string, fallback: number): number {
  return Math.floor(numberFrom(args[name]) ?? fallback);
}

interface KeptResult {
  readonly id: string;
  readonly whole: string;
  readonly offset: number;
}

/** The part of a long result from `offset` on, as much as fits: some characters take more room in JSON. */
function windowOf({ id, whole, offset }: KeptResult, limit: number): object {
  const piece = whole.slice(offset, offset + limit);
  const text = wholeCharacters(piece) || piece;
  const end = offset + text.length;
  const result = { id, offset, nextOffset: end < whole.length ? end : null, totalChars: whole.length, text };
  const size = JSON.stringify({ ok: true, result }).length;
  if (size <= TOOL_RESULT_CLIP_CHARS || text.length <= 1) return result;
  return windowOf({ id, whole, offset }, Math.max(1, Math.floor((text.length * TOOL_RESULT_CLIP_CHARS) / size)));
}
