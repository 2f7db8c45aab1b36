/** Turns a raw transcript into a document with headings through the engine that the person chose. The words stay those that were said. */
import { fieldsOf, listOf, textsOf, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { api } from '@/foundation/cloud/api/api';
import { createAssistantCompletion, hasAssistantEnginePreference, preferredAssistantEngine } from './engine-completion';

const EDITORIAL_PASS_PROMPT = [
  'You are an editorial assistant for a transcription app.',
  'Structure the supplied transcript into a readable document.',
  'Do not rewrite, summarize or paraphrase its content.',
  'Preserve the original words, speaker labels and every inline timestamp.',
  'You may add section headings and correct an obvious proper-name misspelling only when context makes the correction certain.',
  'Return only JSON with this exact shape:',
  JSON.stringify({
    title: 'concise title in the transcript language',
    sections: [{ heading: 'section heading', content: 'original paragraphs for this section' }],
    corrections: ['before -> after'],
  }),
].join('\n');

const LONGEST_ANSWER = 4_096;

export async function runEditorialPass(request: UnknownRecord): Promise<unknown> {
  if (!hasAssistantEnginePreference()) return api.documents.suggestEditorialPass(request);
  const complete = createAssistantCompletion(preferredAssistantEngine('normal'), { maxTokens: LONGEST_ANSWER });
  const [language, title] = [trimmedText(request['language']), trimmedText(request['title_hint'])];
  const hints = [language && `Output language hint: ${language}`, title && `Title hint: ${title}`].filter(Boolean);
  const prompt = [hints.join('\n'), 'Transcript:', String(request['text'])].filter(Boolean).join('\n\n');
  const { text } = await complete(EDITORIAL_PASS_PROMPT, prompt);
  return parseEditorialSections(text);
}

function parseEditorialSections(answer: string) {
  const [start, end] = [answer.indexOf('{'), answer.lastIndexOf('}')];
  if (start < 0 || end <= start) throw new Error('The selected AI engine returned no editorial JSON.');
  const { title, sections: given, corrections } = fieldsOf(JSON.parse(answer.slice(start, end + 1)));
  if (!Array.isArray(given)) throw new Error('The selected AI engine returned invalid editorial sections.');
  const sections = listOf(given)
    .map(fieldsOf)
    .map((section) => ({ heading: trimmedText(section['heading']), content: trimmedText(section['content']) }))
    .filter(({ heading, content }) => heading !== '' || content !== '');
  if (sections.every(({ content }) => content === ''))
    throw new Error('The selected AI engine returned no usable editorial sections.');
  const name = trimmedText(title);
  // What stands above the first heading of a text has none, and a heading may have only further ones below it.
  const parts = sections.flatMap(({ heading, content }) => [heading && `## ${heading}`, content].filter(Boolean));
  return {
    title: name,
    sections,
    corrections: textsOf(corrections)
      .map((text) => text.trim())
      .filter(Boolean),
    markdown: [...(name === '' ? [] : [`# ${name}`]), ...parts].join('\n\n'),
    applied: false,
  };
}
