/** Makes a flow. The request's id goes with it: whoever asks again, because an answer was lost, gets the flow that is there. */
import { fieldsOf } from '@quenvarlis/api-client';
import type { RequestedInput } from '../entities/action-calls';
import type { BackendEntities } from '../entities/backend-entities';
import { recordsOf } from '../entities/entity-rows';
import { backendRequestId } from './duplicate-card';

export async function createFlow(
  { crm }: Pick<BackendEntities, 'crm'>,
  { request_id: request, ...input }: RequestedInput<'flows.create'>,
) {
  const { requestId = request && backendRequestId('new-flow', request) } = input;
  const written = fieldsOf(await crm.createFlow({ ...input, requestId }));
  if (!requestId) return written;
  const find = (answer: unknown) =>
    recordsOf(fieldsOf(answer)['flows']).find((flow) => flow['creationRequestId'] === requestId);
  // The backend only tells what a call changed, and a repeated one changes nothing.
  const flow = find(written) ?? find(await crm.snapshot().catch(() => undefined));
  return flow ? { ...written, flows: [flow] } : written;
}
