/** Counts, once for each account, that somebody used a feature for the first time. */
import { textsOf } from '@/domain/unknown-value';
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { reportError } from '@/foundation/failures/report-error';

/** True when it was the first time. */
export function markFeatureFirstUse(feature: string): boolean {
  const owner = getAccountLocalOwner();
  if (owner === null) return false;
  const key = `quenvarlis-first-use:v1:${encodeURIComponent(owner)}`;
  const used = usedFeatures(key);
  if (used.includes(feature)) return false;
  try {
    localStorage.setItem(key, JSON.stringify([...used, feature]));
  } catch (failure) {
    reportError('feature-first-use.save', failure);
  }
  void countFirstUse(feature);
  return true;
}

/** A note begins without the connection that counts are reported over. */
async function countFirstUse(feature: string): Promise<void> {
  const { countUsageEvent } = await import('@/foundation/cloud/product-analytics');
  countUsageEvent('feature_first_use', feature);
}

function usedFeatures(key: string): string[] {
  try {
    return textsOf(JSON.parse(localStorage.getItem(key) ?? '[]'));
  } catch (failure) {
    reportError('feature-first-use.load', failure);
    return [];
  }
}
