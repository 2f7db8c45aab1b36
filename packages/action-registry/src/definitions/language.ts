/** Translation and grammar review of a text that the caller hands over. */
import { action } from '../action';
import { list, object, text } from '../json-schema';

/**
 * Declares translation and grammar review as REST calls that take plain text and return text,
 * sharing one scope and risk through service and differing in limits and in the need for a request
 * id.
 */
const service = {
  domain: 'language',
  scope: 'voice.use',
  risk: 'consequential',
  result: 'text',
  handlerBackend: 'rest',
} as const;

export const languageActions = [
  action('language.translate', 'quenvarlis_translate', function () {
    // The schema bounds target_language by length alone, 2 to 16 characters, so ES passes and so
    // does an unknown code of two letters.
    return {
      ...service,
      title: 'Traducir texto',
      description: 'Translate text to a target language with Quenvarlis.',
      verb: 'translate',
      requireRequestId: true,
      inputSchema: object(
        {
          text: text(1, 100_000, 'Text to translate.'),
          target_language: text(2, 16, "Target language code such as 'ES', 'FR', or 'DE'."),
        },
        ['text', 'target_language'],
      ),
    };
  }),
  action('language.check_grammar', 'quenvarlis_check_grammar', function () {
    // The text limit is 12,000 characters, against 100,000 for translation, so a text that can be
    // translated in one call may have to be split for review.
    return {
      ...service,
      title: 'Revisar gramática',
      description: "Review grammar and style of the provided text with Quenvarlis's AI and return suggested fixes.",
      verb: 'check_grammar',
      inputSchema: object({ text: text(1, 12_000), ignored_words: list(text(0, 60), 0, 500) }, ['text']),
    };
  }),
];
