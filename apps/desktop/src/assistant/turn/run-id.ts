/** Names a run that belongs to another one, such as a turn that it started. */
import { randomId } from '@quenvarlis/api-client';

const LONGEST_RUN_ID = 80;

export function derivedRunId(base: string): string {
  const end = `:sub-${randomId().replaceAll('-', '').slice(0, 12)}`;
  return base.slice(0, LONGEST_RUN_ID - end.length) + end;
}
