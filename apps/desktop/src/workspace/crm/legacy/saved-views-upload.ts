/** Sends the saved filters of older versions to the cloud, again only after they changed. */
import { accountText } from '@/foundation/account/account-record';
import { plainText } from '@/foundation/failures/technical-text';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/workspace/translate';
import { compactSavedCrmViewsState } from './merge-saved-views';
import { emptySavedCrmViewsState, latestOf, normalizeSavedCrmViewsState, type SavedCrmViewsState } from './saved-views';
import { assertSavedCrmViewsLimits } from './saved-views-limits';

export const SAVED_CRM_VIEWS_STORAGE_KEY = 'quenvarlis.crm.saved-views.v2';
const OLDER_KEYS = [SAVED_CRM_VIEWS_STORAGE_KEY, 'quenvarlis-crm-saved-views-v1', 'quenvarlis.crm.saved-views.v1'];
/** Says of what was sent last how many there were, and the time of the latest change. */
const uploaded = accountText({ key: 'quenvarlis.crm.saved-views.uploaded', read: (version) => version });

type Mutate = (name: string, args: Readonly<Record<string, unknown>>) => Promise<unknown>;

/** Uploads the account's old saved views, unless they were uploaded before. Never throws. */
export async function uploadLegacySavedCrmViews(userId: string, mutate: Mutate): Promise<void> {
  try {
    const savedCrmViews = compactSavedCrmViewsState(readLegacySavedCrmViews(userId));
    if (savedCrmViews.views.length === 0) return;
    const version = `${savedCrmViews.views.length}:${latestOf(savedCrmViews.views)}`;
    if (uploaded.get(userId) === version) return;
    assertSavedCrmViewsLimits(savedCrmViews);
    await mutate('userPreferences:importSavedCrmViews', { savedCrmViews, userId });
    uploaded.set(version, userId);
  } catch (failure) {
    const message = translateNow('crm.views.syncFailed', { error: plainText(failure) });
    reportError('crm.savedViews.upload', failure, { message });
  }
}

/** Reads the old saved views; empty when they can't be read. */
export function readLegacySavedCrmViews(userId: string): SavedCrmViewsState {
  const user = userId.trim();
  const ownKey = `${SAVED_CRM_VIEWS_STORAGE_KEY}:${encodeURIComponent(user || 'anonymous')}`;
  try {
    const texts = [ownKey, ...(user ? [] : OLDER_KEYS)].map((key) => localStorage.getItem(key));
    return normalizeSavedCrmViewsState(JSON.parse(texts.find((text) => text !== null) ?? 'null'));
  } catch {
    return emptySavedCrmViewsState();
  }
}
