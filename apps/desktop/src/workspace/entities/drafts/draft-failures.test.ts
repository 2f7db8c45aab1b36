import { expect, test } from 'vitest';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { EntityConflictError } from './draft-failures';

test('wherever a conflict is shown, the person reads both texts', () => {
  const [server, desired] = ['Ring Eva. '.repeat(12), 'Ask for the keys. '.repeat(8)];
  const message = personFacingMessage(new EntityConflictError({ body: { base: '', server, desired } }));
  expect(message).toContain(server);
  expect(message).toContain(desired);
});
