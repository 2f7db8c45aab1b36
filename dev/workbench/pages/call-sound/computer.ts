/** A computer that plays a tone, or `speech`, and has two microphones, which count aloud. */
import { answerForLinuxAudio, type PretendedLinuxAudio } from '../../../host/linux-audio';
import { answerForScreenSound } from '../../../host/system-audio-scope';
import { type PretendedMicrophones, pretendMicrophones } from '../../../testing/recording/microphones';
import { type PretendedScreen, pretendScreen } from '../../../testing/recording/screen-sound';
import { host } from '../../host';

export interface PretendedComputer {
  readonly microphones: PretendedMicrophones;
  readonly screen: PretendedScreen;
  /** Only with Linux and a host. */
  readonly linux: PretendedLinuxAudio | undefined;
  readonly switchOff: () => void;
}

export function startComputer(hasLinux: boolean, { speech = false } = {}): PretendedComputer {
  const microphones = pretendMicrophones();
  microphones.add('Desk', { speech: true });
  const headset = microphones.add('Headset', { speech: true });
  const screen = pretendScreen({ speech });
  const platform = host?.answers.get('platform');
  host?.answers.set('platform', 'win32');
  if (host) answerForScreenSound(host, screen);
  return {
    microphones,
    screen,
    linux: host && hasLinux ? answerForLinuxAudio(host, microphones, { headset }) : undefined,
    switchOff() {
      screen.remove();
      microphones.remove();
      host?.answers.set('platform', platform);
    },
  };
}
