/** Stretches of a capture whose text no stream delivers. Who hears of them makes the text later, from what lies on the disk. */

/** Times are in milliseconds of the run's captured sound, unless they say otherwise. */
export interface AudioGapEnd {
  readonly audioMs: number;
  /** On the monotonic clock. */
  readonly pumpStartedAt: number;
}

export interface AudioGapStart extends AudioGapEnd {
  readonly wallMs: number;
  /** On the timeline of the whole capture, where the stream has one. */
  readonly timelineMs?: number;
}

export type OnAudioGap = (...told: ['open', AudioGapStart] | ['close', AudioGapEnd]) => void;

interface Run {
  readonly capturedMs: () => number;
  readonly pumpStartedAt: () => number;
  readonly timelineBase?: () => number;
}

export interface AudioGaps {
  readonly openedAt: () => number | undefined;
  /** One that is open already stays as it is, unless this one begins earlier. No stretch is told twice. */
  readonly open: (audioMs: number) => void;
  readonly close: (audioMs: number) => void;
}

export function createAudioGaps({ capturedMs, pumpStartedAt, timelineBase }: Run, tell?: OnAudioGap): AudioGaps {
  let openedAt: number | undefined;
  let toldUntil = 0;
  const close = (position: number) => {
    if (openedAt === undefined) return;
    if (position > openedAt) toldUntil = position;
    openedAt = undefined;
    tell?.('close', { audioMs: Math.max(0, position), pumpStartedAt: pumpStartedAt() });
  };
  return {
    openedAt: () => openedAt,
    open(position) {
      const from = Math.max(toldUntil, position);
      if (openedAt !== undefined && openedAt <= from) return;
      if (openedAt !== undefined) close(openedAt);
      openedAt = from;
      tell?.('open', {
        audioMs: from,
        pumpStartedAt: pumpStartedAt(),
        ...(timelineBase && { timelineMs: timelineBase() + from }),
        wallMs: Date.now() - (capturedMs() - from),
      });
    },
    close,
  };
}
