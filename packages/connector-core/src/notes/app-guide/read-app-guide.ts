/** The app's own manual, for models: they explain the app from it, never from what the person wrote. */
import { APP_GUIDE_TOPICS } from '@quenvarlis/action-registry';
import { type AppGuideTopic, GUIDE } from './topics';

/** Comes with every topic. */
export const APP_GUIDE_EXTERNAL_NOTE =
  'Actions named ui.*, vault_documents.*, open_note and offer_app_actions exist only in the assistant inside the Quenvarlis app. An external AI tells the person where to do those in the app.';

export function isAppGuideTopic(topic: unknown): topic is AppGuideTopic {
  return APP_GUIDE_TOPICS.some((known) => known === topic);
}

/** `inWordsOf` writes the actions as the reader knows them. */
export function readAppGuide({ topic }: { readonly topic?: unknown }, inWordsOf = (text: string) => text) {
  if (isAppGuideTopic(topic)) {
    const { title, text } = GUIDE[topic];
    return { topic, title, text: inWordsOf(text.join('\n\n')), note: APP_GUIDE_EXTERNAL_NOTE };
  }
  return {
    topics: APP_GUIDE_TOPICS.map((known) => ({
      topic: known,
      title: GUIDE[known].title,
      summary: GUIDE[known].summary,
    })),
    notice:
      'Read the topic that covers the question, then answer from it. If no topic covers it, say what Quenvarlis does instead of guessing.',
  };
}
