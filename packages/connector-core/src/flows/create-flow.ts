/** Makes a flow. The request's id goes with it: whoever asks again, because an answer was lost, gets the flow that is there. */
import { fieldsOf } from '@quenvarlis/api-client';
import type { RequestedInput } from '../entities/action-calls';
import type { BackendEntities } from '../entities/backend-entities';
import { backendRequestId, findMade } from './duplicate-card';

export async function createFlow(
  { crm }: Pick<BackendEntities, 'crm'>,
  { request_id: request, ...input }: RequestedInput<'flows.create'>,
) {
  const { requestId = request && backendRequestId('new-flow', request) } = input;
  const written = fieldsOf(await crm.createFlow({ ...input, requestId }));
  if (!requestId) return written;
  const flow = await findMade({ crm }, written, 'flows', (made) => made['creationRequestId'] === requestId);
  return flow ? { ...written, flows: [flow] } : written;
}
