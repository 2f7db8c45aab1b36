/**
 * A window of the app in which recordings become text, for browser tests that close windows in the midst of it. It is loaded into a
 * frame, with what it needs in that frame's `window.world`.
 */
import { answerFromProcess, hostProcess } from '@dev/host/process';
import { answerForMedia } from '@dev/host/media/bridge';
import { linksAtWork } from '@dev/host/media/links';
import { recordingHost } from '@dev/host/recording-host';
import { fieldsOf, textOrNull } from '@/domain/unknown-value';

declare global {
  interface Window {
    readonly world?: {
      readonly cloudUrl: string;
      readonly hostUrl: string;
      /** This computer has a speech engine, and the cloud never stands in for it. */
      readonly hasEngine: boolean;
    };
  }
}

const { cloudUrl = '', hostUrl = '', hasEngine = false } = window.world ?? {};
export const host = recordingHost();
const files = hostProcess(hostUrl);
answerFromProcess(host, files);
answerForMedia(host, files, { enabled: hasEngine, cloudFallback: false });
Object.assign(window, { quenvarlis: host.bridge });

// Some modules look for a host only while they load.
const [
  { setAccountSession },
  { getAccountLocalOwner },
  { backendTokenOwner },
  { getLiveBackendClient },
  jobs,
  capture,
  backend,
  notes,
  notices,
  work,
] = await Promise.all([
  import('@/foundation/account/account-session'),
  import('@/foundation/account/account-local'),
  import('@/foundation/cloud/backend/backend-token'),
  import('@/foundation/cloud/backend/live-client'),
  import('@/recordings/transcription/jobs/transcription-store'),
  import('@/recordings/transcription/jobs/start-notes-capture'),
  import('@/workspace/notes/documents-backend'),
  import('@/workspace/notes/documents-store'),
  import('@/foundation/failures/notifications'),
  import('@/workspace/processes/processes-store'),
]);
export { linksAtWork };
export const { useTranscriptionStore } = jobs;
export const { useDocumentsStore } = notes;
export const { startNotesCapture } = capture;
export const { documentsBackend } = backend;
export const { useNotificationsStore } = notices;
export const { useProcessesStore } = work;

export async function signIn(email: string): Promise<void> {
  const token = await (await fetch(`${cloudUrl}/control/token`, { method: 'POST', body: email })).text();
  // As in the app, the live line knows the account before anything else does.
  await new Promise((known) => getLiveBackendClient()?.setAuth(() => Promise.resolve(token), known));
  await setAccountSession({ ownerId: backendTokenOwner(token) ?? '', token });
}

/** As the next window would find them. */
export function storedJobs(): unknown {
  const { raw } = fieldsOf(host.bridge.transcriptionCheckpoint?.('jobs', getAccountLocalOwner()));
  return JSON.parse(textOrNull(raw) ?? '[]');
}
