/** Sends what was said, and gives the text to whoever began the take. */
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { startCaptureTextBackup } from '@/recordings/audio/backup/text-backup';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { type DictationRequest, transcribeDictationTake, withPersonalVocabulary } from '../dictation-flow';
import { countTakeOutcome } from './outcome';
import { closeTake, type DictationTake, previewText, show, type TakePorts } from './take';

type PieceFields = Pick<DictationRequest, 'request_id' | 'capture_lease_id' | 'onResponseHeaders'>;

/**
 * The request hangs on `end`, not on `stop`: a person who has finished speaking still gets the
 * text, while giving up the take aborts the signal. Without a capture session, the recovery id
 * serves as the session id.
 */
export async function sendPiece(
  { capture, recoveryId, end, engine, options, process }: DictationTake,
  audio: Blob,
  fields: PieceFields,
): Promise<string> {
  const request: DictationRequest = {
    ...fields,
    audio,
    session_id: capture?.sessionId ?? recoveryId,
    signal: end.signal,
    prompt: withPersonalVocabulary(options.prompt),
    destination_class: 'document',
    destination_app: 'Quenvarlis',
  };
  const { text } = await transcribeDictationTake(request, engine, (event) =>
    useProcessesStore.getState().appendEvent(process.id, event),
  );
  return text.trim();
}

export function deliverText(ports: TakePorts, take: DictationTake, text: string): void {
  // It tells by itself when it can't be saved.
  startCaptureTextBackup(take.recoveryId, text).catch(() => undefined);
  // Being async, this turns even a synchronous throw of the bridge into a rejection, which is
  // logged, and the steps below still run.
  const tellHost = async () => getDesktopBridge()?.reportNoteDictationFinal?.(text);
  tellHost().catch((failure: unknown) => logErrorOnly('dictation.final', failure));
  // An earlier take changes nothing in the store here, but its own process still completes.
  show(ports, take, { status: 'done', text, error: null, voiceIssue: null, failedTake: null });
  previewText(take, text);
  countTakeOutcome(take, { kind: 'ok' });
  take.process.complete('transcribe.completed');
  // Calls `onEnd` only while the take is in `shelf.open`, so a second delivery can't call it
  // again.
  closeTake(ports, take, text);
}
