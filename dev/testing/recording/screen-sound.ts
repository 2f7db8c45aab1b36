/**
 * Answers a page that asks for a screen and its sound, as the desktop host does without a question: the computer plays a tone or spoken
 * numbers, on its default output or on another one. Headless Chromium would share the sound of the microphone instead.
 */
import numbersUrl from '../../sound/numbers.wav?url';

/** How a request for the screen ends. */
export const SCREEN_ANSWERS = ['sound', 'no sound', 'refused', 'failed', 'asks', 'ended'] as const;
export type ScreenAnswer = (typeof SCREEN_ANSWERS)[number];

/** The sound of the default output, or of all. */
export type Loopback = 'loopback' | 'loopbackAllDevices';

export interface PretendedScreen {
  /** Holds for the requests that come. "asks" leaves them open until there is another answer. */
  readonly answerWith: (answer: ScreenAnswer) => void;
  readonly share: (loopback: Loopback) => void;
  /** Where the computer plays. The default output is silent while it plays on another. */
  readonly play: (output: 'default' | 'another' | 'none') => void;
  /** Ends what is shared, as when an output is pulled. */
  readonly end: () => void;
  /** What somebody has open, each sound and picture by itself. */
  readonly open: () => readonly string[];
  /** What was asked for. */
  readonly requests: readonly Loopback[];
  readonly remove: () => void;
}

/** Where the numbers begin, so that two people who count never say the same. */
const SPEECH_FROM_SECOND = 8;

export function pretendScreen({ frequency = 1000, decibels = -20, speech = false } = {}): PretendedScreen {
  const context = new AudioContext();
  const tracks = new Map<MediaStreamTrack, string>();
  const volumes = new Map<GainNode, Loopback>();
  const requests: Loopback[] = [];
  let answer: ScreenAnswer = 'sound';
  let loopback: Loopback = 'loopback';
  let output: 'default' | 'another' | 'none' = 'default';
  let tellAnswer = (): void => undefined;

  // The root mean square of a sine is 3 dB under its peak.
  const loudness = speech ? 1 : 10 ** ((decibels + 3.01) / 20);
  const loudnessOf = (of: Loopback) => {
    const isHeard = output === 'default' || (output === 'another' && of === 'loopbackAllDevices');
    return isHeard ? loudness : 0;
  };
  const end = (track: MediaStreamTrack) => {
    if (track.readyState === 'ended') return;
    // A track that a script stops says nothing.
    track.stop();
    track.dispatchEvent(new Event('ended'));
  };

  const handOut = (track: MediaStreamTrack, name: string, onStop = (): void => undefined) => {
    tracks.set(track, name);
    const { stop } = track;
    track.stop = () => {
      stop.call(track);
      tracks.delete(track);
      onStop();
    };
  };

  const numbers = speech
    ? fetch(numbersUrl).then(async (file) => context.decodeAudioData(await file.arrayBuffer()))
    : undefined;
  const playInto = async (volume: GainNode) => {
    const buffer = await numbers;
    const source = buffer
      ? new AudioBufferSourceNode(context, { buffer, loop: true })
      : new OscillatorNode(context, { frequency });
    source.connect(volume);
    if (source instanceof AudioBufferSourceNode) source.start(0, SPEECH_FROM_SECOND);
    else source.start();
  };

  const sound = (shared: Loopback): MediaStreamTrack[] => {
    const destination = new MediaStreamAudioDestinationNode(context);
    const volume = new GainNode(context, { gain: loudnessOf(shared) });
    volume.connect(destination);
    void playInto(volume);
    volumes.set(volume, shared);
    const made = destination.stream.getAudioTracks();
    for (const track of made) {
      handOut(track, shared, () => {
        volumes.delete(volume);
        volume.disconnect();
      });
      Object.defineProperty(track, 'label', { value: 'System Audio' });
      track.getSettings = () => ({ deviceId: shared });
    }
    return made;
  };
  const picture = (): MediaStreamTrack[] => {
    const canvas = document.createElement('canvas');
    canvas.getContext('2d');
    const made = canvas.captureStream().getVideoTracks();
    for (const track of made) handOut(track, 'picture');
    return made;
  };

  const getDisplayMedia = async (wanted: DisplayMediaStreamOptions = {}): Promise<MediaStream> => {
    if (wanted.video === false) throw new TypeError('A screen has a picture');
    requests.push(loopback);
    while (answer === 'asks') await new Promise<void>((resolve) => (tellAnswer = resolve));
    if (answer === 'refused') throw new DOMException('Permission denied', 'NotAllowedError');
    if (answer === 'failed') throw new DOMException('Could not start audio source', 'NotReadableError');
    const shared = answer === 'no sound' || !wanted.audio ? [] : sound(loopback);
    if (answer === 'ended') shared.forEach(end);
    return new MediaStream([...picture(), ...shared]);
  };
  const { mediaDevices } = navigator;
  Object.defineProperty(mediaDevices, 'getDisplayMedia', { configurable: true, value: getDisplayMedia });

  return {
    answerWith(next) {
      answer = next;
      tellAnswer();
    },
    share: (next) => void (loopback = next),
    play(next) {
      output = next;
      for (const [volume, of] of volumes) volume.gain.value = loudnessOf(of);
    },
    end: () => [...tracks.keys()].forEach(end),
    open: () => [...tracks].flatMap(([{ readyState }, name]) => (readyState === 'live' ? [name] : [])),
    requests,
    remove() {
      for (const track of tracks.keys()) end(track);
      void context.close();
      Reflect.deleteProperty(mediaDevices, 'getDisplayMedia');
    },
  };
}
