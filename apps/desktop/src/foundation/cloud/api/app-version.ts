/** Which program calls: its version and the system that it runs on, as servers count and log them. */
import { shortcutPlatform } from '@/foundation/shortcuts/platform';
import { version } from '../../../../../../package.json';

export const APP_VERSION = version;

export const desktopPlatformName: () => 'mac' | 'windows' | 'linux' = shortcutPlatform;

export function apiClientIdentifier(): string {
  return `desktop/${desktopPlatformName()}/${APP_VERSION}`;
}
