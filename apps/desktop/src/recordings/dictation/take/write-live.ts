/** Shows a take's words while they are spoken, where the person wants that and the service can. */
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { startCaptureTextBackup } from '@/recordings/audio/backup/text-backup';
import { translateNow } from '@/recordings/translate';
import { startLiveDictation } from '../dictation-realtime';
import { type DictationTake, previewText, show, type TakePorts } from './take';

export function writeLive(ports: TakePorts, take: DictationTake, stream: MediaStream, stop: () => void): void {
  const { capture, recoveryId } = take;
  if (!capture) return;
  take.live = startLiveDictation(stream, capture, {
    onText(text, isFinal) {
      show(ports, take, { text });
      previewText(take, text);
      if (!isFinal || text === take.text) return;
      take.text = text;
      // It tells by itself when it can't be saved, and the recording is there, too.
      startCaptureTextBackup(recoveryId, text).catch(() => undefined);
    },
    onRecordingOnly(code, reason) {
      take.live = undefined;
      const message = translateNow('realtimeRecordingOnly.dictation');
      const notice = { message, detail: `code=${code || 'none'} ${reason}`, context: 'dictation' };
      useNotificationsStore.getState().pushLog(notice, 'warning', { notify: true });
    },
    onLimit: stop,
  });
}
