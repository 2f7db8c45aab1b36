/** How a tool of the assistant's own says no. The model reads the error, so it says what to do instead. */
import type { ToolRefusal } from './turn-types';

export function refused(code: string, error: string): ToolRefusal {
  return { status: 'rejected', code, error };
}

export function isRefusal(value: object): value is ToolRefusal {
  return 'status' in value && value.status === 'rejected';
}
