/**
 * Services for single texts. Nobody here speaks a language: a translation is the text with the language in front, so that one
 * sees what was asked for. Editing and checking go by a rule or two.
 */
import { randomUUID } from 'node:crypto';
import { fieldsOf, nonEmptyTextOr } from '../../../apps/desktop/src/domain/unknown-value';
import { guessTextLanguage } from '../../../apps/desktop/src/foundation/i18n/guess';
import { refuse, type RestCall, type RestFamily } from './family';
import { charge } from './usage';

export const language: RestFamily = {
  'POST /v1/translate': (call) =>
    answerText(call, 'translation', (text, { source_language, target_language }) => {
      // Lower case makes "DE" and "de" give the same mark, "[de]", in front of the text.
      const language = nonEmptyTextOr(target_language, 'en').toLowerCase();
      return {
        text: `[${language}] ${text}`,
        // Spoken numbers are English.
        source_language: nonEmptyTextOr(source_language, guessTextLanguage(text) ?? 'en'),
        target_language: language,
        translation_id: randomUUID(),
      };
    }),
  'POST /v1/ai-edit': (call) =>
    answerText(call, 'ai_edit', (text, { mode, prompt }) => {
      // Keeps the first sentence with its end mark: "It rained. We left." gives "It rained." A
      // text without such a break comes back whole.
      if (mode === 'summarize') return { text: text.split(/(?<=[.!?])\s/)[0] };
      if (mode === 'custom') return { text: `${nonEmptyTextOr(prompt, 'As it is')}: ${text}` };
      return {
        text: mode === 'fix_grammar' ? text.replace(REPEATED, '$1') : withoutHesitation(text),
      };
    }),
  'POST /v1/grammar/check': (call) =>
    answerText(call, 'grammar', (text) => ({
      findings: Array.from(text.matchAll(REPEATED), ({ index, 0: found, 1: replacement }) => ({
        offset: index,
        length: found.length,
        message: 'A word stands there twice.',
        replacement,
      })),
    })),
};

/**
 * "Um, we uh meet" becomes "we meet". White space must follow the hesitation, so one at the very
 * end of a text stays.
 */
export function withoutHesitation(text: string): string {
  return text.replace(/\b(?:um|uh|eh),?\s+/gi, '');
}

/**
 * The checks for letters on both sides stand in for \b, which knows only ASCII letters; they keep
 * "the then" from matching. Case is ignored: "The the end" matches at 0 with length 7 and becomes
 * "The end". Shared as a global expression, it suits replace and matchAll, which leave no
 * lastIndex behind as test or exec would.
 */
const REPEATED = /(?<!\p{L})(\p{L}+) \1(?!\p{L})/giu;

type Body = Readonly<Record<string, unknown>>;

/**
 * The charge goes by the text that came in and is made before the answer, so a text that needs no
 * change costs the same.
 */
async function answerText(call: RestCall, module: string, answer: (text: string, body: Body) => object) {
  const body = fieldsOf(await call.request.json());
  const { text } = body;
  if (typeof text !== 'string' || !text) return refuse(422, 'NO_TEXT', 'There is no text.');
  charge(call, { module, inputText: text });
  return Response.json(answer(text, body));
}
