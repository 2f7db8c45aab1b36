/**
 * Microphones in place of the computer's own, for tests and the workbench: each can be pulled, plugged in, made the default one, be
 * busy or fall silent, and the question whether the page may listen can stay open. What a page asks for is written down.
 */
import numbersUrl from '../../sound/numbers.wav?url';

export interface PretendedSound {
  /** Spoken numbers, from "zero" on at each opening. Otherwise a tone. */
  readonly speech?: boolean;
  readonly frequency?: number;
  /** Of the tone, against full strength. */
  readonly decibels?: number;
}

/** What microphones give that are broken, that are far away, and that work. */
export const SOUNDS = {
  'exact zeros': { decibels: -Infinity },
  'a hum': { frequency: 100, decibels: -60 },
  'spoken numbers': { speech: true },
} as const satisfies Readonly<Record<string, PretendedSound>>;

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
  /** Also for those who have it open. */
  readonly give: (sound: PretendedSound) => void;
  /** From now on each opening ends by itself after that time. */
  readonly dieAfter: (ms: number | undefined) => void;
}

export interface PretendedMicrophones {
  /** With the group of another one it belongs to the same device. */
  readonly add: (name: string, sound?: PretendedSound, group?: string) => PretendedMicrophone;
  readonly all: () => readonly PretendedMicrophone[];
  /** "asks" leaves the question open until it is set to an answer; "denied" ends what is open, too. */
  readonly setPermission: (permission: 'granted' | 'denied' | 'asks') => void;
  /** The ids of what was asked for; "default" where no device was named. */
  readonly requests: readonly string[];
  /** The names of the microphones that somebody has open. */
  readonly open: () => readonly string[];
  /** Ends when so many whole words have been said from now on, into the microphone that was opened last. */
  readonly hearWords: (count: number) => Promise<void>;
  /** Gives the page its own microphones again. */
  readonly remove: () => void;
}

interface Own extends PretendedMicrophone {
  readonly state: {
    isThere: boolean;
    isBusy: boolean;
    isSilent: boolean;
    sound: PretendedSound;
    /** In milliseconds, of each opening. */
    life: number | undefined;
  };
  /** One for each opening, with its loudness. */
  readonly volumes: Map<GainNode, number>;
}

interface Opening {
  readonly volume: GainNode;
  /** No device was named. */
  readonly isDefault: boolean;
  /** Of its track, the track itself among them, that sound. */
  copies: number;
}

/** Where a word stands in its second. */
const WORD_SECONDS = { from: 0.2, to: 0.7 };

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
  /** By the clock of the context. */
  let speechBeganAt = 0;

  const present = () => all.filter(({ state }) => state.isThere);
  const defaultOne = () => (byDefault?.state.isThere ? byDefault : present()[0]);
  // Browsers tell a moment later.
  const tellChange = () => void setTimeout(() => devices.dispatchEvent(new Event('devicechange')));

  const add = (name: string, sound: PretendedSound = {}, group?: string): PretendedMicrophone => {
    const id = `${name.toLowerCase().replaceAll(/\W+/g, '-')}-${microphonesMade++}`;
    const state: Own['state'] = { isThere: true, isBusy: false, isSilent: false, sound, life: undefined };
    const volumes = new Map<GainNode, number>();
    const own: Own = {
      id,
      name,
      get sound() {
        return state.sound;
      },
      group: group ?? `group of ${id}`,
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
      give(next) {
        state.sound = next;
        for (const [volume] of volumes) void connectSound(own, volume);
      },
      dieAfter: (ms) => void (state.life = ms),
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
  const dress = (track: MediaStreamTrack, own: Own, opening: Opening): MediaStreamTrack => {
    const { volume, isDefault } = opening;
    tracks.set(track, own);
    opening.copies += 1;
    const { clone, stop } = track;
    // As Chrome does it, and in the language of the system.
    Object.defineProperty(track, 'label', { value: isDefault ? `Default - ${own.name}` : own.name });
    track.getSettings = () => ({ deviceId: isDefault ? 'default' : own.id, groupId: own.group });
    track.clone = () => dress(clone.call(track), own, opening);
    track.stop = () => {
      stop.call(track);
      if (!tracks.delete(track)) return;
      opening.copies -= 1;
      if (opening.copies > 0) return;
      // Nobody hears it any more.
      sources.get(volume)?.stop();
      volume.disconnect();
      own.volumes.delete(volume);
    };
    return track;
  };

  const sources = new WeakMap<GainNode, AudioScheduledSourceNode>();
  const connectSound = async (own: Own, volume: GainNode) => {
    const { state, volumes } = own;
    const { sound } = state;
    const { speech: speaks, frequency = 440, decibels = -20 } = sound;
    const source = speaks
      ? new AudioBufferSourceNode(context, { buffer: await speech, loop: true })
      : new OscillatorNode(context, { frequency });
    // Another one may have been asked for since.
    if (state.sound !== sound) return;
    sources.get(volume)?.disconnect();
    sources.set(volume, source);
    // The root mean square of a sine is 3 dB under its peak.
    const loudness = speaks ? 1 : 10 ** ((decibels + 3.01) / 20);
    volumes.set(volume, loudness);
    volume.gain.value = state.isSilent ? 0 : loudness;
    source.connect(volume);
    source.start();
    if (speaks) speechBeganAt = context.currentTime;
  };

  const play = async (own: Own, isDefault: boolean): Promise<MediaStream> => {
    const { state, volumes } = own;
    const destination = new MediaStreamAudioDestinationNode(context, { channelCount: 1 });
    // Silent until it has its sound.
    const volume = new GainNode(context, { gain: 0 });
    volumes.set(volume, 0);
    volume.connect(destination);
    await connectSound(own, volume);
    const [track] = destination.stream.getAudioTracks();
    if (!track) throw new DOMException('Could not start audio source', 'NotReadableError');
    dress(track, own, { volume, isDefault, copies: 0 });
    if (state.life !== undefined) setTimeout(() => end(track), state.life);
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
    const isDefault = !id || id === 'default';
    const own = isDefault ? defaultOne() : present().find((one) => one.id === id);
    if (!own) throw new OverconstrainedError('deviceId');
    if (own.state.isBusy) throw new DOMException('Could not start audio source', 'NotReadableError');
    return play(own, isDefault);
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
      if (isAllowed === false) for (const track of tracks.keys()) end(track);
    },
    requests,
    open: () => [...tracks].flatMap(([{ readyState }, { name }]) => (readyState === 'live' ? [name] : [])),
    async hearWords(count) {
      const { from, to } = WORD_SECONDS;
      const next = Math.max(0, Math.ceil(context.currentTime - speechBeganAt - from));
      const end = speechBeganAt + next + count - 1 + to;
      while (context.currentTime < end) {
        await new Promise((resolve) => setTimeout(resolve, (end - context.currentTime) * 1000));
      }
    },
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
