/** AI editing of a text that the caller hands over. */
import { action } from '../action';
import { object, oneOfWords, text } from '../json-schema';

export const assistantActions = [
  action('assistant.edit_text', 'quenvarlis_ai_edit', function () {
    // Only text is required, from 1 to 8000 characters. The schema does not tie prompt to mode:
    // the link between 'custom' and its instruction is told in the description of prompt alone.
    // Unlike the saved chats, which share this scope, the edit is marked consequential, goes to
    // the rest backend and demands a request id.
    return {
      title: 'Editar texto con IA',
      description:
        'AI-powered text editing: clean filler words, fix grammar, summarize, or apply custom transformations.',
      domain: 'assistant',
      verb: 'edit_text',
      scope: 'assistant.use',
      risk: 'consequential',
      result: 'text',
      handlerBackend: 'rest',
      requireRequestId: true,
      inputSchema: object(
        {
          text: text(1, 8000, 'Text to edit.'),
          mode: oneOfWords(['clean_fillers', 'fix_grammar', 'summarize', 'custom'], 'Edit mode.'),
          prompt: text(0, 4000, "Custom instruction when mode is 'custom'."),
        },
        ['text'],
      ),
    };
  }),
];
