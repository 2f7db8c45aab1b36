/** The console of the service's operators. The server decides what each of them may do. */
import type { ApiClient } from '../client';
import { path, type QueryFields, queryOf, withQuery } from './path';

/**
 * Each method only puts together an address and perhaps a body, and returns what the client's call
 * returns. Nothing is kept between calls. Bodies typed as plain objects are passed on unchecked,
 * so their fields must already bear the names the server expects.
 */
export function createAdminApi(client: ApiClient) {
  return {
    comparisonSuite: () => client.get('/v1/admin/model-comparisons/suite'),
    modelComparisons: (offset = 0) => client.get(path`/v1/admin/model-comparisons?offset=${offset}`),
    modelComparison: (id: string) => client.get(path`/v1/admin/model-comparisons/${id}`),
    startModelComparison: (body: object) => client.postJson('/v1/admin/model-comparisons', body),
    // The address already says which comparison is meant, so the body is an empty object.
    cancelModelComparison: (id: string) => client.postJson(path`/v1/admin/model-comparisons/${id}/cancel`, {}),

    // The filters are spread after the cursor, so a filter that is itself called cursor would
    // replace it. To read on, pass the same filters again with the new cursor, as nothing here
    // remembers them.
    feedback: (cursor?: string | null, filters: Readonly<Record<string, string | undefined>> = {}) =>
      client.get(`/v1/admin/feedback?${queryOf({ cursor, ...filters })}`),
    feedbackStats: () => client.get('/v1/admin/feedback/stats'),
    updateFeedback: (id: string, body: object) => client.patchJson(path`/v1/admin/feedback/${id}`, body),
    feedbackLog: (id: string) => client.get(path`/v1/admin/feedback/${id}/log`),
    // Fetched as a blob, unlike feedbackLog, which reads the address without the last segment
    // through the ordinary get.
    feedbackLogFile: (id: string) => client.getBlob(path`/v1/admin/feedback/${id}/log/file`),
    feedbackImage: (id: string, imageId: string) => client.getBlob(path`/v1/admin/feedback/${id}/images/${imageId}`),

    // The flag is handed over as the text "true" or as undefined, never as "false".
    overview: (month?: string, includeInternal = false) =>
      client.get(withQuery('/v1/admin/overview', { month, include_internal: includeInternal ? 'true' : undefined })),
    assistantTurns: (days = 7) => client.get(path`/v1/admin/assistant-turns?days=${days}`),
    attention: () => client.get('/v1/admin/attention'),

    // The argument defaults to an empty object, so a call without one works. This address gets the
    // number 1 for a refresh, while the balance and the campaign emails get the text "true"; keep
    // them apart when sharing code.
    modelRoutes: ({ refresh = false }: { readonly refresh?: boolean } = {}) =>
      client.get(withQuery('/v1/admin/model-routes', { refresh: refresh ? 1 : undefined })),
    setModelRoute: (body: object) => client.postJson('/v1/admin/model-routes', body),
    // The engine goes into the body, not into the address.
    resetModelRoute: (engine: string) => client.postJson('/v1/admin/model-routes/reset', { engine }),

    capability: () => client.get('/v1/admin/capability'),
    /** Begins the admin mode. It holds once the operator has typed the code, which `verifyMode` hands over. */
    startMode: () => client.postJson('/v1/admin/mode/start', {}),
    verifyMode: (code: string) => client.postJson('/v1/admin/mode/verify', { code }),
    stopMode: () => client.postJson('/v1/admin/mode/stop', {}),

    // Without a segment the word "all" is sent, so the server gets an explicit value in either
    // case.
    analyticsSummary: (from: string, to: string, segment = 'all') =>
      client.get(path`/v1/admin/analytics/summary?from=${from}&to=${to}&segment=${segment}`),
    analyticsUsers: (filters: QueryFields = {}) => client.get(withQuery('/v1/admin/analytics/users', filters)),
    analyticsRecent: (period: string) => client.get(path`/v1/admin/analytics/recent?period=${period}`),
    analyticsGrowth: () => client.get('/v1/admin/analytics/growth'),
    // Pages through the sign-ups. The range and the limit are part of each page's address, so a
    // caller must repeat the same ones along with the cursor.
    analyticsSignups: (from: string, to: string, cursor?: string | null, limit = 25) => {
      const page = path`/v1/admin/analytics/signups?from=${from}&to=${to}&limit=${limit}`;
      // The first part already has its question mark, so the cursor is joined on with an
      // ampersand. Null, undefined and an empty cursor all ask for the first page.
      return client.get(cursor ? page + path`&cursor=${cursor}` : page);
    },
    analyticsNow: () => client.get('/v1/admin/analytics/now'),
    accountTracks: (userId: string, days = 7) =>
      client.get(path`/v1/admin/analytics/users/${userId}/tracks?days=${days}`),
    analyticsUser: (userId: string) => client.get(path`/v1/admin/analytics/users/${userId}`),
    // The user is part of the path, and the filters follow as the query. The path is filled in
    // first because withQuery takes a finished address.
    analyticsUserUses: (userId: string, filters: QueryFields = {}) =>
      client.get(withQuery(path`/v1/admin/analytics/users/${userId}/uses`, filters)),

    accountFlags: (accountId: string) => client.get(path`/v1/admin/accounts/${accountId}/flags`),
    // Writes to the address that accountFlags reads; only the HTTP method differs.
    setAccountFlags: (accountId: string, body: object) =>
      client.postJson(path`/v1/admin/accounts/${accountId}/flags`, body),
    lookupAccount: (email: string) => client.get(path`/v1/admin/accounts/lookup?email=${email}`),

    economy: (month: string) => client.get(path`/v1/admin/economy?month=${month}`),
    // Saving names no id in the address, so whatever identifies the cost has to be in the body.
    // Deleting takes the id in the address instead.
    saveEconomyFixedCost: (body: object) => client.postJson('/v1/admin/economy/fixed-costs', body),
    deleteEconomyFixedCost: (id: string) => client.delete(path`/v1/admin/economy/fixed-costs/${id}`),
    saveEconomySettings: (body: object) => client.postJson('/v1/admin/economy/settings', body),
    providerCosts: (month: string) => client.get(path`/v1/admin/provider-costs?month=${month}`),
    accountProviderCosts: (accountId: string, month: string) =>
      client.get(path`/v1/admin/provider-costs/accounts/${accountId}?month=${month}`),
    /** The operator's balance with the service that recognises speech. */
    sonioxBalance: (refresh = false) =>
      client.get(withQuery('/v1/admin/provider-balance/soniox', { refresh: refresh ? 'true' : undefined })),
    saveSonioxTopup: (body: object) => client.postJson('/v1/admin/provider-balance/soniox/topup', body),

    campaigns: () => client.get('/v1/admin/campaigns'),
    // A refresh has to be asked for; by default the parameter is undefined.
    campaignEmails: (refresh = false) =>
      client.get(withQuery('/v1/admin/campaigns/emails', { refresh: refresh ? 'true' : undefined })),
  };
}
