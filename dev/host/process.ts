/** The page's end of the process that keeps files. */
import { KEPT_MEMBERS } from './kept-members';
import type { RecordingHost } from './recording-host';
import { BYTES, fromWire, toWire } from './wire';

export interface HostProcessLine {
  call(member: string, input: readonly unknown[]): Promise<unknown>;
  /** Stops the page until the answer is there, as the shell does for the few members that answer at once. */
  callNow(member: string, input: readonly unknown[]): unknown;
  /** Returns the function that ends it. */
  listen(member: string, listener: (report: unknown) => void): () => void;
}

export function hostProcess(url: string): HostProcessLine {
  let reports: EventSource | undefined;
  return {
    async call(member, input) {
      const bytes = input.at(-1);
      const hasBytes = bytes instanceof Uint8Array;
      const beside = hasBytes ? `?${new URLSearchParams({ input: toWire(input.slice(0, -1)) })}` : '';
      // Chromium stands still for seconds when it is handed millions of bytes without a Blob around them.
      const body = hasBytes ? new Blob([bytes.slice()]) : toWire(input);
      const response = await fetch(`${url}/call/${member}${beside}`, { method: 'POST', body });
      if (response.headers.get('content-type') === BYTES) return new Uint8Array(await response.arrayBuffer());
      return read(await response.text(), response.ok, response.status);
    },
    callNow(member, input) {
      const request = new XMLHttpRequest();
      request.open('POST', `${url}/call/${member}`, false);
      request.send(toWire(input));
      return read(request.responseText, request.status === 200, request.status);
    },
    listen(member, listener) {
      reports ??= new EventSource(`${url}/events`);
      const hear = ({ data }: MessageEvent<string>) => listener(fromWire(data));
      reports.addEventListener(member, hear);
      return () => reports?.removeEventListener(member, hear);
    },
  };
}

/** Lets the process answer for all that is kept, besides vaults. */
export function answerFromProcess({ answers, calls }: RecordingHost, process: HostProcessLine): void {
  // What answers at once makes the page wait for the process.
  for (const member of KEPT_MEMBERS) {
    const call = member === 'transcriptionCheckpoint' ? process.callNow : process.call;
    answers.set(member, (...input: unknown[]) => call(member, input));
  }
  answers.set('streamLiveChunk', (slice: unknown) => {
    // The list of calls would hold hours of sound.
    calls.pop();
    return process.call('streamLiveChunk', [slice]);
  });
}

function read(text: string, isFine: boolean, status: number): unknown {
  if (!isFine) throw new Error(text || `The shell answered ${status}`);
  return fromWire(text);
}
