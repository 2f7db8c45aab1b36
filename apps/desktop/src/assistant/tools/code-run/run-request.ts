/** What a run of code may be given, and how it can end. */
import { fieldsOf, listOf } from '@/domain/unknown-value';
import type { NamedBytes } from '../../attachments/attachment-kind';

export interface CodeRunLimits {
  readonly timeoutMs: number;
  readonly memoryBytes: number;
  readonly maxOutputBytes: number;
}

export interface CodeRun {
  readonly code: string;
  readonly files: readonly NamedBytes[];
  readonly limits: CodeRunLimits;
}

export interface CodeRunRequest {
  readonly code: string;
  readonly files: readonly NamedBytes[];
  readonly limits?: Partial<CodeRunLimits>;
  readonly signal?: AbortSignal | undefined;
}

/** A refusal is for the model: it can change its code, and try again. */
export type CodeRunResult = (
  | { readonly ok: true; readonly resultJson: string | null; readonly files: readonly NamedBytes[] }
  | { readonly ok: false; readonly cause: CodeRunCause; readonly message: string }
) & { readonly stdout: string; readonly durationMs: number };

export type CodeRunCause = 'input_limit' | 'timeout' | 'memory_limit' | 'output_limit' | 'exception';

const CODE_CHARACTERS = 100_000;
const INPUT_FILES = 8;
const INPUT_BYTES = 2_097_152;

const LIMITS: Readonly<Record<keyof CodeRunLimits, { readonly usual: number; readonly most: number }>> = {
  timeoutMs: { usual: 10_000, most: 60_000 },
  memoryBytes: { usual: 16_777_216, most: 67_108_864 },
  maxOutputBytes: { usual: 1_048_576, most: 4_194_304 },
};

export const LIMIT_NAMES = Object.keys(LIMITS) as readonly (keyof CodeRunLimits)[];

type Validated =
  | ({ readonly ok: true } & CodeRun)
  | { readonly ok: false; readonly cause: 'input_limit'; readonly message: string };

export function validateCodeRun(request: unknown): Validated {
  const { code, files, limits: given } = fieldsOf(request);
  const asked = fieldsOf(given);
  const limits = Object.fromEntries(LIMIT_NAMES.map((name) => [name, asked[name] ?? LIMITS[name].usual]));
  const message = faultInCode(code) ?? faultInFiles(files) ?? faultInLimits(limits);
  if (message !== undefined) return { ok: false, cause: 'input_limit', message };
  return { ok: true, ...({ code, files, limits } as unknown as CodeRun) };
}

function faultInCode(code: unknown): string | undefined {
  if (typeof code !== 'string' || code.trim() === '') return 'code.run needs non-empty JavaScript code.';
  if (code.length <= CODE_CHARACTERS) return undefined;
  return `code.run code exceeds ${CODE_CHARACTERS} characters (${code.length}).`;
}

function faultInFiles(files: unknown): string | undefined {
  if (!Array.isArray(files)) return 'code.run files must be an array.';
  if (files.length > INPUT_FILES) return `code.run accepts at most ${INPUT_FILES} input files (${files.length}).`;
  let total = 0;
  for (const file of listOf(files)) {
    const { name, bytes } = fieldsOf(file);
    if (typeof name !== 'string' || !(bytes instanceof Uint8Array)) return 'code.run files must carry {name, bytes}.';
    total += bytes.length;
  }
  return total > INPUT_BYTES ? `code.run input files exceed ${INPUT_BYTES} bytes total (${total}).` : undefined;
}

function faultInLimits(limits: Readonly<Record<string, unknown>>): string | undefined {
  const wrong = LIMIT_NAMES.find((name) => {
    const value = limits[name];
    return typeof value !== 'number' || !(value >= 1 && value <= LIMITS[name].most);
  });
  return wrong && `code.run ${wrong} must be within 1..${LIMITS[wrong].most}.`;
}
