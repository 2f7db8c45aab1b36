/**
 * Every two seconds: what became of the person's microphone on its way to the others. It lets the app notice a meeting
 * that sends silence, or nothing, although its own button reads on.
 */
import { quietly } from '../../engine-hooks';
import { isTopFrame, post } from '../../frame';
import type { Tri } from '../../records';
import { isHidden, labelOf } from '../page/find-control';
import { micSeen } from '../page/readings';
import { LIVE_ACTION, MIC_LABEL, MUTED_ACTION } from '../page/word-tables';
import { capCamera } from './camera-cap';
import { connections, isLive, microphoneIds, senders, tracks } from './page-media';
import { isMedia, numberIn, readStats } from './stats';
import { camInfo, micInfo } from './track-info';

const SPEAKING_POWER = 0.0001;

const packetsSent = new Map<string, number>();
const heard = new Map<string, { readonly energy: number; readonly duration: number }>();

export async function tellMicrophone(): Promise<void> {
  // Taken first: a track that ended since the last time shows once more, with its ended state.
  const td = trackDetail();
  tracks.microphones = tracks.microphones.filter(isLive);
  tracks.cameras = tracks.cameras.filter(isLive);
  const enabled = tracks.microphones.filter((track) => track.enabled);
  const live = tracks.microphones.length;

  tracks.microphones.forEach((track) => micInfo(track, live));
  for (const track of tracks.cameras) {
    camInfo(track, 'change');
    capCamera(track);
  }
  if (!isTopFrame && microphoneIds.size === 0 && connections.length === 0) return;

  const { spk, tx } = await othersSpeaking();
  post({
    k: 'est',
    live,
    en: enabled.length,
    sil: enabled.filter(({ muted }) => muted).length,
    snd: sending(),
    td,
    ...audioSenders(),
    tx,
    btn: live > 0 ? micButton() : -1,
    mb: live > 0 ? micSeen.mb : '',
    ml: live > 0 ? micSeen.ml : '',
    ob: micSeen.ob,
    spk,
  });
}

/** Whether somebody else speaks, and whether the page sends sound, by what changed since the last look. */
async function othersSpeaking(): Promise<{ readonly spk: Tri; readonly tx: Tri }> {
  let [spk, tx]: [Tri, Tri] = [-1, -1];
  for (const stat of await readStats()) {
    const packets = isMedia(stat, 'outbound-rtp', 'audio') ? numberIn(stat, 'packetsSent') : undefined;
    if (packets !== undefined) {
      const before = packetsSent.get(stat.key);
      packetsSent.set(stat.key, packets);
      if (before !== undefined) tx = tx === 1 || packets > before ? 1 : 0;
    }
    const energy = isMedia(stat, 'inbound-rtp', 'audio') ? numberIn(stat, 'totalAudioEnergy') : undefined;
    if (energy !== undefined) {
      const before = heard.get(stat.key);
      const duration = numberIn(stat, 'totalSamplesDuration') ?? 0;
      heard.set(stat.key, { energy, duration });
      const gained = before ? duration - before.duration : 0;
      const speaks = before !== undefined && gained > 0 && (energy - before.energy) / gained > SPEAKING_POWER;
      spk = spk === 1 || speaks ? 1 : 0;
    }
  }
  return { spk, tx };
}

/** 1 on, 0 off, as the meeting's own microphone button says. */
function micButton(): Tri {
  if (micSeen.mark === 'true') return 0;
  if (micSeen.mark === 'false') return 1;
  for (const button of document.querySelectorAll('button[aria-label],[role="button"][aria-label]')) {
    const label = labelOf(button);
    if (!MIC_LABEL.test(label) || isHidden(button)) continue;
    const mark = button.getAttribute('data-is-muted');
    if (mark === 'true' || (mark !== 'false' && MUTED_ACTION.test(label))) return 0;
    if (mark === 'false' || LIVE_ACTION.test(label)) return 1;
  }
  return -1;
}

/** The state of each microphone track, and of each other track that is sent, in one word each. */
function trackDetail(): string {
  const sent = senders().flatMap(({ track }) => (track?.kind === 'audio' ? [track] : []));
  const states = ({ enabled, muted, readyState }: MediaStreamTrack) => [enabled ? 1 : 0, muted ? 1 : 0, readyState];
  const own = tracks.microphones.map((track) => [...states(track), sent.includes(track) ? 1 : 0].join('-'));
  const others = sent.filter(({ id }) => !microphoneIds.has(id)).map((track) => [...states(track), 'x'].join('-'));
  return [...own, ...others].join(' ');
}

function sending(): number {
  const sent = senders().map(({ track }) => track);
  return tracks.microphones.filter((track) => sent.includes(track)).length;
}

/** Counts what sends sound and isn't the microphone: senders without a track, and tracks that the page made itself. */
function audioSenders(): { readonly nul: number; readonly oth: number } {
  const sent = connections
    .flatMap(({ pc }) => quietly(() => pc.getTransceivers()) ?? [])
    .filter(({ receiver }) => receiver.track.kind === 'audio')
    .filter(({ currentDirection, direction }) => (currentDirection ?? direction).includes('send'))
    .map(({ sender }) => sender.track);
  return {
    nul: sent.filter((track) => track === null).length,
    oth: sent.filter((track) => track !== null && !microphoneIds.has(track.id)).length,
  };
}
