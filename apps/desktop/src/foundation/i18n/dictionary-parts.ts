/**
 * The tables of texts that every page starts with, each under the name of its feature. Those of the workspace, the guide, the
 * assistant, the drawing screen, exports and the server's codes come with these, so that a note on a phone doesn't wait for them.
 * `TextKey`, the type of all their keys, is why a text that doesn't exist doesn't compile. A key stands in one table only.
 */
import type { ASSISTANT_TEXTS } from '@/assistant/assistant-texts';
import { editorTexts } from '@/editor/editor-texts';
import { autocompleteTexts } from '@/editor/plugins/autocomplete/autocomplete-texts';
import type { menuTexts } from '@/editor/menus/menu-texts';
import type { drawingTexts } from '@/editor/plugins/drawing/screen/drawing-texts';
import { findTexts } from '@/editor/plugins/find/find-texts';
import { imageTexts } from '@/editor/plugins/images/image-texts';
import type { reviewTexts } from '@/editor/plugins/review/view/review-texts';
import { accountTexts } from '@/foundation/account/account-texts';
import { backendTexts } from '@/foundation/cloud/backend/backend-texts';
import { failureTexts } from '@/foundation/failures/failure-texts';
import type { serverCodeTexts } from '@/foundation/failures/server-code-texts';
import { settingsTexts } from '@/foundation/settings/settings-texts';
import { shortcutTexts } from '@/foundation/shortcuts/shortcut-texts';
import type { guideTexts } from '@/guide/guide-texts';
import type { RECORDING_TEXTS } from '@/recordings/recording-texts';
import type { exportTexts } from '@/text/export/export-texts';
import { noteTexts } from '@/text/note-text/note-texts';
import { tableFormulaTexts } from '@/text/tables/table-formula-texts';
import { transcriptTexts } from '@/text/transcript/transcript-texts';
import { uiTexts } from '@/ui/ui-texts';
import { fileTexts } from '@/workspace/files/file-texts';
import type { windowTexts } from '@/window/window-texts';
import type { actionPreviewTexts } from '@/workspace/entity-actions/action-preview-texts';
import type { WORKSPACE_TEXTS } from '@/workspace/workspace-texts';
import { hostTexts } from './host-texts';

export const DICTIONARY_PARTS = {
  account: accountTexts,
  autocomplete: autocompleteTexts,
  backend: backendTexts,
  editor: editorTexts,
  failures: failureTexts,
  files: fileTexts,
  find: findTexts,
  host: hostTexts,
  images: imageTexts,
  noteText: noteTexts,
  settings: settingsTexts,
  shortcuts: shortcutTexts,
  tableFormulas: tableFormulaTexts,
  transcript: transcriptTexts,
  ui: uiTexts,
};

type Parts = typeof DICTIONARY_PARTS &
  typeof ASSISTANT_TEXTS &
  typeof RECORDING_TEXTS &
  typeof WORKSPACE_TEXTS & {
    readonly actionPreview: typeof actionPreviewTexts;
    readonly guide: typeof guideTexts;
    readonly drawing: typeof drawingTexts;
    readonly export: typeof exportTexts;
    readonly menus: typeof menuTexts;
    readonly review: typeof reviewTexts;
    readonly serverCodes: typeof serverCodeTexts;
    readonly window: typeof windowTexts;
  };

/** The key of a text; its plural forms belong to it and are not asked for by themselves. */
export type TextKey = Exclude<{ [P in keyof Parts]: keyof Parts[P] & string }[keyof Parts], `${string}#${string}`>;
