/** Every table of texts of the workspace, each under the name of its feature. */
import { moduleTexts } from '@/foundation/screens/module-texts';
import { clipboardTexts } from './clipboard-history/clipboard-texts';
import { crmTexts } from './crm/crm-texts';
import { fieldIssueTexts } from './crm/field-issue-texts';
import { draftTexts } from './entities/drafts/draft-texts';
import { entityActionTexts } from './entity-actions/entity-action-texts';
import { folderTexts } from './folders/folder-texts';
import { notesTexts } from './notes/notes-texts';
import { openEditorTexts } from './open-editors/open-editor-texts';
import { processTexts } from './processes/process-texts';
import { referenceTexts } from './references/reference-texts';
import { taskTexts } from './tasks/task-texts';
import { vaultTexts } from './vault/vault-texts';

/**
 * The keys are what callers look a feature up by, and some differ from the import: `drafts` holds
 * the texts from `entities/drafts`, and `fieldIssues` stands beside `crm` although its table lies
 * in that folder. Tables are referenced, not merged, so equal text names in two features don't
 * collide. The type is inferred, so a table entered here is typed at once.
 */
export const WORKSPACE_TEXTS = {
  clipboard: clipboardTexts,
  crm: crmTexts,
  drafts: draftTexts,
  entityActions: entityActionTexts,
  fieldIssues: fieldIssueTexts,
  folders: folderTexts,
  modules: moduleTexts,
  notes: notesTexts,
  openEditors: openEditorTexts,
  processes: processTexts,
  references: referenceTexts,
  tasks: taskTexts,
  vault: vaultTexts,
};
