/**
 * The pages of the manual. Controls stand there as people see them, in Spanish with the English name behind, and each thing that
 * an action can do names the action.
 */
import type { APP_GUIDE_TOPICS } from '@quenvarlis/action-registry';
import { EDITOR_FORMATS_RULE } from '../editor-formats';
import { HEADING_FOLD_RULE } from '../heading-groups';

/**
 * Taken from the list that isAppGuideTopic checks against at run time, so the type and the check
 * can't drift apart. The list is imported as a type here and needed for nothing else. A new topic
 * starts in that list; GUIDE then fails to compile until it has a page for it.
 */
export type AppGuideTopic = (typeof APP_GUIDE_TOPICS)[number];

/**
 * A page is read in two ways by readAppGuide. Without a known topic, the answer lists title and
 * summary of each page; with one, it holds the title and the joined text. A reader who asks for a
 * topic directly never gets its summary, so a fact that matters has to stand in the text as well.
 */
interface GuidePage {
  /**
   * Goes out as it stands in both kinds of answer. `inWordsOf` isn't applied to it, so an action
   * named here would keep its registry name even where the text shows another.
   */
  readonly title: string;
  /**
   * What a model has to choose by when it gets the list, next to the title and the topic's key. It
   * should name the questions that the page covers, because the text isn't sent along. Like the
   * title, it doesn't pass through `inWordsOf`.
   */
  readonly summary: string;
  /** Its paragraphs. */
  readonly text: readonly string[];
}

/**
 * The Record type demands one page for each topic and refuses keys that aren't topics. The order
 * of the keys here doesn't reach the reader, as the list follows APP_GUIDE_TOPICS. Paragraphs are
 * joined with an empty line: 'export' gives its two as one string with a blank line between them,
 * while an unknown 'exports' gives the list of topics. The last paragraph of `overview` names the
 * other eleven topics by hand, and no type checks it, so it has to be changed along with the list.
 * The `editor` page takes two paragraphs from constants of the note modules, to be edited there.
 */
export const GUIDE: Readonly<Record<AppGuideTopic, GuidePage>> = {
  overview: {
    title: 'Where things are',
    summary: 'The modules, the bars around them, and the keys that work everywhere.',
    text: [
      'The rail holds the four modules: Notas (Notes), Tareas (Tasks), Flujos (Flows) and Grafo (Graph). Notas is always there. The other three can be hidden in Ajustes (Settings), Módulos (Modules). Next to the rail, the sidebar shows what the open module holds, with Favoritos (Favorites) on top. preferences.set_favorite adds to them.',
      'Actividad (Activity) gathers what runs in the background, what was copied lately, and Papelera (Trash). processes.list reads the work in the background, and history.list what the person did.',
      'The top bar has the search, the notifications, the language, the theme, the help, the settings and the focus mode, and a place to send an idea to the people who make Quenvarlis. Ctrl+K searches everything; the full search can also insert what it finds as a link. workspace.search does the same.',
      'Ctrl+J shows and hides the assistant. A small widget floats over other programs, too: it dictates (Alt+X), reads the clipboard aloud (Ctrl+Shift+R) and translates (Alt+T). Alt+W shows and hides it.',
      'Inside the app, Ctrl+F finds and replaces in the open note, Alt+ArrowLeft and Alt+ArrowRight go back and forward, Ctrl+Alt+J asks the AI at the cursor, and Ctrl+/ lists all keys. On a Mac, Command takes the place of Ctrl, except in Ctrl+Shift+R.',
      'This manual has a topic for each of these: editor, notes, export, voice, reading, tasks, flows, graph, settings, assistant, chats.',
    ],
  },
  editor: {
    title: 'Writing a note',
    summary: 'Blocks, links, folds and formats, and the cover and icon of a note.',
    text: [
      'Typing "/" opens the list of blocks: headings, lists, task lists, tables, code, quotes, callouts, toggles, pictures, drawings, files and more. Typing "[[" searches notes, tasks, Flow cards, projects, Flows and folders, and links the one that the person picks. The format bar has the usual formats, and a button for the font, size, spacing and width of the text.',
      HEADING_FOLD_RULE,
      EDITOR_FORMATS_RULE,
      'The assistant proposes its changes of the open note, and the person reviews them there. They are applied without asking only with full access. Other notes have actions of their own: notes.group_under_heading makes a section fold as one block, notes.link_notes links notes, notes.list_backlinks finds what links to a note, and notes.extract moves a part word for word. notes.update with content replaces the whole body, so do not use it on a long note.',
      'A note can have a cover, the band above its title, and an icon. The person sets them in the cover picker and in the profile of the note; notes.update sets them, too. A cover is gradient:blue, gradient:purple, gradient:pink, gradient:red, gradient:orange, gradient:yellow, gradient:green, an https image address, or null for none. An icon is one emoji, initials:AB for initials, an https image address, or null.',
    ],
  },
  notes: {
    title: 'Keeping notes',
    summary: 'Notes and folders: making, moving, deleting and finding them again.',
    text: [
      'Notas (Notes) holds the notes in folders. The person creates both in the sidebar; notes.create and folders.create do the same. Dragging a note onto a folder moves it, as notes.update does with folderId. A folder is renamed and moved with folders.update.',
      'The menu of a note or folder opens with its button or with a right click, and both show the same entries in the same order. notes.duplicate copies a note, and notes.combine makes one new note of several.',
      'Deleting sends a note to Papelera (Trash) without asking, because it can be restored there (notes.archive, notes.restore). Only in Papelera can it be deleted forever.',
      'The format bar of a note also has its version history, reads the note aloud, puts up to four notes side by side, and exports. note_versions.list shows the versions and note_versions.restore brings one back. The text that it replaces stays among the versions.',
      'Tags stand in the properties of a note. tags.assign gives a note a tag, and tags.list shows those that there are.',
      'A folder of the computer can be connected, and its Markdown files are then edited where they lie (vault_documents.list, vault_documents.get). A folder can be imported, a single file opened, and other sources connected; what a view shows can be exported. reader.import_url saves a web page.',
    ],
  },
  export: {
    title: 'Taking notes out',
    summary: 'Saving a note as a file.',
    text: [
      'The format bar of a note exports it as .txt, .md, .docx or .pdf. Markdown (.md) keeps the formats and the links as text; .docx and .pdf are for people who do not use Quenvarlis.',
      'Several notes go out as one when notes.combine has made one note of them: the originals stay as they are. What a view shows can be exported there. tasks.export gives the tasks.',
    ],
  },
  voice: {
    title: 'Speaking instead of typing',
    summary: 'Dictation, meetings, and recordings that become text.',
    text: [
      'Alt+X starts and ends a dictation in any program. The words go where the cursor is, and Alt+Shift+S pastes the last ones again.',
      'A meeting is written down while it goes on, with its speakers. Recordings, files and links become text in the same way: voice.transcribe_url takes a link, and voice.transcribe_attachment a file that the person sends.',
      'A transcription stands in the note as turns of its speakers. A press on the time of a turn plays the recording from there, as long as the note has it. note_transcriptions.rename_speaker gives a speaker a name. notes.extract moves the turns between two times to another note, with the recording.',
      'A transcription that takes longer shows in Actividad (Activity). voice.get_transcribe_job tells how far it is, or why it failed.',
    ],
  },
  reading: {
    title: 'Listening to a text',
    summary: 'Notes, documents and the clipboard read aloud.',
    text: [
      'The format bar of a note reads it aloud and marks the sentence that is heard. The person can go on writing meanwhile.',
      'Ctrl+Shift+R reads the clipboard aloud in any program. voice.list_voices lists the voices, and voice.synthesize makes speech of a text.',
      'Documents that the person reads keep their place, their bookmarks and their annotations (reader.list_documents, reader_bookmarks.list, reader_annotations.list).',
    ],
  },
  tasks: {
    title: 'Keeping tasks',
    summary: 'Tasks, their projects and reminders, and where a task is.',
    text: [
      'Tareas (Tasks) holds the tasks, with or without a project. tasks.create makes one, tasks.complete ticks it off and tasks.set_reminder sets its reminder. task_projects.list shows the projects.',
      'To find a task, search for it with Ctrl+K or workspace.search. Tasks of a Flow card are also on that card (tasks.list_for_flow_card). A deleted one is in Papelera (Trash), and tasks.restore brings it back.',
      'A line "- [ ]" in a note is an item of that note. It is no task of this module.',
    ],
  },
  flows: {
    title: 'Working with Flows',
    summary: 'Boards whose cards go from stage to stage.',
    text: [
      'Flujos (Flows) are boards: each has stages, and cards that go through them, such as clients or orders. flows.list shows the boards, flow_cards.create adds a card and flow_cards.move puts it into another stage.',
      'A card has fields (flow_cards.set_fields), tasks (flow_cards.attach_task), notes (notes.create_linked_to_card), remarks on its timeline (flow_cards.add_note) and activities, such as a call on a certain day (flow_activities.create). flows.list_upcoming shows which activities come next.',
      'A Flow has its own folder and its own project. They carry its name, and go to Papelera (Trash) and come back with it.',
    ],
  },
  graph: {
    title: 'Seeing what is connected',
    summary: 'The map of notes, tasks and Flows, and of the links between them.',
    text: [
      'Grafo (Graph) shows notes, tasks, Flows and tags as points, and what links them as lines. Two notes are connected when the text of one links to the other. notes.link_notes adds such a link, and notes.list_backlinks shows which notes link to one.',
      'A link that only names a title counts as long as no other note has the same title. Links that are picked after typing "[[" hold the id of the note, and still lead there when it is renamed.',
    ],
  },
  settings: {
    title: 'Making the app yours',
    summary: 'Appearance, keys, modules and account.',
    text: [
      'Ajustes (Settings) is in the top bar. Módulos (Modules) there hides Tareas, Flujos and Grafo, and brings them back. preferences.get reads the settings, preferences.set_appearance changes how the app looks, and preferences.set_app_settings a few more, such as the notifications.',
      'Ctrl+/ lists the keys. The person changes them in Ajustes, Atajos de teclado (Keyboard shortcuts); no action does. dictionary.add_word adds a word to the personal dictionary.',
      'usage.get tells how much the person has used Quenvarlis.',
    ],
  },
  assistant: {
    title: 'What the assistant may do',
    summary: 'Permissions, and the engine that answers.',
    text: [
      'Ctrl+J opens the assistant. The person chooses how much it may change by itself: it asks before each change, which is the default; it only reads; or it has full access and works without asking. Some actions, such as those that cannot be undone, are confirmed in any case.',
      'The person also chooses the engine that answers.',
      'Other assistants can work in Quenvarlis through the Model Context Protocol. Each has a token, which says what it may do and can be revoked.',
    ],
  },
  chats: {
    title: 'Talking to the assistant',
    summary: 'Chats, files in them, instructions, and AI on selected text.',
    text: [
      'Each chat keeps its messages. assistant_chats.list shows the chats, assistant_chats.rename gives one another name, and assistant_chats.archive moves it to Papelera (Trash).',
      'Files that the person adds to a chat are read there (attachments.list, attachments.extract). Own instructions, for what is asked again and again, are saved as prompts. preferences.set_custom_prompts replaces all of them, so read them first with preferences.get.',
      'For a text in a note, the person selects it and asks for the change; Ctrl+Alt+J asks the AI at the cursor. assistant.edit_text edits a text that is handed over, and changes no note.',
    ],
  },
};
