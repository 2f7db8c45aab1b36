/**
 * What a workspace holds, as calls of the backend by group. A card of a flow is a "lead" there, and putting a folder into the
 * trash is called "remove".
 */
import { type BackendCaller, createPropertiesBackend, fieldsOf, isRecord } from '@quenvarlis/api-client';
import { createFlowEntities } from '../flows/flow-entities';
import { inTurn } from '../results/edit-conflict';
import { searchWorkspace } from '../search/workspace-search';
import { backendCalls, pageOf, type PageWish } from './backend-calls';
import { entityRowId } from './entity-rows';
import { type Favorite, setFavorite, setFavoriteFolders } from './favorites';
import { type CheckinOptions, createTaskEntities } from './task-entities';

export type BackendEntities = ReturnType<typeof createBackendEntities>;

export function createBackendEntities(caller: BackendCaller, options: CheckinOptions = {}) {
  const { read, write } = backendCalls(caller);
  const preferences = read('userPreferences:get');
  /** Each part of the preferences is replaced as a whole. What wasn't sent stays. */
  const preferencePart = (part: string, replace: (value: object) => Promise<unknown>) => async (changes: object) => {
    const partOf = (all: unknown) => fieldsOf(fieldsOf(all)[part]);
    return inTurn(`${part} of ${entityRowId(await preferences())}`, async () =>
      replace({ ...partOf(await preferences()), ...changes }),
    );
  };
  const listTitles = read('agentMap:listTitlesPaged');
  const graphNotes = read('graphProjection:listNotes');
  const graphTasks = read('graphProjection:listTasks');
  const graphTagLinks = read('graphProjection:listTagLinksPage');
  const graphCounts = read('graphProjection:sourceCountPage');

  return {
    properties: createPropertiesBackend(caller),
    tasks: createTaskEntities(caller, options),
    crm: createFlowEntities(caller),
    tags: {
      list: read('tags:listTags'),
      listForEntity: read('tags:listTagsForEntity', 'entityType', 'entityId'),
      listEntities: read('tags:listEntitiesForTag', 'tagId'),
      listAllLinks: read('tags:listAllTagLinks'),
      create: write('tags:createTag'),
      rename: write('tags:renameTag', 'id', 'name'),
      setColor: write('tags:setTagColor', 'id', 'color'),
      remove: write('tags:deleteTag', 'id'),
      merge: write('tags:mergeTags', 'sourceId', 'targetId'),
      attach: write('tags:attachTag'),
      detach: write('tags:detachTag'),
    },
    links: {
      list: read('entityLinks:listLinkedEntities', 'entityType', 'entityId'),
      listAll: read('entityLinks:listAllLinks'),
      link: write('entityLinks:linkEntities'),
      unlink: write('entityLinks:unlinkEntities'),
      unlinkById: write('entityLinks:unlinkById', 'linkId'),
    },
    folders: {
      list: read('folders:list'),
      listArchived: read('folders:listArchived'),
      create: write('folders:create'),
      update: write('folders:update'),
      archive: write('folders:remove', 'id'),
      restore: write('folders:restore', 'id'),
      remove: write('folders:hardDelete', 'id'),
      reorder: write('folders:reorder', 'orderedIds'),
    },
    /** Those of tasks. */
    projects: {
      list: read('taskProjects:listTaskProjects'),
      create: write('taskProjects:createTaskProject'),
      update: write('taskProjects:updateTaskProjectConfig'),
      remove: write('taskProjects:deleteTaskProject', 'id'),
      reorder: write('taskProjects:reorderTaskProjects', 'orderedIds'),
    },
    search: {
      workspace: (query: string, types?: readonly string[], limit?: number) =>
        searchWorkspace(caller, { query, types, limit }),
    },
    graph: {
      listNotes: ({ source, ...page }: PageWish & { readonly source?: string | undefined }) =>
        graphNotes({ source, paginationOpts: pageOf(page) }),
      listTasks: (page: PageWish) => graphTasks({ paginationOpts: pageOf(page) }),
      listFlows: read('graphProjection:listFlows'),
      listTaskProjects: read('graphProjection:listTaskProjects'),
      listTags: read('graphProjection:listTagProjection'),
      listTagLinks: ({ entityType, ...page }: PageWish & { readonly entityType?: string | undefined }) =>
        graphTagLinks({ entityType, paginationOpts: pageOf(page, 100) }),
      sourceCounts: ({ domain, ...page }: PageWish & { readonly domain: string }) =>
        graphCounts({ domain, paginationOpts: pageOf(page, 100) }),
    },
    workspace: {
      getMap: read('agentMap:getAppMap'),
      listTitles: ({ module, aggregatorId, ...page }: PageWish & TitleList) =>
        listTitles({ module, aggregatorId, paginationOpts: pageOf(page) }),
    },
    usage: { listEvents: read('usage:listEvents', 'limit') },
    noteTranscriptions: {
      list: read('documents:listTranscriptions'),
      create: write('documents:createTranscription'),
      update: write('documents:updateTranscription'),
      remove: write('documents:deleteTranscription'),
    },
    assistantChats: {
      list: read('assistantChats:listChats'),
      get: read('assistantChats:getChat', 'chatId'),
      create: write('assistantChats:createChat'),
      rename: write('assistantChats:renameChat', 'chatId', 'title'),
      archive: write('assistantChats:archiveChat', 'chatId', 'archived'),
      save: write('assistantChats:saveChat', 'chatId', 'messages'),
      merge: write('assistantChats:mergeChats'),
    },
    profile: {
      get: read('users:current'),
      update: write('users:updateProfile', 'name'),
      setAvatar: write('userPreferences:setAvatar', 'avatar'),
    },
    preferences: {
      get: preferences,
      setAppSettings: preferencePart('appSettings', write('userPreferences:setAppSettings', 'appSettings')),
      setGrammarCheck: write('userPreferences:setGrammarCheck', 'grammarCheck'),
      setCustomPrompts: write('userPreferences:setCustomPrompts', 'customPrompts'),
      setNotesView: preferencePart('notesView', write('userPreferences:setNotesView', 'notesView')),
      setCrmUi: preferencePart('crmUi', write('userPreferences:setCrmUi', 'crmUi')),
      setFolderOrder: (orderedIds: readonly string[]) =>
        caller.mutation('userPreferences:setFolderOrder', { folderOrder: { root: orderedIds } }),
      setFavoriteFolders: (folderIds: readonly string[]) => setFavoriteFolders(caller, folderIds),
      setFavorite: (favorite: Favorite) => setFavorite(caller, favorite),
    },
    dictionary: {
      list: async () => {
        const words = fieldsOf(await preferences())['customDictionary'];
        return Array.isArray(words) ? words.map((word: unknown) => (isRecord(word) ? word : { word })) : [];
      },
      add: write('userPreferences:addDictionaryWord', 'word'),
      remove: write('userPreferences:removeDictionaryWord', 'word'),
    },
    feedback: { saveDraft: write('feedback:saveDraft', 'kind', 'text') },
  };
}

interface TitleList {
  readonly module: string;
  readonly aggregatorId?: string | null | undefined;
}
