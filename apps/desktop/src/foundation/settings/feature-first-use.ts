/** Counts, once for each account, that somebody used a feature for the first time. */
import { textsOf } from '@/domain/unknown-value';
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { accountRecord } from '@/foundation/account/account-record';
import { reportError } from '@/foundation/failures/report-error';

const usedFeatures = accountRecord({
  key: 'quenvarlis-first-use:v1',
  read: (stored): readonly string[] => textsOf(stored),
  onFailure: (step, failure) => reportError(`feature-first-use.${step}`, failure),
});

/** True when it was the first time. */
export function markFeatureFirstUse(feature: string): boolean {
  const used = usedFeatures.get();
  if (getAccountLocalOwner() === null || used.includes(feature)) return false;
  usedFeatures.set([...used, feature]);
  void countFirstUse(feature);
  return true;
}

/** A note begins without the connection that counts are reported over. */
async function countFirstUse(feature: string): Promise<void> {
  const { countUsageEvent } = await import('@/foundation/cloud/product-analytics');
  countUsageEvent('feature_first_use', feature);
}
