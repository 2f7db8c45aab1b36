/** Services for a text that the caller hands over. They leave nothing in the workspace. */
import type { ActionInput } from '@quenvarlis/action-registry';
import { toolResult } from '../results/tool-result';
import type { ToolFamily, ToolServices } from '../tool-family';

/**
 * Each tool hands its input to one service and wraps the answer. Failures aren't caught here, so a
 * refusal by a missing service reaches whoever called the tool.
 */
export const languageTools = {
  quenvarlis_translate: async (
    { text, target_language }: ActionInput<'language.translate'>,
    { translate }: ToolServices,
  ) => toolResult(await translate.translate({ text, target_language })),

  quenvarlis_ai_edit: async ({ text, mode, prompt }: ActionInput<'assistant.edit_text'>, { aiEdit }: ToolServices) =>
    toolResult(await aiEdit.edit({ text, mode, prompt })),

  // Fields are passed on by name: a new one in the action's input doesn't reach the service until
  // it is added here.
  quenvarlis_check_grammar: async (
    { text, ignored_words, request_id }: ActionInput<'language.check_grammar'>,
    { grammar }: ToolServices,
  ) => toolResult(await grammar.check({ text, ignored_words, request_id })),
} satisfies ToolFamily;
