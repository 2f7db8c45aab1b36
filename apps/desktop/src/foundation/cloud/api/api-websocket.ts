/** Opens the live sockets of the REST API. The token travels as a subprotocol, because addresses end up in logs. */
import { useSettingsStore } from '@/foundation/settings/settings-store';

const SUBPROTOCOL = 'quenvarlis.v1';
const AUTH_PREFIX = 'quenvarlis.auth.';

/** Takes the `token` out of the address, and adds the person's language where none is given. */
export function openApiWebSocket(url: string): WebSocket {
  if (!URL.canParse(url)) return new WebSocket(url, [SUBPROTOCOL]);
  const address = new URL(url);
  const query = address.searchParams;
  const token = query.get('token');
  query.delete('token');
  if (!query.has('locale')) query.set('locale', useSettingsStore.getState().uiLanguage);
  return new WebSocket(address.href, token ? [SUBPROTOCOL, AUTH_PREFIX + token] : [SUBPROTOCOL]);
}
