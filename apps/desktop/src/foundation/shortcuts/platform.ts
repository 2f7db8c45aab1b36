/** Which system's keys the person has. The phone has no Command key, so it counts as Linux. */
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';

export type ShortcutPlatform = 'mac' | 'windows' | 'linux';

export function shortcutPlatform(): ShortcutPlatform {
  switch (detectDesktopPlatform()) {
    case 'darwin':
      return 'mac';
    case 'win32':
      return 'windows';
    case 'linux':
      return 'linux';
  }
}

export function detectDesktopPlatform(): 'darwin' | 'win32' | 'linux' {
  const bridge = getDesktopBridge();
  if (bridge) return bridge.platform === 'darwin' || bridge.platform === 'win32' ? bridge.platform : 'linux';
  return (browserPlatform ??= detectBrowserPlatform());
}

/** Each key asks, more than once. */
let browserPlatform: 'darwin' | 'win32' | 'linux' | undefined;

function detectBrowserPlatform(): 'darwin' | 'win32' | 'linux' {
  if (typeof navigator === 'undefined') return 'linux';
  const webView = `${navigator.platform} ${navigator.userAgent}`;
  if (/Mac|iPhone|iPad|iPod/i.test(webView)) return 'darwin';
  return /Win/.test(webView) ? 'win32' : 'linux';
}
