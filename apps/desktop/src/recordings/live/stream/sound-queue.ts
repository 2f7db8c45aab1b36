/** Sound that waits for a line that keeps nothing: each block goes up once, in its order. Everything is counted in samples. */
import { audioMessage } from './realtime-protocol';

export function createSoundQueue() {
  let blocks: { readonly samples: number; readonly payload: string }[] = [];
  let waiting = 0;
  let sent = 0;
  const removeFirst = () => {
    const samples = blocks.shift()?.samples ?? 0;
    waiting -= samples;
    return samples;
  };
  return {
    waiting: () => waiting,
    sent: () => sent,
    add(samples: Float32Array): void {
      blocks.push({ samples: samples.length, payload: audioMessage(samples) });
      waiting += samples.length;
    },
    /** Forgets the oldest, until no more than so many wait. */
    shorten(most: number): void {
      while (blocks.length > 0 && waiting > most) removeFirst();
    },
    /** What the socket refuses goes on waiting. */
    sendOver(socket: WebSocket): void {
      for (let next = blocks[0]; next; next = blocks[0]) {
        socket.send(next.payload);
        sent += removeFirst();
      }
    },
    clear(): void {
      blocks = [];
      waiting = 0;
    },
  };
}
