/** Where what is said goes up to be written down. The token leaves the address before that is used. */
import { restAuthTokenFor } from '@/foundation/cloud/api/api';
import { liveWebSocketBaseUrl } from '@/foundation/cloud/api/api-routing';
import { apiSessionToken } from '@/foundation/cloud/api/session-token';

/** Empty fields are left out. */
export function liveAddress(
  service: 'realtime' | 'stream',
  fields: Readonly<Record<string, string | undefined>>,
): string {
  const all = { token: restAuthTokenFor(apiSessionToken()), ...fields };
  const given = Object.entries(all).filter((field): field is [string, string] => Boolean(field[1]));
  return `${liveWebSocketBaseUrl()}/v1/live/${service}?${new URLSearchParams(given).toString()}`;
}
