/**
 * Copies the page's sound to the app while the page goes on playing and sending it. One tap hears everything of one
 * source in one audio context; a track is tapped once, however often it is met.
 */
import { quietly } from '../../engine-hooks';
import { nextId, post } from '../../frame';
import type { Source } from '../../records';
import { connections, isLive, tracks } from './page-media';
import { pcmConverter } from './pcm-tap';

declare global {
  interface Window {
    webkitAudioContext?: typeof AudioContext;
  }
}

const FRAMES = 4096;
const RESUME_MS = 1500;

const taps = new WeakMap<BaseAudioContext, Map<Source, AudioNode>>();
const ownNodes = new WeakSet<AudioNode>();
const tappedTracks = new WeakSet<MediaStreamTrack>();
/** The engine collects a stream that nobody holds, and its sound ends. */
const kept: unknown[] = [];
let ownContext: AudioContext | undefined;

export function tapTrack(track: MediaStreamTrack | null | undefined, source: Source): void {
  if (track?.kind !== 'audio' || tappedTracks.has(track)) return;
  tappedTracks.add(track);
  quietly(() => {
    const context = getOwnCtx();
    const stream = new MediaStream([track]);
    const node = context.createMediaStreamSource(stream);
    ownNodes.add(node);
    kept.push(stream, node);
    node.connect(tapOf(context, source));
    post({ k: 'pista', s: source });
  });
}

/** Sends a node's output to the context's tap, too, after the page has connected it to what is heard. */
export function tapDestination(node: AudioNode, target: unknown, output: unknown): void {
  const { context } = node;
  if (target !== context.destination || ownNodes.has(node) || context instanceof OfflineAudioContext) return;
  node.connect(tapOf(context, 'rem'), typeof output === 'number' ? output : 0);
}

export function tapReceivers(): void {
  for (const { pc } of connections) {
    quietly(() => pc.getReceivers().forEach(({ track }) => tapTrack(track, 'rem')));
  }
}

export function retap(): void {
  tapReceivers();
  for (const track of tracks.microphones.filter(isLive)) tapTrack(track, 'mic');
  resume();
}

export const ownSampleRate = () => ownContext?.sampleRate;

function getOwnCtx(): AudioContext {
  if (ownContext) return ownContext;
  const Context = window.AudioContext ?? window.webkitAudioContext;
  ownContext = new Context();
  setInterval(resume, RESUME_MS);
  return ownContext;
}

/** The engine holds a context back until the person has touched the page, and may stop it later. */
function resume(): void {
  if (ownContext && ownContext.state !== 'running') ownContext.resume().catch(() => undefined);
}

function tapOf(context: BaseAudioContext, source: Source): AudioNode {
  const ofContext = taps.get(context) ?? new Map<Source, AudioNode>();
  taps.set(context, ofContext);
  const tap = ofContext.get(source) ?? makeTap(context, source);
  ofContext.set(source, tap);
  return tap;
}

function makeTap(context: BaseAudioContext, source: Source): AudioNode {
  const id = nextId();
  const convert = pcmConverter(context.sampleRate);
  const tap = context.createScriptProcessor(FRAMES, 2, 1);
  tap.addEventListener('audioprocess', ({ inputBuffer }) => {
    const second = inputBuffer.numberOfChannels > 1 ? 1 : 0;
    const { db, ...buffer } = convert(inputBuffer.getChannelData(0), inputBuffer.getChannelData(second));
    post({ k: 'pcm', s: source, p: id, ...buffer });
    if (db !== undefined) post({ k: 'lvl', s: source, db });
  });

  // Without a way to the loudspeaker the engine doesn't run the tap; a gain of 0 keeps it silent.
  const silence = context.createGain();
  silence.gain.value = 0;
  ownNodes.add(tap).add(silence);
  tap.connect(silence);
  silence.connect(context.destination);
  return tap;
}
