/**
 * Every table of texts, each under the name of its feature. This module alone knows them all, and `TextKey`, the type
 * of their keys, is why a text that doesn't exist doesn't compile. A key stands in one table only.
 */
import { editorTexts } from '@/editor/editor-texts';
import { findTexts } from '@/editor/plugins/find/find-texts';
import { imageTexts } from '@/editor/plugins/images/image-texts';
import { accountTexts } from '@/foundation/account/account-texts';
import { backendTexts } from '@/foundation/cloud/backend/backend-texts';
import { failureTexts } from '@/foundation/failures/failure-texts';
import { settingsTexts } from '@/foundation/settings/settings-texts';
import { shortcutTexts } from '@/foundation/shortcuts/shortcut-texts';
import { noteTexts } from '@/text/note-text/note-texts';
import { tableFormulaTexts } from '@/text/tables/table-formula-texts';
import { transcriptTexts } from '@/text/transcript/transcript-texts';
import { uiTexts } from '@/ui/ui-texts';
import { clipboardTexts } from '@/workspace/clipboard-history/clipboard-texts';
import { crmTexts } from '@/workspace/crm/crm-texts';
import { draftTexts } from '@/workspace/entities/drafts/draft-texts';
import { fileTexts } from '@/workspace/files/file-texts';
import { folderTexts } from '@/workspace/folders/folder-texts';
import { notesTexts } from '@/workspace/notes/notes-texts';
import { processTexts } from '@/workspace/processes/process-texts';
import { vaultTexts } from '@/workspace/vault/vault-texts';
import { hostTexts } from './host-texts';

export const DICTIONARY_PARTS = {
  account: accountTexts,
  backend: backendTexts,
  clipboard: clipboardTexts,
  crm: crmTexts,
  drafts: draftTexts,
  editor: editorTexts,
  failures: failureTexts,
  files: fileTexts,
  find: findTexts,
  folders: folderTexts,
  host: hostTexts,
  images: imageTexts,
  notes: notesTexts,
  noteText: noteTexts,
  processes: processTexts,
  settings: settingsTexts,
  shortcuts: shortcutTexts,
  tableFormulas: tableFormulaTexts,
  transcript: transcriptTexts,
  ui: uiTexts,
  vault: vaultTexts,
};

type Parts = typeof DICTIONARY_PARTS;

/** The key of a text; its plural forms belong to it and are not asked for by themselves. */
export type TextKey = Exclude<{ [P in keyof Parts]: keyof Parts[P] & string }[keyof Parts], `${string}#${string}`>;
