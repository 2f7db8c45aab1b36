/** Does for the workbench what a window's shell does: it shows the page that is asked for, and asks for passwords. */
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { type PageId, useUiStore } from '@/foundation/screens/ui-store';
import { hasPendingAssistantPrompt, OPEN_ASSISTANT_EVENT } from '@/guide/assistant-prompt';
import { useOnboardingStore } from '@/guide/onboarding-store';
import { mountDocumentPasswordPrompt } from '@/workspace/notes/document-password';
import { isDeskOpen } from './desk/address';
import { useDesk } from './desk/desk-state';
import { showOnDesk } from './desk/show-on-desk';

const PAGES: Partial<Record<PageId, string>> = {
  tasks: 'Tasks',
  crm: 'Flows',
  processes: 'Processes',
  clipboard: 'Clipboard',
};

useUiStore.subscribe(({ pendingPage, pendingOpenDocId, clearPendingPage }) => {
  if (pendingPage === null) return;
  clearPendingPage();
  if (isDeskOpen()) return showOnDesk(pendingPage);
  // The tour stands on the guide's own page, whatever it speaks of.
  if (location.hash === '#Guide' && useOnboardingStore.getState().visible) return;
  const pageOfNotes = hasPendingAssistantPrompt() ? 'Assistant' : pendingOpenDocId === null ? 'Folders' : 'Notes';
  const page = pendingPage === 'dictate' ? pageOfNotes : PAGES[pendingPage];
  if (page !== undefined) location.hash = page;
  else useNotificationsStore.getState().push(`The workbench has no page “${pendingPage}”.`, 'warning');
});

/** The microphones stand beside the dictation. Who leaves the page of a meeting would end it, and can choose there, too. */
useUiStore.subscribe(({ settingsOpenRequest, settingsSection }, before) => {
  if (settingsOpenRequest === before.settingsOpenRequest || location.hash === '#Meeting') return;
  if (isDeskOpen()) return useDesk.setState({ hasSettings: true });
  location.hash = settingsSection === 'voice' ? 'Dictation' : 'Settings';
});

window.addEventListener(OPEN_ASSISTANT_EVENT, () => (location.hash = 'Assistant'));

mountDocumentPasswordPrompt(async ({ reason, formatLabel }) => {
  const question = reason === 'required' ? `The password of this ${formatLabel}` : 'That was another one. The password';
  const password = prompt(question);
  return password === null ? null : { password, remember: false, replaceStored: false };
});
