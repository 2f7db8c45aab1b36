/** The page's end of the process that keeps files. */
import { fromWire, toWire } from './wire';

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
      const response = await fetch(`${url}/call/${member}`, { method: 'POST', body: toWire(input) });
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

function read(text: string, isFine: boolean, status: number): unknown {
  if (!isFine) throw new Error(text || `The shell answered ${status}`);
  return fromWire(text);
}
