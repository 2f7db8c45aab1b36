/**
 * Sound on a Linux computer, as the host arranges it: what is played becomes an input among the microphones, a new one for each output,
 * and the microphone of a headset comes back under another id when it is used for a call.
 */
import type { PretendedMicrophone, PretendedMicrophones } from '../testing/recording/microphones';
import type { RecordingHost } from './recording-host';

export const LINUX_SOURCE = 'Quenvarlis system audio';

export interface PretendedLinuxAudio {
  /** The computer plays on another output from now on, and the source that the page has is silent. */
  readonly movePlayback: () => void;
  /** The source is gone, as when the sound service starts anew. */
  readonly loseSource: () => void;
  /** Nothing plays into the source any more, or something does again. */
  readonly reportLoss: (isLost: boolean) => void;
  /** So many of the next sources have a twin of the same name, which plays something else. */
  readonly addTwins: (count: number) => void;
  /** Two outputs play at once. */
  readonly splitPlayback: (isSplit: boolean) => void;
  /** What the host holds for the page. */
  readonly held: () => readonly string[];
}

interface LinuxComputer {
  /** Its microphone belongs to a headset. */
  readonly headset?: PretendedMicrophone;
  readonly frequency?: number;
}

export function answerForLinuxAudio(
  { answers, report }: RecordingHost,
  microphones: PretendedMicrophones,
  { headset, frequency = 1000 }: LinuxComputer = {},
): PretendedLinuxAudio {
  let source: PretendedMicrophone | undefined;
  let handsFree: PretendedMicrophone | undefined;
  let hasMoved = false;
  let isSplit = false;
  let twins = 0;

  const releaseSource = () => {
    source?.pull();
    source = undefined;
  };
  const ensureSource = () => {
    if (hasMoved || !source?.isThere()) {
      releaseSource();
      hasMoved = false;
      source = microphones.add(LINUX_SOURCE, { frequency });
      if (twins > 0) microphones.add(LINUX_SOURCE, { frequency: 300 });
      twins = Math.max(0, twins - 1);
    }
    return {
      ok: true,
      label: LINUX_SOURCE,
      sourceName: source.id,
      ...(isSplit && { captureReason: 'split-playback' }),
    };
  };
  const prepareDuplex = ({ microphoneLabel }: { readonly microphoneLabel?: string }) => {
    if (!headset?.isThere() || microphoneLabel !== headset.name) return { ok: true };
    headset.pull();
    handsFree = microphones.add(headset.name, headset.sound, headset.group);
    return { ok: true, duplex: true, switched: true };
  };
  const finishDuplex = () => {
    if (!handsFree) return;
    handsFree.pull();
    handsFree = undefined;
    headset?.plugIn();
  };

  answers.set('platform', 'linux');
  answers.set('linuxAudio.ensureSource', ensureSource);
  answers.set('linuxAudio.releaseSource', releaseSource);
  answers.set('linuxAudio.prepareDuplex', prepareDuplex);
  answers.set('linuxAudio.finishDuplex', finishDuplex);
  return {
    movePlayback() {
      hasMoved = true;
      source?.setSilent(true);
    },
    loseSource: releaseSource,
    reportLoss: (isLost) => report('linuxAudio.onSystemSourceLost', isLost),
    addTwins: (count) => void (twins = count),
    splitPlayback: (next) => void (isSplit = next),
    held: () => [source, handsFree].flatMap((held) => (held ? [held.name] : [])),
  };
}
