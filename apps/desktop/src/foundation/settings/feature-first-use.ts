/** Counts, once for each account, that somebody used a feature for the first time. */
import { textsOf } from '@/domain/unknown-value';
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { countUsageEvent } from '@/foundation/cloud/product-analytics';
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
  countUsageEvent('feature_first_use', feature);
  return true;
}

function usedFeatures(key: string): string[] {
  try {
    return textsOf(JSON.parse(localStorage.getItem(key) ?? '[]'));
  } catch (failure) {
    reportError('feature-first-use.load', failure);
    return [];
  }
}
