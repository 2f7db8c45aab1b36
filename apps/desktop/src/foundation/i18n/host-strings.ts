/** Hands the desktop host the texts of its own dialogs, in the chosen language and with their placeholders unfilled. */
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { hostTexts } from './host-texts';
import { loadUiLocale } from './locale-files';
import { translateAnyKey } from './translate';

export const MAIN_UI_STRING_KEYS: readonly string[] = Object.keys(hostTexts);

export async function syncMainUiStrings(locale: string): Promise<void> {
  if (!getDesktopBridge()?.setUiStrings) return;
  await loadUiLocale(locale);
  const strings = Object.fromEntries(MAIN_UI_STRING_KEYS.map((key) => [key, translateAnyKey(key, locale)]));
  await getDesktopBridge()?.setUiStrings?.({ locale, strings });
}
