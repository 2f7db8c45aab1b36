/** The app's own manual, which models read before they explain how the app works. */
import { action } from '../action';
import { dataOutput, openObject } from '../define';
import { list, object, oneOfWords, text } from '../json-schema';

/**
 * These words are the accepted values of `topic`. The description of that field explains each of
 * them in a text of its own, so a new topic has to be added there too.
 */
export const APP_GUIDE_TOPICS = [
  'overview',
  'editor',
  'notes',
  'export',
  'voice',
  'reading',
  'tasks',
  'flows',
  'graph',
  'settings',
  'assistant',
  'chats',
] as const;

/**
 * The id and tool name stand outside the function, so the catalog can search by them without
 * building the definition.
 */
export const appGuideActions = [
  action('app_guide.read', 'quenvarlis_read_app_guide', function () {
    // `topic` is not required, so an empty input is valid and asks for the list of topics. The
    // empty list given to `dataOutput` likewise makes the four output fields optional, where its
    // default would require them all. As a read, the action needs no confirmation and gets no
    // `request_id`; with no `surfaces` named, it is offered on all of them.
    return {
      title: 'Leer el manual de Quenvarlis',
      description:
        "Read the app's own manual: what Quenvarlis does, where each thing is, how the person does it and which action does the same. Read it before answering any question about how to do something in the app, where something is or what a format in a note means, and before writing a note format you do not know. Triggers: help, how to, cómo se hace, dónde está, manual, guide. Never search the person's notes to learn how the app works. Without a topic it lists the topics.",
      domain: 'app_guide',
      verb: 'read',
      scope: 'workspace.read',
      risk: 'read',
      result: 'text',
      handlerBackend: 'backend',
      inputSchema: object({
        topic: oneOfWords(
          APP_GUIDE_TOPICS,
          'overview: modules, where things are, keys. editor: formats, links, callouts, folds, cover and icon. notes: the notes module. export: one note, several notes, folders, formats. voice: dictation, meetings, transcription, failures. reading: read aloud, voice, widget, keys anywhere. tasks: tasks, and where a task is. flows: Flows and their cards. graph: the knowledge graph. settings: the settings. assistant: permissions and engines. chats: chat menu, own instructions, attachments, AI on selected text.',
        ),
      }),
      outputSchema: dataOutput({ topic: text(), title: text(), text: text(), topics: list(openObject()) }, []),
      examples: [{ title: 'How to make a callout', input: { topic: 'editor' } }],
      authNotes: 'Static text bundled with the connector. It reads no workspace data and calls no service.',
    };
  }),
];
