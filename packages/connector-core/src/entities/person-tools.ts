/** The tools of what belongs to the person alone: profile, preferences, dictionary, chats with the assistant, drafts of feedback. */
import { fieldsOf } from '@quenvarlis/api-client';
import type { ToolFamily } from '../tool-family';
import { toolsOf, withoutRequest } from './action-calls';
import {
  chatWithTurnSummaries,
  keepStoredTurnRecords,
  markUntitledChat,
  normalizeAssistantChatMessages,
} from './assistant-chat-messages';
import { entityRowId, existing, recordsOf } from './entity-rows';

/**
 * Each key is an action, and its function gets the input and the person's entities. Most hand the
 * fields over and return the answer as it comes. Those for chats and the profile reshape the
 * answer, so a new one that returns a chat or a profile should go through the same helpers.
 */
export const personTools: ToolFamily = toolsOf({
  'profile.get': async (_, { profile }) => withoutAccountId(await profile.get()),
  'profile.update': async ({ name }, { profile }) => withoutAccountId(await profile.update(name)),
  'profile.set_avatar': ({ avatar }, { profile }) => profile.setAvatar(avatar),
  'usage.list_events': ({ limit }, { usage }) => usage.listEvents(limit),

  'preferences.get': (_, { preferences }) => preferences.get(),
  'preferences.set_app_settings': ({ settings }, { preferences }) => preferences.setAppSettings(settings),
  'preferences.set_grammar_check': ({ grammarCheck }, { preferences }) => preferences.setGrammarCheck(grammarCheck),
  'preferences.set_custom_prompts': ({ prompts }, { preferences }) => preferences.setCustomPrompts(prompts),
  'preferences.set_notes_view': ({ notesView }, { preferences }) => preferences.setNotesView(notesView),
  'preferences.set_crm_ui': ({ crmUi }, { preferences }) => preferences.setCrmUi(crmUi),
  'preferences.set_folder_order': ({ orderedIds }, { preferences }) => preferences.setFolderOrder(orderedIds),
  'preferences.set_favorite_folders': ({ folderIds }, { preferences }) => preferences.setFavoriteFolders(folderIds),
  'preferences.set_favorite': ({ kind, id, pinned }, { preferences }) => preferences.setFavorite({ kind, id, pinned }),

  'dictionary.list': (_, { dictionary }) => dictionary.list(),
  'dictionary.add_word': ({ word }, { dictionary }) => dictionary.add(word),
  'dictionary.remove_word': ({ word }, { dictionary }) => dictionary.remove(word),

  'note_transcriptions.create': (input, { noteTranscriptions }) => noteTranscriptions.create(withoutRequest(input)),
  'note_transcriptions.update': (input, { noteTranscriptions }) => noteTranscriptions.update(withoutRequest(input)),
  'note_transcriptions.delete': (input, { noteTranscriptions }) => noteTranscriptions.remove(withoutRequest(input)),

  'assistant_chats.list': async (_, { assistantChats }) => recordsOf(await assistantChats.list()).map(markUntitledChat),
  'assistant_chats.get': async ({ chatId }, { assistantChats }) =>
    chatWithTurnSummaries(existing(await assistantChats.get(chatId), 'Chat')),
  'assistant_chats.create': async ({ title }, { assistantChats }) =>
    markUntitledChat(await assistantChats.create({ title })),
  'assistant_chats.rename': async ({ chatId, title }, { assistantChats }) =>
    markUntitledChat(await assistantChats.rename(chatId, title)),
  'assistant_chats.archive': ({ chatId, archived }, { assistantChats }) => assistantChats.archive(chatId, archived),
  'assistant_chats.save': async ({ chatId, messages }, { assistantChats }) => {
    // Read before saving for two reasons: a chat that isn't there stops here with "Chat not found"
    // instead of being written, and the stored turn records are needed for the next step.
    const stored = existing(await assistantChats.get(chatId), 'Chat');
    // The messages are normalised first and only then compared with the stored chat, so what is
    // sent to the backend is the result of both steps and not the list as the caller gave it.
    const kept = keepStoredTurnRecords(normalizeAssistantChatMessages(messages), stored);
    // Answers in the same form as assistant_chats.get, with turn summaries, so a caller can treat
    // a saved chat like one just read.
    return chatWithTurnSummaries(await assistantChats.save(chatId, kept));
  },
  'assistant_chats.merge': async (input, { assistantChats }) =>
    markUntitledChat(await assistantChats.merge(withoutRequest(input))),

  'feedback.save_draft': async ({ kind, text }, { feedback }) => {
    // Read as a record whatever the backend answers, so a missing field below turns up as
    // undefined instead of throwing.
    const draft = fieldsOf(await feedback.saveDraft(kind, text));
    // Built field by field, so anything else the backend keeps with the draft is not told. The
    // note on a replaced draft appears only when replaced is exactly true; otherwise the spread
    // adds no field at all.
    return {
      id: entityRowId(draft),
      kind: draft['kind'],
      text: draft['text'],
      ...(draft['replaced'] === true && { replaced_unopened_draft: true }),
      review_url: draft['reviewUrl'],
      next_step:
        'Nothing was sent. Give the user review_url as it is: it opens their Quenvarlis account with the draft in Ideas and reports, where they can change it and send it themselves.',
    };
  },
});

/** A profile without the account's id, which would tell who somebody is. */
function withoutAccountId(profile: unknown): object {
  // Takes out both spellings of the id, because a row may carry it as id or as _id. Only these two
  // are removed: any other field the backend adds to a profile is passed on.
  const { id: _id, _id: _rowId, ...told } = fieldsOf(profile);
  return told;
}
