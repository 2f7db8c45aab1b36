/** What the assistant does inside notes. The modules that do it know the editor, and come with their first use. */
import type { PageAction } from '../../page-actions';
import type { NOTE_BOOKMARK_HANDLERS } from './bookmarks';
import type { PreparedNoteImage } from './image/insert-image';
import type { NOTE_TRANSCRIPTION_HANDLERS } from './transcriptions/transcriptions';

const loadBookmarks = () => import('./bookmarks');
const loadImages = () => import('./image/insert-image');
const loadTranscriptions = () => import('./transcriptions/transcriptions');

const onBookmarks = (key: keyof typeof NOTE_BOOKMARK_HANDLERS): PageAction => ({
  run: async (input) => (await loadBookmarks()).NOTE_BOOKMARK_HANDLERS[key](input),
});
const onTranscriptions = (key: keyof typeof NOTE_TRANSCRIPTION_HANDLERS): PageAction => ({
  run: async (input, context) => (await loadTranscriptions()).NOTE_TRANSCRIPTION_HANDLERS[key](input, context),
});

export const noteActions: Readonly<Record<string, PageAction>> = {
  quenvarlis_list_note_bookmarks: onBookmarks('quenvarlis_list_note_bookmarks'),
  quenvarlis_create_note_bookmark: onBookmarks('quenvarlis_create_note_bookmark'),
  quenvarlis_update_note_bookmark: onBookmarks('quenvarlis_update_note_bookmark'),
  quenvarlis_delete_note_bookmark: onBookmarks('quenvarlis_delete_note_bookmark'),

  quenvarlis_separate_note_speakers: onTranscriptions('quenvarlis_separate_note_speakers'),
  quenvarlis_rename_note_speaker: onTranscriptions('quenvarlis_rename_note_speaker'),
  quenvarlis_transcribe_into_note: onTranscriptions('quenvarlis_transcribe_into_note'),
  quenvarlis_retranscribe_note_audio: onTranscriptions('quenvarlis_retranscribe_note_audio'),

  quenvarlis_insert_note_image: {
    prepare: async (input, context) => (await loadImages()).prepareAssistantNoteImage(input, context),
    run: async (input, context) => (await loadImages()).insertAssistantNoteImage(input, context),
    discard: async (prepared) => (await loadImages()).discardAssistantNoteImage(prepared as PreparedNoteImage),
  },
};
