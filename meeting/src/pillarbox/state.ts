/** What the pillarbox does, on the window for the statistics of the meeting script and for the app's technical log. */
interface PillarboxState {
  /** Senders that send the wide picture, the size of the first, and how many of them are idle. */
  on: number;
  out: string;
  idle: number;
  /** The camera frame drawn last, and the rate of the drawing timer started last. */
  src: string;
  fps: number;
  frames: number;
  ms: number;
  swaps: number;
  fail: string;
  /** The heat cap. */
  cap: string;
}

declare global {
  interface Window {
    __qvPillarbox?: PillarboxState;
  }
}

export interface Cap {
  readonly width: number;
  readonly height: number;
  readonly fps: number;
}

export const HIGHEST: Cap = { width: 1024, height: 576, fps: 24 };

export const state: PillarboxState = {
  on: 0,
  out: '',
  idle: 0,
  src: '',
  fps: 0,
  frames: 0,
  ms: 0,
  swaps: 0,
  fail: '',
  cap: capText(HIGHEST),
};

/** What the heat of the phone allows. */
export const heat: { cap: Cap } = { cap: HIGHEST };

export function noteFailure(error: unknown): void {
  state.fail = (error instanceof Error ? error.message : String(error)).slice(0, 60);
}

export function capText({ width, height, fps }: Cap): string {
  return `${width}x${height}@${fps}`;
}
