/**
 * What both stand-in pages do: they go from the entry page through the waiting room into a call and out of it, as the
 * page's templates draw it. The others of the call live in a frame that the add-on doesn't reach, so that it meets only
 * what a meeting page would have.
 */
export interface MeetingPage {
  /** Lets the person out of the waiting room, and resolves once the call stands. */
  admit(): Promise<void>;
  /** Somebody else writes into the chat. */
  say(text: string): void;
  /** Somebody else speaks, and the captions show it. */
  caption(text: string): void;
  /** The host throws the person out. */
  remove(): void;
}

interface Call {
  /** The page's own camera, and the sender that carries it. */
  readonly camera: MediaStreamTrack;
  readonly sender: RTCRtpSender;
  /** The picture that the others see. */
  readonly seen: HTMLVideoElement;
  /** How loud the others are, from 0 to 1. */
  readonly volume: AudioParam;
}

declare global {
  interface Window {
    meeting: MeetingPage;
    call?: Call;
  }
}

const TONE_HZ = 440;

const main = byId('main', HTMLElement);
/** Small and slow, because without a graphics chip every picture is dear, unless the address asks for "camera=full". */
const camera = location.search.includes('camera=full')
  ? { width: 720, height: 1280 }
  : { width: 180, height: 320, frameRate: 5 };
const media = navigator.mediaDevices.getUserMedia({ audio: true, video: camera });
/** The address says who has called the meeting. */
const isHost = location.search.includes('host=me');
let hangUp = () => {};

const deeds: Readonly<Record<string, (button: HTMLElement) => void>> = {
  ask: () => show('waiting'),
  'switch-sound': (button) => void flip(button, 'audio'),
  'switch-camera': (button) => void flip(button, 'video'),
  raise: (button) => button.setAttribute('aria-pressed', String(button.ariaPressed !== 'true')),
  'open-menu': (button) => {
    if (button.ariaExpanded === 'true') return closeMenu();
    button.setAttribute('aria-expanded', 'true');
    insert('menu');
  },
  chat: (button) => {
    const panel = document.getElementById('chat-panel');
    if (panel) panel.remove();
    else insert('chat');
    swapLabel(button);
  },
  leave: (button) => (button.dataset['asks'] === 'hosts' && !isHost ? end('ended') : ask()),
  'hang-up': () => end('ended'),
  'end-for-all': () => end('ended'),
};

window.meeting = {
  async admit() {
    show('call');
    window.call = await connect(await media);
  },
  say(text) {
    const message = document.createElement('li');
    message.textContent = text;
    byId('messages', HTMLElement).append(message);
  },
  caption(text) {
    if (!document.getElementById('captions-box')) insert('captions');
    byId('captions-box', HTMLElement).textContent = text;
  },
  remove: () => end('removed'),
};

document.addEventListener('click', ({ target }) => {
  const button = target instanceof Element ? target.closest<HTMLElement>('[data-does]') : null;
  if (!button) return;
  if (button.closest('.menu')) closeMenu();
  deeds[button.dataset['does'] ?? '']?.(button);
});

show('entry');

function end(shown: string): void {
  hangUp();
  show(shown);
}

/** A dialog keeps everything else out of reach. */
function ask(): void {
  insert('confirmation');
  const dialog = main.querySelector('[role="dialog"]');
  if (!dialog) return;
  for (const other of main.children) if (other !== dialog) other.setAttribute('aria-hidden', 'true');
}

function show(name: string): void {
  main.replaceChildren();
  insert(name);
}

function insert(name: string): void {
  const template = document.getElementById(name);
  if (template instanceof HTMLTemplateElement) main.append(template.content.cloneNode(true));
}

function closeMenu(): void {
  document.querySelector('.menu')?.remove();
  document.querySelector('[aria-expanded="true"]')?.setAttribute('aria-expanded', 'false');
}

/** A button that says what a press would do, as both pages have them. */
async function flip(button: HTMLElement, kind: 'audio' | 'video'): Promise<void> {
  const tracks = (await media).getTracks().filter((track) => track.kind === kind);
  const isOn = !tracks.some(({ enabled }) => enabled);
  for (const track of tracks) track.enabled = isOn;
  swapLabel(button);
  if (button.dataset['isMuted']) button.dataset['isMuted'] = String(!isOn);
}

function swapLabel(button: HTMLElement): void {
  const { other } = button.dataset;
  if (!other) return;
  button.dataset['other'] = button.ariaLabel ?? '';
  button.setAttribute('aria-label', other);
}

/** The person at one end, all the others at the other: they are heard and watch the camera. */
async function connect(stream: MediaStream): Promise<Call> {
  const frame = document.createElement('iframe');
  byId('call-view', HTMLElement).append(frame);
  const others = frame.contentWindow as Window & typeof globalThis;
  const seen = others.document.createElement('video');
  Object.assign(seen, { muted: true, autoplay: true });
  seen.style.cssText = 'width:100%;height:100%';
  others.document.body.append(seen);

  const near = new RTCPeerConnection();
  const far = new others.RTCPeerConnection();
  near.onicecandidate = ({ candidate }) => void far.addIceCandidate(candidate ?? undefined);
  far.onicecandidate = ({ candidate }) => void near.addIceCandidate(candidate ?? undefined);
  near.ontrack = ({ streams }) => play(streams[0] ?? new MediaStream());
  far.ontrack = ({ track }) => {
    if (track.kind === 'video') seen.srcObject = new others.MediaStream([track]);
  };

  const { voice, volume } = await speak(new others.AudioContext());
  voice.getTracks().forEach((track) => far.addTrack(track, voice));
  const senders = stream.getTracks().map((track) => near.addTrack(track, stream));
  byId('self-view', HTMLVideoElement).srcObject = stream;

  await near.setLocalDescription();
  await far.setRemoteDescription(near.localDescription ?? { type: 'offer' });
  await far.setLocalDescription();
  await near.setRemoteDescription(far.localDescription ?? { type: 'answer' });
  hangUp = () => {
    near.close();
    far.close();
  };
  await new Promise<void>((connected) => {
    near.onconnectionstatechange = () => near.connectionState === 'connected' && connected();
  });

  const [track] = stream.getVideoTracks();
  const sender = senders.find((one) => one.track === track);
  if (!track || !sender) throw new Error('The page has no camera.');
  // Else the picture starts small, and grows as the connection learns what it can carry.
  await sender.setParameters({ ...sender.getParameters(), degradationPreference: 'maintain-resolution' });
  return { camera: track, sender, seen, volume };
}

/** A tone, or the numbers from eight on where the address asks for "others=count". */
async function speak(context: AudioContext): Promise<{ readonly voice: MediaStream; readonly volume: AudioParam }> {
  const source = location.search.includes('others=count')
    ? new AudioBufferSourceNode(context, { buffer: await numbers(context), loop: true })
    : new OscillatorNode(context, { frequency: TONE_HZ });
  const gain = new GainNode(context, { gain: 0.5 });
  const end = context.createMediaStreamDestination();
  source.connect(gain).connect(end);
  source.start();
  return { voice: end.stream, volume: gain.gain };
}

async function numbers(context: AudioContext): Promise<AudioBuffer> {
  const answer = await fetch('/numbers.wav');
  return context.decodeAudioData(await answer.arrayBuffer());
}

/** One page plays what it receives in an element, the other mixes it itself and needs a muted one to let it flow. */
function play(stream: MediaStream): void {
  const player = new Audio();
  player.srcObject = stream;
  player.muted = document.body.dataset['plays'] === 'graph';
  void player.play();
  if (!player.muted) return;
  const context = new AudioContext();
  context.createMediaStreamSource(stream).connect(context.destination);
}

function byId<T extends HTMLElement>(id: string, kind: new () => T): T {
  const element = document.getElementById(id);
  if (element instanceof kind) return element;
  throw new Error(`The page has no "${id}".`);
}
