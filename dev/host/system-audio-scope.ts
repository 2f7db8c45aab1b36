/** The host's say in what a page hears of the computer: the default output, or all of them. It must ask before each request. */
import type { PretendedScreen } from '../testing/recording/screen-sound';
import type { RecordingHost } from './recording-host';

export function answerForScreenSound({ answers }: RecordingHost, screen: PretendedScreen, canShareAll = true): void {
  answers.set('chooseSystemAudioScope', (everyDevice: unknown) => {
    const isAll = everyDevice === true && canShareAll;
    screen.share(isAll ? 'loopbackAllDevices' : 'loopback');
    return isAll === everyDevice;
  });
}
