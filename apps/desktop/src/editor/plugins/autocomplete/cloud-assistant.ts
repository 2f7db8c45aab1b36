/** Asks the assistant in the cloud how a note could go on. */
import { fieldsOf } from '@/domain/unknown-value';
import { api } from '@/foundation/cloud/api/api';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { type CompletionAssistant, MAX_COMPLETION_TOKENS } from './completion-assistant';
import { detectCompletionLanguage } from './completion-language';
import { buildCompletionPrompt } from './completion-prompt';

export const cloudAssistant: CompletionAssistant = {
  async complete({ before, after, forced, suggestionId, structure }, signal) {
    // Only for notes whose own words don't decide. A setting of "es-MX" gives "es", and "fr" gives
    // "en".
    const fallback = useSettingsStore.getState().uiLanguage.startsWith('es') ? 'es' : 'en';
    const language = detectCompletionLanguage(before, after, fallback);
    // The Markdown windows are made here, at the call of `structure()`, while the language is told
    // from the plain text.
    const prompt = buildCompletionPrompt({ language, before, forced, structure: structure() });
    // `request_id` carries the same id as the `suggestion_id` of the events, so both can be
    // matched.
    const request = {
      system: prompt.system,
      messages: [{ role: 'user', content: prompt.user }],
      engine: 'normal',
      max_tokens: MAX_COMPLETION_TOKENS,
      purpose: 'autocomplete',
      forced,
      request_id: suggestionId,
    };
    // Still of unknown type: the caller must check that it is text.
    return fieldsOf(await api.assistant.chat(request, { signal }))['text'];
  },
  tell: (event) => api.assistant.telemetry(event),
};
