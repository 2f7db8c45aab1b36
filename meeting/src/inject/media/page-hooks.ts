/**
 * Where the page's sound and pictures are met: around its calls for audio nodes, connections, media elements, camera
 * and microphone. Each of them still gets the engine's own object or failure.
 */
import { quietly, wrapAccessor, wrapMethod } from '../../engine-hooks';
import { nextId, post } from '../../frame';
import { tapDestination, tapReceivers, tapTrack } from './audio-taps';
import { capCamera } from './camera-cap';
import { type Connection, connections, microphoneIds, requests, tracks } from './page-media';
import { camInfo } from './track-info';

declare global {
  interface Window {
    webkitRTCPeerConnection?: typeof RTCPeerConnection;
  }
}

const SWEEP_MS = 3000;

export function installPageHooks(): void {
  hookAudioNodes();
  hookConnections();
  hookMediaElements();
  hookMediaRequests();
}

function hookAudioNodes(): void {
  if (!window.AudioNode) return;
  wrapMethod(AudioNode.prototype, 'connect', (call, self, [target, output]) => {
    const answer = call();
    quietly(() => self instanceof AudioNode && tapDestination(self, target, output));
    return answer;
  });
}

function hookConnections(): void {
  const Original = window.RTCPeerConnection;
  if (!Original) return;
  const Hooked = new Proxy(Original, {
    construct(target, args, newTarget) {
      const pc: RTCPeerConnection = Reflect.construct(target, args, newTarget);
      quietly(() => follow(pc));
      return pc;
    },
  });
  window.RTCPeerConnection = Hooked;
  if (window.webkitRTCPeerConnection) window.webkitRTCPeerConnection = Hooked;

  // The engine fires no event for a close that the page made itself, as when a meeting hangs up.
  wrapMethod(Original.prototype, 'close', (call, self) => {
    const answer = call();
    quietly(() => connections.filter(({ pc }) => pc === self).forEach(tellState));
    return answer;
  });

  setInterval(() => {
    tapReceivers();
    connections.forEach(tellState);
  }, SWEEP_MS);
}

function follow(pc: RTCPeerConnection): void {
  const connection: Connection = { pc, id: nextId(), told: '' };
  connections.push(connection);
  pc.addEventListener('track', ({ track }) => tapTrack(track, 'rem'));
  pc.addEventListener('connectionstatechange', () => tellState(connection));
}

function tellState(connection: Connection): void {
  const state = connection.pc.connectionState;
  if (!state || state === connection.told) return;
  connection.told = state;
  post({ k: 'pcs', e: state, i: connection.id });
}

function hookMediaElements(): void {
  wrapAccessor(HTMLMediaElement.prototype, 'srcObject', 'set', (call, _self, [stream]) => {
    quietly(() => {
      if (!(stream instanceof MediaStream)) return;
      const heard = stream.getAudioTracks().filter(({ id }) => !microphoneIds.has(id));
      heard.forEach((track) => tapTrack(track, 'rem'));
    });
    return call();
  });
}

function hookMediaRequests(): void {
  if (!window.MediaDevices) return;
  wrapMethod(MediaDevices.prototype, 'getUserMedia', (call, _self, [asked]) => {
    requests.waiting += 1;
    return settled(call, asked);
  });
}

type Ask = (args?: readonly unknown[]) => unknown;

async function settled(ask: Ask, asked: unknown): Promise<unknown> {
  try {
    const stream = await askedTwice(ask, asked);
    quietly(() => stream instanceof MediaStream && granted(stream));
    return stream;
  } finally {
    requests.waiting -= 1;
  }
}

/** A page that gets no camera would give up the microphone too, so that is asked for alone. */
async function askedTwice(ask: Ask, asked: unknown): Promise<unknown> {
  try {
    return await ask();
  } catch (failure) {
    const { audio, video } = (asked ?? {}) as MediaStreamConstraints;
    if (!audio || !video) throw failure;
    return ask([{ audio }]);
  }
}

function granted(stream: MediaStream): void {
  requests.grantedAt = Date.now();
  const microphones = stream.getAudioTracks();
  const cameras = stream.getVideoTracks();
  // All are noted before any is looked at closer: a fault there must not lose a track.
  microphones.forEach(({ id }) => microphoneIds.add(id));
  tracks.microphones = [...tracks.microphones, ...microphones];
  tracks.cameras = [...tracks.cameras, ...cameras];
  microphones.forEach((track) => tapTrack(track, 'mic'));
  for (const track of cameras) {
    camInfo(track, 'start');
    capCamera(track);
  }
}
