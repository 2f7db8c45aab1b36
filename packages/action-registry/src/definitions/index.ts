/** Every family, in the order in which lists show them. A family that isn't named here doesn't exist for anyone. */
import { appGuideActions } from './app-guide';
import { assistantActions } from './assistant';
import { assistantChatActions } from './assistant-chats';
import { attachmentActions } from './attachments';
import { codeActions } from './code';
import { dictionaryActions } from './dictionary';
import { entityTranscriptionActions } from './entity-transcriptions';
import { entityVersionActions } from './entity-versions';
import { feedbackActions } from './feedback';
import { fileActions } from './files';
import { flowActivityActions } from './flow-activities';
import { flowCardActions } from './flow-cards';
import { flowContinuityActions } from './flow-continuity';
import { flowFieldActions } from './flow-fields';
import { flowActions } from './flows';
import { folderActions } from './folders';
import { graphActions } from './graph';
import { historyActions } from './history';
import { languageActions } from './language';
import { linkActions } from './links';
import { localFileActions } from './local-files';
import { mcpActions } from './mcp';
import { mcpTokenActions } from './mcp-tokens';
import { noteBookmarkActions } from './note-bookmarks';
import { noteTranscriptionActions } from './note-transcriptions';
import { noteVersionActions } from './note-versions';
import { noteActions } from './notes';
import { preferenceActions } from './preferences';
import { processActions } from './processes';
import { profileActions } from './profile';
import { readerActions } from './reader';
import { readerAnnotationActions } from './reader-annotations';
import { readerBookmarkActions } from './reader-bookmarks';
import { referralActions } from './referrals';
import { skillActions } from './skills';
import { tagActions } from './tags';
import { taskEventActions } from './task-events';
import { taskProjectActions } from './task-projects';
import { taskSessionActions } from './task-sessions';
import { taskActions } from './tasks';
import { usageActions } from './usage';
import { vaultDocumentActions } from './vault-documents';
import { voiceActions } from './voice';
import { webActions } from './web';
import { workspaceActions } from './workspace';

/**
 * Joins the families into one flat list when the module loads. Importing a family is not enough:
 * without its spread line here, its actions stay out of ACTIONS. The imports are alphabetical but
 * this list is not: vaultDocumentActions is imported before voiceActions and spread after
 * webActions, so sorting these lines would change what lists show. Spreading copies references and
 * drops no duplicates, so an action held by two families would appear twice. A definitions module
 * that read ACTIONS while loading would close an import cycle and fail, because one of the two
 * would be read before it is set.
 */
export const ACTIONS = [
  ...appGuideActions,
  ...assistantActions,
  ...attachmentActions,
  ...codeActions,
  ...assistantChatActions,
  ...dictionaryActions,
  ...entityTranscriptionActions,
  ...entityVersionActions,
  ...feedbackActions,
  ...fileActions,
  ...flowActivityActions,
  ...flowCardActions,
  ...flowContinuityActions,
  ...flowFieldActions,
  ...flowActions,
  ...folderActions,
  ...graphActions,
  ...historyActions,
  ...languageActions,
  ...linkActions,
  ...localFileActions,
  ...mcpTokenActions,
  ...mcpActions,
  // The family `media` stands here and has no action yet.
  ...noteBookmarkActions,
  ...noteTranscriptionActions,
  ...noteVersionActions,
  ...noteActions,
  ...preferenceActions,
  ...processActions,
  ...profileActions,
  ...readerActions,
  ...readerAnnotationActions,
  ...readerBookmarkActions,
  ...referralActions,
  ...skillActions,
  ...tagActions,
  ...taskEventActions,
  ...taskProjectActions,
  ...taskSessionActions,
  ...taskActions,
  ...usageActions,
  ...voiceActions,
  ...webActions,
  ...vaultDocumentActions,
  ...workspaceActions,
];
