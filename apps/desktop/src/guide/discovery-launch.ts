/** Lets a person try a feature from its card. Nothing opens that belongs to a module which is switched off. */
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { isPageEnabled } from '@/foundation/screens/module-registry';
import { useModulesStore } from '@/foundation/screens/modules-store';
import { type PageId, useUiStore } from '@/foundation/screens/ui-store';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { useNoteSplitStore } from '@/workspace/notes/note-split';
import { isBlankPanel, isEntitySplitPanel } from '@/workspace/notes/note-split-layout';
import { useNotesActionsStore } from '@/workspace/notes/notes-actions';
import { requestAssistantOpen, requestTaskComposer, setPendingAssistantPrompt } from './assistant-prompt';
import type { DiscoverId } from './discovery-catalog';
import type { guideTexts } from './guide-texts';
import { startTour } from './tour-actions';
import { translateNow } from './translate';

/** False when there was nothing to open, or the card has more to explain. */
type Launch = () => boolean | Promise<boolean>;

/**
 * These are the functions and not their results, so each launch reads the state of its own moment
 * instead of the one at load.
 */
const ui = useUiStore.getState;
const notesPage = useNotesActionsStore.getState;

/**
 * Not every feature has an entry, paste_last for one, so callers must allow for a missing launch.
 */
export const LAUNCHES: Readonly<Partial<Record<DiscoverId, Launch>>> = {
  any_app: () => startTour('dictate'),
  // Doesn't go through opens: a new note is requested, yet the result is false, because the card
  // still has to explain how to dictate into it.
  note_dictation() {
    ui().requestPage('dictate');
    notesPage().triggerNewNote();
    return false;
  },
  output_language: () => opens(() => ui().requestOpenSettings('voice')),
  prompt: () => opens(() => ui().requestOpenSettings('widget')),
  meeting: () =>
    opens(() => {
      ui().requestPage('dictate');
      notesPage().requestMeetingInNewNote('presencial');
    }),
  summary: () =>
    withCurrentNote((noteId) => {
      // Put in place before the panel is asked to open, since the panel takes the waiting prompt
      // when it opens. This one names its note and is sent without the person.
      setPendingAssistantPrompt(translateNow('discover.item.summary.prompt'), { send: true, noteId });
      requestAssistantOpen();
    }),
  assistant_folders: () => askAssistant('discover.item.assistant_folders.prompt'),
  assistant_notes: () => askAssistant('discover.item.assistant_notes.prompt'),
  assistant_tasks: () => askAssistant('discover.item.assistant_tasks.prompt'),
  assistant_flows: () => askAssistant('discover.item.assistant_flows.prompt'),
  assistant_search: () => askAssistant('discover.item.assistant_search.prompt'),
  assistant_tags: () => askAssistant('discover.item.assistant_tags.prompt'),
  // With the module switched off, showPage gives false and the composer is never asked for.
  tasks: () => showPage('tasks') && opens(requestTaskComposer),
  flows: () => showPage('crm'),
  graph_links: () => showPage('graph'),
  split: () =>
    withCurrentNote((noteId) => {
      const { isSplit, initSplit, canAddPanel, addBlankPanel } = useNoteSplitStore.getState();
      ui().requestPage('dictate');
      // The split starts from the current note, and only then is there a layout to add a blank
      // panel to. When no panel can be added, the launch still counts as opened.
      if (!isSplit()) initSplit(noteId);
      if (canAddPanel()) addBlankPanel();
    }),
  versions: () =>
    withCurrentNote((noteId) => {
      ui().requestPage('dictate');
      notesPage().requestVersionHistory(noteId);
    }),
  clipboard: () => showPage('processes') && opens(() => ui().openActivity('clipboard')),
  connect_ai: openConnectorDashboard,
};

/**
 * Gives an action without a result the true that a launch reports, so that it can end a chain of
 * conditions.
 */
function opens(open: () => void): boolean {
  open();
  return true;
}

function showPage(page: PageId): boolean {
  // A page that is switched off ends this before requestPage, so no pending page is left behind.
  return isPageEnabled(page, useModulesStore.getState().enabled) && opens(() => ui().requestPage(page));
}

function withCurrentNote(act: (noteId: string) => void): boolean {
  const noteId = currentNoteId();
  return noteId !== null && opens(() => act(noteId));
}

/**
 * The id of the note that the person is in, or null. In a split the active panel decides, and a
 * blank or entity panel has an id that isn't a note's, so it gives null.
 */
function currentNoteId(): string | null {
  const { noteOpen, openNoteId } = ui();
  const { isSplit, activeId } = useNoteSplitStore.getState();
  if (!noteOpen) return null;
  if (!isSplit()) return openNoteId;
  return activeId === null || isBlankPanel(activeId) || isEntitySplitPanel(activeId) ? null : activeId;
}

/** The person reads the words first, and sends them. */
function askAssistant(prompt: keyof typeof guideTexts): boolean {
  // Translated at the click, so the words follow the language in use then. It replaces a prompt
  // that was still waiting.
  setPendingAssistantPrompt(translateNow(prompt));
  // On this page the event is enough. From any other, the right rail is set to the assistant's tab
  // before the page is requested, and the prompt waits until the panel takes it.
  if (ui().shownPage === 'dictate') return opens(requestAssistantOpen);
  ui().setRightRailOpen(true);
  ui().setRightRailTab('asistente');
  return opens(() => ui().requestPage('dictate'));
}

async function openConnectorDashboard(): Promise<boolean> {
  const site = import.meta.env.VITE_WEB_SITE_URL;
  const language = useSettingsStore.getState().uiLanguage === 'es' ? '/es' : '';
  try {
    const host = getDesktopBridge();
    // Thrown inside the try, so that a missing site or bridge ends like a failed opening: logged,
    // told to the person, and false.
    if (!site || !host?.openExternal) throw new Error('Nothing can open the web site');
    // A slash at the end of the site's address is cut, so the path starts with just one:
    // /es/dashboard/mcp in Spanish, /dashboard/mcp otherwise.
    await host.openExternal(`${site.replace(/\/$/, '')}${language}/dashboard/mcp`);
    return true;
  } catch (failure) {
    logErrorOnly('discover.connect-ai', failure);
    useNotificationsStore.getState().pushError(translateNow('settings.mcp.openError'), failure);
    return false;
  }
}
