/** Players find the meetings that the host keeps: Chromium knows no "quenvarlis-local:", as the host's own web view does. */
const LOCAL = 'quenvarlis-local://meeting/';

export function playMeetingsFrom(host: string): void {
  const { prototype } = HTMLMediaElement;
  const own = Object.getOwnPropertyDescriptor(prototype, 'src');
  Object.defineProperty(prototype, 'src', {
    ...own,
    set(this: HTMLMediaElement, address: string) {
      own?.set?.call(this, address.startsWith(LOCAL) ? `${host}/sound/${address.slice(LOCAL.length)}` : address);
    },
  });
}
