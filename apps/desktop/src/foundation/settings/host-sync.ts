/**
 * What the desktop host must know of the settings: global shortcuts, tray, dictation key and voice widget. Every call is
 * skipped without a host or without the member, and a host that fails never keeps a setting from being changed.
 */
import { fieldsOf } from '@/domain/unknown-value';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { type DesktopBridge, desktopBridgeAtLoad } from '@/foundation/host/desktop-bridge';
import { isOverlayRenderer } from '@/foundation/host/overlay-renderer';
import { defaultGlobalHotkey, effectiveGlobalHotkeys } from '@/foundation/shortcuts/bindings';
import type { StoredSettings } from './app-settings';
import type { StoredRecord } from './persistence';

export function tellHost(call: (host: DesktopBridge) => unknown): void {
  const host = desktopBridgeAtLoad;
  if (!host) return;
  const tell = async () => call(host);
  tell().catch((error) => logErrorOnly('settings.host', error));
}

const HOST_FIELDS = [
  'hotkeys',
  'minimizeToTray',
  'showNotifications',
  'hotkeyMode',
  'dictationKeyDefault',
  'overlayEnabled',
] as const;

export function buildHostSyncSignature(stored: StoredRecord): string {
  return JSON.stringify(Object.fromEntries(HOST_FIELDS.map((field) => [field, stored[field] ?? null])));
}

/** The stored record whose values the host has; none before the first time. */
let sent: StoredRecord | undefined;

/**
 * Sends the settings, but only when the stored ones changed since the last time. The host has its own defaults for what
 * was never chosen, unless it was told of a choice that is gone now, as after a change of account.
 */
export function sendSettingsToHost(stored: StoredRecord, settings: StoredSettings): void {
  if (sent && buildHostSyncSignature(sent) === buildHostSyncSignature(stored)) return;
  const chosen = { ...sent, ...stored };
  sent = stored;

  const { hotkeys, minimizeToTray, showNotifications, hotkeyMode, overlayEnabled } = settings;
  tellHost((host) => host.updateHotkeys?.(effectiveGlobalHotkeys(hotkeys)));
  if ('minimizeToTray' in chosen) tellHost((host) => host.updateTraySettings?.({ minimizeToTray }));
  if ('showNotifications' in chosen) tellHost((host) => host.updateTraySettings?.({ showNotifications }));
  if ('hotkeyMode' in chosen || 'dictationKeyDefault' in chosen) {
    tellHost((host) => host.updateSttSettings?.({ hotkey_mode: hotkeyMode }));
  }
  if ('overlayEnabled' in chosen) tellHost((host) => host.updateSttSettings?.({ overlay_enabled: overlayEnabled }));
  if (!overlayEnabled) tellHost((host) => host.hideOverlay?.());
}

let watchesHotkeys = false;

/**
 * Where the host had to register a command's default in place of the person's binding, the settings take the default
 * over, so that they show the keys that work.
 */
export function watchHotkeyStatus(
  hotkeysInUse: () => StoredSettings['hotkeys'],
  setHotkey: (key: string, binding: string) => void,
): void {
  if (watchesHotkeys || isOverlayRenderer() || !desktopBridgeAtLoad?.onHotkeysStatus) return;
  watchesHotkeys = true;
  desktopBridgeAtLoad.onHotkeysStatus((report) => {
    for (const [key, status] of Object.entries(fieldsOf(report))) {
      const { accel, configuredAccel, fallback } = fieldsOf(status);
      // Setting what is set already would make the host report again, without an end.
      if (fallback || !configuredAccel || accel === configuredAccel || hotkeysInUse()[key] !== configuredAccel)
        continue;
      if (typeof accel === 'string' && accel === defaultGlobalHotkey(key)) setHotkey(key, accel);
    }
  });
}
