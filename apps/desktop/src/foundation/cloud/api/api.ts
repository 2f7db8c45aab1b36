/**
 * The REST API as the app's features call it: `api.translate.translate(…)`. Each call carries the token of the moment, is
 * written into the activity log, and gets a second attempt once a refused token was renewed.
 */
import {
  type ApiClientOptions,
  type RequestHook,
  createAdminApi,
  createAiEditApi,
  createApiClient,
  createAssistantApi,
  createConnectorTranscribeApi,
  createDictateApi,
  createDocumentJobsApi,
  createDocumentsApi,
  createGrammarApi,
  createHistoryApi,
  createLiveApi,
  createOcrApi,
  createReaderApi,
  createTranscribeApi,
  createTranslateApi,
  createTtsApi,
  createUsageApi,
} from '@quenvarlis/api-client';
import { reportError } from '@/foundation/failures/report-error';
import '@/foundation/failures/server-codes';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import {
  accountApiBaseUrl,
  functionalBaseUrl,
  hostOf,
  isLocalOnlyApi,
  isLoopbackApiUrl,
  isSplitAccountRouting,
  requireApiUrl,
} from './api-routing';
import { apiClientIdentifier } from './app-version';
import { logRestCall } from './call-log';
import { createAuthRetryHook, createRejectionGate } from './cloud-auth-retry';
import { LOCAL_BACKEND_AUTH_TOKEN } from './local-auth';
import { forceSessionRefresh, logRenewalFailure } from './session-renewal';
import { apiSessionToken, currentAdminToken, currentApiTokenOwner, subscribeApiTokenChange } from './session-token';

const rejectionGate = createRejectionGate((failure, token) => {
  if (token) reportError('api.session', failure, { source: 'network', actionId: 'sign-in-again' });
});

const signInRetry = createAuthRetryHook({
  isLocalApi: isLocalOnlyApi,
  getToken: apiSessionToken,
  subscribeTokenChange: subscribeApiTokenChange,
  forceRefresh: forceSessionRefresh,
  rejectionGate,
  onRefreshError: (failure) => logRenewalFailure('Session renewal failed', failure, 'api.session'),
});

/** `baseUrl` and the build's setting for it are those of the client. */
function requestHook(...address: Parameters<typeof requireApiUrl>): RequestHook {
  return (request) =>
    logRestCall(request, async () => {
      requireApiUrl(...address);
      const owner = currentApiTokenOwner();
      return signInRetry(() => {
        // The new token may be that of the next person, who didn't ask for this.
        if (owner !== null) requireOwner(owner);
        return request.run();
      });
    });
}

function requireOwner(owner: string | null): void {
  if (currentApiTokenOwner() !== owner) throw new Error('DICTATION_ACCOUNT_CHANGED');
}

/** The token that a live stream has to present. */
export function restAuthTokenFor(token: string | undefined): string | undefined {
  return isLocalOnlyApi ? LOCAL_BACKEND_AUTH_TOKEN : token;
}

const common: ApiClientOptions = {
  baseUrl: functionalBaseUrl,
  tokenProvider: () => restAuthTokenFor(apiSessionToken()),
  requestHook: requestHook(functionalBaseUrl, 'VITE_API_URL'),
  localeProvider: () => useSettingsStore.getState().uiLanguage,
  clientProvider: apiClientIdentifier,
};

const functionalClient = createApiClient({ ...common, adminTokenProvider: () => currentAdminToken() });
const accountClient = isSplitAccountRouting
  ? createApiClient({
      ...common,
      baseUrl: accountApiBaseUrl,
      requestHook: requestHook(accountApiBaseUrl, 'VITE_ACCOUNT_API_URL'),
    })
  : functionalClient;

/** A host may put its own operation in the place of one of these, for the whole page. */
export const api = {
  admin: createAdminApi(functionalClient),
  aiEdit: createAiEditApi(functionalClient),
  assistant: createAssistantApi(functionalClient),
  connectorTranscribe: createConnectorTranscribeApi(functionalClient),
  dictate: createDictateApi(functionalClient),
  documentJobs: createDocumentJobsApi(functionalClient),
  documents: createDocumentsApi(functionalClient),
  grammar: createGrammarApi(functionalClient),
  history: createHistoryApi(functionalClient),
  live: createLiveApi(functionalClient),
  ocr: createOcrApi(functionalClient),
  reader: createReaderApi(functionalClient),
  transcribe: createTranscribeApi(functionalClient),
  translate: createTranslateApi(functionalClient),
  tts: createTtsApi(functionalClient),
  usage: createUsageApi(functionalClient),
};

// What began under one account never goes out with another's token.

export function createAccountBoundCaptureApis(owner: string | null) {
  const client = accountBoundClient(owner);
  return { dictate: createDictateApi(client), transcribe: createTranscribeApi(client) };
}

export function accountBoundHistoryApi(owner: string | null) {
  return createHistoryApi(accountBoundClient(owner));
}

export function accountBoundTtsApi(owner: string | null) {
  return createTtsApi(accountBoundClient(owner));
}

function accountBoundClient(owner: string | null) {
  return createApiClient({
    ...common,
    tokenProvider() {
      requireOwner(owner);
      return restAuthTokenFor(apiSessionToken());
    },
  });
}

/** How to ask for a stored recording's address at the host that keeps it; null for a host that isn't ours. */
export function transcriptAudioUrlResolver(host: string): ReturnType<typeof createTranscribeApi>['audioUrl'] | null {
  if (host === hostOf(functionalBaseUrl)) return api.transcribe.audioUrl;
  return host === hostOf(accountApiBaseUrl) ? createTranscribeApi(accountClient).audioUrl : null;
}

const PING_PAUSE_MS = 20_000;
let lastPing = -Infinity;

/** Wakes the line to the server ahead of a call that has to be quick. */
export function pingApiHealth(now = Date.now()): void {
  if (!functionalBaseUrl || isLoopbackApiUrl(functionalBaseUrl) || now - lastPing < PING_PAUSE_MS) return;
  lastPing = now;
  fetch(`${functionalBaseUrl}/health`, { cache: 'no-store' }).catch(() => undefined);
}
