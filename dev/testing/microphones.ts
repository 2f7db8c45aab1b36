/**
 * Microphones in place of the computer's own, for tests and the workbench: each can be pulled, plugged in, made the default one, be
 * busy or fall silent, and the question whether the page may listen can stay open. What a page asks for is written down.
 */
import numbersUrl from '../sound/numbers.wav?url';

export interface PretendedSound {
  /** Spoken numbers, from "zero" on at each opening. Otherwise a tone. */
  readonly speech?: boolean;
  readonly frequency?: number;
  /** Of the tone, against full strength. */
  readonly decibels?: number;
}

export interface PretendedMicrophone {
  readonly id: string;
  readonly name: string;
  readonly sound: PretendedSound;
  /** Of the device that it belongs to. */
  readonly group: string;
  readonly isThere: () => boolean;
  readonly pull: () => void;
  readonly plugIn: () => void;
  readonly makeDefault: () => void;
  /** Another program has it, and who opens it fails. */
  readonly setBusy: (isBusy: boolean) => void;
  readonly setSilent: (isSilent: boolean) => void;
}

export interface PretendedMicrophones {
  /** With the group of another one it belongs to the same device. */
  readonly add: (name: string, sound?: PretendedSound, group?: string) => PretendedMicrophone;
  readonly all: () => readonly PretendedMicrophone[];
  /** "asks" leaves the question open until it is set to an answer. */
  readonly setPermission: (permission: 'granted' | 'denied' | 'asks') => void;
  /** The ids of what was asked for; "default" where no device was named. */
  readonly requests: readonly string[];
  /** The names of the microphones that somebody has open. */
  readonly open: () => readonly string[];
  /** Gives the page its own microphones again. */
  readonly remove: () => void;
}

interface Own extends PretendedMicrophone {
  readonly state: { isThere: boolean; isBusy: boolean; isSilent: boolean };
  /** One for each opening, with its loudness. */
  readonly volumes: Map<GainNode, number>;
}

/** A device that comes later never bears the id of one before. */
let microphonesMade = 0;

export function pretendMicrophones(): PretendedMicrophones {
  const devices = new EventTarget();
  const context = new AudioContext();
  const speech = fetch(numbersUrl).then(async (file) => context.decodeAudioData(await file.arrayBuffer()));
  const all: Own[] = [];
  const tracks = new Map<MediaStreamTrack, Own>();
  const requests: string[] = [];
  let byDefault: Own | undefined;
  let isAllowed: boolean | undefined = true;
  let tellAnswer = (): void => undefined;

  const present = () => all.filter(({ state }) => state.isThere);
  const defaultOne = () => (byDefault?.state.isThere ? byDefault : present()[0]);
  // Browsers tell a moment later.
  const tellChange = () => void setTimeout(() => devices.dispatchEvent(new Event('devicechange')));

  const add = (name: string, sound: PretendedSound = {}, group?: string): PretendedMicrophone => {
    const id = `${name.toLowerCase().replaceAll(/\W+/g, '-')}-${microphonesMade++}`;
    const state = { isThere: true, isBusy: false, isSilent: false };
    const volumes = new Map<GainNode, number>();
    const own: Own = {
      id,
      name,
      group: group ?? `group of ${id}`,
      sound,
      state,
      volumes,
      isThere: () => state.isThere,
      pull() {
        state.isThere = false;
        for (const [track, of] of tracks) if (of === own) end(track);
        tellChange();
      },
      plugIn() {
        state.isThere = true;
        tellChange();
      },
      makeDefault() {
        byDefault = own;
        tellChange();
      },
      setBusy: (isBusy) => void (state.isBusy = isBusy),
      setSilent(isSilent) {
        state.isSilent = isSilent;
        for (const [volume, loudness] of volumes) volume.gain.value = isSilent ? 0 : loudness;
      },
    };
    all.push(own);
    tellChange();
    return own;
  };

  const end = (track: MediaStreamTrack) => {
    if (track.readyState === 'ended') return;
    // A track that a script stops says nothing.
    track.stop();
    track.dispatchEvent(new Event('ended'));
  };

  /** A made track knows neither the name nor the id of its device. */
  const dress = (track: MediaStreamTrack, own: Own): MediaStreamTrack => {
    tracks.set(track, own);
    const { clone } = track;
    Object.defineProperty(track, 'label', { value: own.name });
    track.getSettings = () => ({ deviceId: own.id, groupId: own.group });
    track.clone = () => dress(clone.call(track), own);
    return track;
  };

  const play = async (own: Own): Promise<MediaStream> => {
    const { speech: speaks, frequency = 440, decibels = -20 } = own.sound;
    const destination = new MediaStreamAudioDestinationNode(context, { channelCount: 1 });
    // The root mean square of a sine is 3 dB under its peak.
    const loudness = speaks ? 1 : 10 ** ((decibels + 3.01) / 20);
    const volume = new GainNode(context, { gain: own.state.isSilent ? 0 : loudness });
    own.volumes.set(volume, loudness);
    const source = speaks
      ? new AudioBufferSourceNode(context, { buffer: await speech, loop: true })
      : new OscillatorNode(context, { frequency });
    source.connect(volume).connect(destination);
    source.start();
    const [track] = destination.stream.getAudioTracks();
    if (track) dress(track, own);
    return destination.stream;
  };

  const allowed = async () => {
    while (isAllowed === undefined) await new Promise<void>((resolve) => (tellAnswer = resolve));
    return isAllowed;
  };
  const getUserMedia = async ({ audio }: MediaStreamConstraints): Promise<MediaStream> => {
    const id = wantedDevice(audio);
    requests.push(id ?? 'default');
    if (!(await allowed())) throw new DOMException('Permission denied', 'NotAllowedError');
    if (present().length === 0) throw new DOMException('Requested device not found', 'NotFoundError');
    const own = id && id !== 'default' ? present().find((one) => one.id === id) : defaultOne();
    if (!own) throw new OverconstrainedError('deviceId');
    if (own.state.isBusy) throw new DOMException('Could not start audio source', 'NotReadableError');
    return play(own);
  };

  const enumerateDevices = async (): Promise<MediaDeviceInfo[]> => {
    const entry = (deviceId: string, label: string, groupId: string, kind: MediaDeviceKind = 'audioinput') => {
      const info = { deviceId, label, groupId, kind };
      return { ...info, toJSON: () => info };
    };
    const first = defaultOne();
    return [
      ...(first ? [entry('default', `Default - ${first.name}`, first.group)] : []),
      ...present().map((own) => entry(own.id, own.name, own.group)),
      entry('speakers', 'Speakers', 'speakers', 'audiooutput'),
    ];
  };

  const value = Object.assign(devices, { getUserMedia, enumerateDevices });
  Object.defineProperty(navigator, 'mediaDevices', { configurable: true, value });
  return {
    add,
    all: () => all,
    setPermission(permission) {
      isAllowed = permission === 'asks' ? undefined : permission === 'granted';
      tellAnswer();
    },
    requests,
    open: () => [...tracks].flatMap(([{ readyState }, { name }]) => (readyState === 'live' ? [name] : [])),
    remove() {
      for (const track of tracks.keys()) end(track);
      void context.close();
      Reflect.deleteProperty(navigator, 'mediaDevices');
    },
  };
}

function wantedDevice(audio: MediaStreamConstraints['audio']): string | undefined {
  const wanted = typeof audio === 'object' ? audio.deviceId : undefined;
  const exact = typeof wanted === 'object' && !Array.isArray(wanted) ? wanted.exact : wanted;
  return typeof exact === 'string' ? exact : exact?.[0];
}
