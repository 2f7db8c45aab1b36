import { afterEach, expect, test, vi } from 'vitest';
import { recordingHost } from '@dev/host/recording-host';
import tones from '@dev/workbench/recordings/tones.ogg';
import { recordingDownload } from './download-recording';

afterEach(() => {
  vi.restoreAllMocks();
  delete window.quenvarlis;
});

/** What the browser would save, and from where. */
async function savedFrom(audioUrl: string, title: string) {
  const links: HTMLAnchorElement[] = [];
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    links.push(this);
  });
  await recordingDownload(audioUrl, title)();
  return links.map(({ download, href }) => [download, href.split(':')[0]]);
}

test('a recording is saved under its title, as MP3 where the host can make one', async () => {
  await expect(savedFrom(tones, 'Weekly sync: Q3/Q4!')).resolves.toEqual([['Weekly-sync-Q3-Q4.ogg', 'blob']]);
  const host = recordingHost();
  window.quenvarlis = host.bridge;
  host.answers.set('media.extractFile', { bytes: new Uint8Array(4) });
  await expect(savedFrom(tones, '¿Qué?')).resolves.toEqual([['Qué.mp3', 'blob']]);
  expect(host.calls.map(({ input }) => input)).toMatchObject([[{ ext: 'ogg' }]]);
});

test('what a page may not fetch is left to the browser', async () => {
  await expect(savedFrom('http://127.0.0.1:1/talk.mp3', '')).resolves.toEqual([['audio.mp3', 'http']]);
});
