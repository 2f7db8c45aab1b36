/** How a tool of the assistant's own says no. The model reads the error, so it says what to do instead. */
import type { ToolRefusal } from './turn-types';

/** `more` are further fields for the model, such as the names that are right. */
export function refused(
  code: string,
  error: string,
  hint?: string,
  more?: Readonly<Record<string, unknown>>,
): ToolRefusal {
  return { status: 'rejected', code, error, ...(hint !== undefined && { hint }), ...more };
}

export function isRefusal(value: object): value is ToolRefusal {
  return 'status' in value && value.status === 'rejected';
}
