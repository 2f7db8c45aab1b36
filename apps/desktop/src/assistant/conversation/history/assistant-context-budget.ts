/** Tells from the failure of a request what the service couldn't take of it, so that the turn can go on with less. */
import { ApiError } from '@quenvarlis/api-client';
import { messageOf } from '@quenvarlis/connector-core/results/connector-errors';
import { causeChain } from '@/domain/unknown-value';

const TOO_LONG = [
  'context length',
  'context window',
  'too many tokens',
  'maximum context',
  'prompt is too long',
  'token limit',
];

/** Whether a request was too long for the model, in the words of any service. */
export function isContextLengthError(failure: unknown): boolean {
  const message = messageOf(failure).toLowerCase();
  return TOO_LONG.some((words) => message.includes(words));
}

export const isContextExhaustedError = (failure: unknown) => isRefusedWith(failure, 'context_exhausted');
/** The model can't see. */
export const isVisionUnsupportedError = (failure: unknown) => isRefusedWith(failure, 'vision_not_supported');
export const isImageBudgetUnverifiableError = (failure: unknown) => isRefusedWith(failure, 'image_budget_unverifiable');

function isRefusedWith(failure: unknown, reason: string): boolean {
  return failure instanceof ApiError && failure.status === 422 && failure.message.includes(reason);
}

/** Whether the model's service refused the request, most often for one of its pictures. */
export function isRequestRejectedError(failure: unknown): boolean {
  return causeChain(failure).some((link) => link instanceof ApiError && link.code === 'assistant_request_rejected');
}
