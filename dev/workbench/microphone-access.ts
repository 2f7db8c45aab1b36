/** What the pretended host answers about microphones: the system allows them, and each use of one is a session with a number. */
import type { RecordingHost } from '../host/recording-host';

export function answerForMicrophones({ answers }: RecordingHost): void {
  let sessions = 0;
  answers.set('microphoneAccessStatus', 'granted');
  answers.set('microphoneAccessPending', false);
  answers.set('audioCapture.begin', () => ++sessions);
  answers.set('audioCapture.recover', false);
}
