/**
 * Where the REST API is. A developer may run its features on this machine, while accounts stay in the cloud. The source
 * knows no server: an address that the build doesn't set is empty, and nothing may be sent there, because browsers would
 * take the page's own origin for it.
 */
import { LOCAL_BACKEND_URL, isByokApiMode } from './local-backend';

interface ApiAddresses {
  readonly api?: string | undefined;
  readonly accountApi?: string | undefined;
  /** Replaces both where the person chose their own backend. */
  readonly localBackend?: string | undefined;
}

export function resolveApiBaseUrls({ api, accountApi, localBackend }: ApiAddresses) {
  const functionalBaseUrl = baseUrl(localBackend ?? api);
  const splitAccountRouting = localBackend === undefined && isLoopbackApiUrl(functionalBaseUrl);
  if (!splitAccountRouting) return { functionalBaseUrl, accountBaseUrl: functionalBaseUrl, splitAccountRouting };
  const account = baseUrl(accountApi);
  return { functionalBaseUrl, accountBaseUrl: isLoopbackApiUrl(account) ? '' : account, splitAccountRouting };
}

function baseUrl(setting = ''): string {
  return setting.trim().replace(/\/$/, '');
}

export function isLoopbackApiUrl(url: string): boolean {
  return /\/\/(127\.0\.0\.1|localhost)(:\d+)?(\/|$)/.test(url);
}

export const {
  functionalBaseUrl,
  accountBaseUrl: accountApiBaseUrl,
  splitAccountRouting: isSplitAccountRouting,
} = resolveApiBaseUrls({
  api: import.meta.env.VITE_API_URL,
  accountApi: import.meta.env.VITE_ACCOUNT_API_URL,
  localBackend: isByokApiMode() ? LOCAL_BACKEND_URL : undefined,
});

/** Undefined for an address that isn't set. */
export function hostOf(baseUrl: string): string | undefined {
  return URL.canParse(baseUrl) ? new URL(baseUrl).host : undefined;
}

/** All calls go to a backend on this machine, which accepts a token of its own. */
export const isLocalOnlyApi = isLoopbackApiUrl(functionalBaseUrl) && !isSplitAccountRouting;

type AddressSetting = 'VITE_API_URL' | 'VITE_ACCOUNT_API_URL';

/** Fails where the build has no address, before anything is sent. */
export function requireApiUrl(url: string, setting: AddressSetting): string {
  if (!url) throw new Error(`This build doesn't know the cloud's address: ${setting} isn't set.`);
  return url;
}

export function liveWebSocketBaseUrl(): string {
  return requireApiUrl(functionalBaseUrl, 'VITE_API_URL').replace(/^http/, 'ws');
}
