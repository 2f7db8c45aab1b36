/** The app has the person's choices and tells the page those that matter here. The settings themselves come with editing. */
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { uiLanguage } from './language';

useSettingsStore.setState({
  assistantAutocomplete: false,
  assistantAcceptKey: 'Tab',
  grammarCheck: false,
  uiLanguage,
});
