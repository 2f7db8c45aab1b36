/** The app asks the assistant how the note could go on. It gets the words around the caret, and makes a question of them itself. */
import { type CompletionAssistant, MAX_COMPLETION_TOKENS } from '@/editor/plugins/autocomplete/completion-assistant';
import { callAssistantOverBridge } from '../bridge/assistant-relay';

export const appAssistant: CompletionAssistant = {
  async complete({ suggestionId, before, after }, signal) {
    const body = { request_id: suggestionId, max_tokens: MAX_COMPLETION_TOKENS, before, after };
    return (await callAssistantOverBridge('/v1/assistant/chat', body, signal))['text'];
  },
  tell: ({ suggestion_id, event_type, latency_ms, reason }) => {
    const event = { suggestion_id, event_type, latency_ms, ...(reason && { reason }) };
    return callAssistantOverBridge('/v1/assistant/autocomplete-events', event);
  },
};
