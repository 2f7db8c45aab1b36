/**
 * Follows what the encoders do with the wide picture: one that nobody takes is drawn once a second, and its size goes
 * with what is really sent. A fresh connection still estimates its bandwidth, so at first nothing changes.
 */
import { judge } from './canvas-size';
import { type Composition, fit, restart } from './composition';
import { heat } from './state';

const LOOK_MS = 5000;
const SETTLE_MS = 30_000;
const STILL_LOOKS = 2;

interface Looks {
  /** Looks in a row in which no encoder made a frame. */
  still: number;
  off: boolean;
  at: number;
  running: boolean;
  /** Frames encoded, by sender statistic. */
  readonly encoded: Map<string, number>;
}

/** One set for each time the drawing starts. */
const looksOf = new WeakMap<object, Looks>();

/** For a picture that goes out through `senders`. */
export function steer(composition: Composition, senders: readonly RTCRtpSender[]): void {
  const { drawing } = composition;
  if (!drawing) return;
  const looks = looksOf.get(drawing) ?? { still: 0, off: false, at: 0, running: false, encoded: new Map() };
  looksOf.set(drawing, looks);

  const off = !senders.some(hasActiveLayer);
  if (looks.off && !off) looks.still = 0;
  looks.off = off;
  const idle = off || looks.still >= STILL_LOOKS;
  if (idle !== composition.idle) {
    composition.idle = idle;
    restart(composition);
  }
  void look(composition, looks, senders);
}

async function look(composition: Composition, looks: Looks, senders: readonly RTCRtpSender[]): Promise<void> {
  const now = performance.now();
  if (looks.running || now - looks.at < LOOK_MS) return;
  looks.running = true;
  looks.at = now;
  const { drawing } = composition;
  const seen = await Promise.all(senders.map((sender, at) => encodedBy(sender, `${at}`, looks.encoded)));
  looks.running = false;
  if (!drawing || composition.drawing !== drawing) return;

  const hasMoved = seen.some(({ moved }) => moved);
  looks.still = hasMoved ? 0 : looks.still + 1;
  const isSettled = now - drawing.since >= SETTLE_MS && !composition.idle;
  const width = isSettled ? Math.max(...seen.map((sender) => sender.width)) : 0;
  composition.sizing = judge(composition.sizing, width, heat.cap);
  fit(composition);
}

/** Whether a sender's encoders made frames since the last look, and how wide a picture those need. */
async function encodedBy(sender: RTCRtpSender, name: string, encoded: Map<string, number>) {
  const answer = { moved: false, width: 0 };
  try {
    const scales = scalesOf(sender);
    (await sender.getStats()).forEach((stat: Readonly<Record<string, unknown>>, id) => {
      const { framesEncoded: frames, frameWidth } = stat;
      if (stat['type'] !== 'outbound-rtp' || stat['kind'] !== 'video' || typeof frames !== 'number') return;
      const key = `${name} ${id}`;
      const hasMoved = frames > (encoded.get(key) ?? 0);
      encoded.set(key, frames);
      if (!hasMoved) return;
      answer.moved = true;
      const scale = scales.get(stat['rid']) ?? [...scales.values()][0] ?? 1;
      if (typeof frameWidth === 'number') answer.width = Math.max(answer.width, frameWidth * scale);
    });
  } catch {
    // A sender that can't be asked says nothing.
  }
  return answer;
}

/** How far each layer is scaled down, by its id, or by its place when it has none. */
function scalesOf(sender: RTCRtpSender): ReadonlyMap<unknown, number> {
  const { encodings } = sender.getParameters();
  return new Map(encodings.map(({ rid, scaleResolutionDownBy = 1 }, at) => [rid ?? at, scaleResolutionDownBy]));
}

function hasActiveLayer(sender: RTCRtpSender): boolean {
  try {
    const { encodings } = sender.getParameters();
    return encodings.length === 0 || encodings.some(({ active }) => active !== false);
  } catch {
    return true;
  }
}
