/**
 * The one way in which flows and cards are changed on the backend: what it answers is shown at once, together with the end of
 * `saving`.
 */
import { followAccount } from '@/foundation/account/account-action';
import type { CrmWriteResult } from '../crm-answers';
import { applyCrmWriteResult } from './answers';
import { crmErrorText } from './crm-error-text';
import type { CrmFields, CrmPorts } from './crm-state';

/** Some writes answer more than the result. */
type Reply = CrmWriteResult | { readonly result: CrmWriteResult };

export interface CrmWrites {
  /**
   * Gives the backend's answer. `also` says what else it changes, seen from the store as the answer leaves it. After a change of
   * account nothing is shown. A failure stands in `error` and goes on to the caller.
   */
  write<Answer extends Reply>(
    send: () => Promise<Answer>,
    also?: (state: CrmFields, answer: Answer) => Partial<CrmFields>,
  ): Promise<Answer>;
  /** What a result changes; when the backend has more to say than fits into it, the rest is asked for. */
  shown(result: CrmWriteResult): Partial<CrmFields>;
}

/** `loadRest` asks the backend for changes that no answer has brought yet. */
export function crmWrites({ get, set }: CrmPorts, loadRest: () => unknown): CrmWrites {
  const shown = (result: CrmWriteResult): Partial<CrmFields> => {
    if (result.kind === 'receipt' && result.changed.hasMore) queueMicrotask(loadRest);
    return applyCrmWriteResult(get(), result);
  };

  return {
    shown,
    async write(send, also = () => ({})) {
      const isOurs = followAccount();
      set({ saving: true, error: null });
      try {
        const answer = await send();
        if (isOurs()) {
          const changed = shown('result' in answer ? answer.result : answer);
          set({ ...changed, saving: false, ...also({ ...get(), ...changed }, answer) });
        }
        return answer;
      } catch (failure) {
        if (isOurs()) set({ saving: false, error: crmErrorText(failure) });
        throw failure;
      }
    },
  };
}
