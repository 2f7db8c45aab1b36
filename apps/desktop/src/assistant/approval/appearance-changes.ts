/** How the app would look after a change, in the words of its settings: one line for each setting that changes. */
import { SKIN_DESIGNS } from '@quenvarlis/design-tokens';
import type { ActionInput } from '@quenvarlis/action-registry';
import { UI_LOCALE_META } from '@/foundation/i18n/ui-locale-meta';
import { translateNow } from '../translate';

type AppearanceChange = Omit<ActionInput<'preferences.set_appearance'>, 'request_id'>;

export function appearanceChangeLines(change: AppearanceChange): readonly string[] {
  const { theme, skin, language, motion, transparency, widgetVariant, widgetSize } = change;
  const languageName = UI_LOCALE_META.find(({ code }) => code === language)?.nativeName;
  return [
    theme && `${translateNow('settings.theme')}: ${translateNow(`settings.${theme}`)}`,
    skin && `${translateNow('settings.appearance.skins')}: ${SKIN_DESIGNS[skin].name}`,
    language && `${translateNow('settings.uiLanguage')}: ${languageName ?? translateNow('settings.system')}`,
    motion && `${translateNow('motion.level.label')}: ${translateNow(`motion.level.${motion}`)}`,
    transparency !== undefined &&
      `${translateNow('settings.appearance.transparency')}: ${translateNow(transparency ? 'propertyValue.yes' : 'propertyValue.no')}`,
    widgetVariant &&
      `${translateNow('settings.widgetVariants')}: ${translateNow(`settings.widgetVariant.${widgetVariant}`)}`,
    widgetSize !== undefined && `${translateNow('settings.widgetVariants.size')}: ${Math.round(widgetSize * 100)}%`,
  ].filter((line) => typeof line === 'string');
}
