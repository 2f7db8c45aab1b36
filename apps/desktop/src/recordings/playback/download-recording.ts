/** Saves a transcript's recording on the person's device: as MP3 where the desktop host can make one, otherwise as it is. */
import { fieldsOf } from '@/domain/unknown-value';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { translateNow } from '@/foundation/i18n/translate';
import { resolveServerAudioUrl } from './server-audio';

/** Gives the function that saves it. What was fetched once is kept for the next time. */
export function recordingDownload(audioUrl: string, title = ''): () => Promise<void> {
  const name = fileNameOf(title);
  let recording: Blob | undefined;
  return async () => {
    let url: string;
    try {
      url = await resolveServerAudioUrl(audioUrl);
    } catch (failure) {
      reportError('editor.audio-download', failure, { message: translateNow('notes.audioLoadError') });
      return;
    }
    try {
      recording ??= await fetchRecording(url);
      const mp3 = await asMp3(recording);
      const saved = URL.createObjectURL(mp3 ?? recording);
      clickLink({ href: saved, download: `${name}.${mp3 ? 'mp3' : extensionOf(recording.type)}` });
      setTimeout(() => URL.revokeObjectURL(saved), 1_000);
    } catch (failure) {
      // Another server may refuse pages, and still let the browser itself have the file.
      logErrorOnly('editor.audio-download', failure);
      clickLink({ href: url, download: `${name}.mp3`, target: '_blank', rel: 'noopener' });
    }
  };
}

async function fetchRecording(url: string): Promise<Blob> {
  const answer = await fetch(url, { cache: 'no-store' });
  const recording = await answer.blob();
  if (!answer.ok || recording.size === 0) throw new Error(`No recording came: ${answer.status}`);
  if (/^(?:audio|video)\//.test(recording.type)) return recording;
  const ending = /\.\w+$/.exec(new URL(url, location.href).pathname)?.[0].toLowerCase() ?? '';
  return new Blob([recording], { type: TYPE_BY_ENDING.get(ending) });
}

/** Undefined where there is no host, or it can't do it. */
async function asMp3(recording: Blob): Promise<Blob | undefined> {
  if (extensionOf(recording.type) === 'mp3') return recording;
  const extract = getDesktopBridge()?.media?.extractFile;
  if (!extract) return undefined;
  try {
    const input = { bytes: new Uint8Array(await recording.arrayBuffer()), ext: extensionOf(recording.type) };
    const { bytes } = fieldsOf(await extract(input));
    return bytes instanceof Uint8Array ? new Blob([bytes.slice()], { type: 'audio/mpeg' }) : undefined;
  } catch (failure) {
    logErrorOnly('editor.audio-download', failure);
    return undefined;
  }
}

function clickLink(attributes: Partial<HTMLAnchorElement>): void {
  Object.assign(document.createElement('a'), attributes).click();
}

/** "Weekly sync: Q3/Q4!" is saved as "Weekly-sync-Q3-Q4". */
function fileNameOf(title: string): string {
  return (
    title
      .replace(/[^\p{L}\p{M}\p{N}_-]+/gu, '-')
      .replace(/-{2,}/g, '-')
      .replace(/^-|-$/g, '') || 'audio'
  );
}

const TYPE_BY_ENDING = new Map([
  ['.wav', 'audio/wav'],
  ['.mp3', 'audio/mpeg'],
  ['.m4a', 'audio/mp4'],
  ['.mp4', 'video/mp4'],
  ['.aac', 'audio/aac'],
  ['.ogg', 'audio/ogg'],
  ['.oga', 'audio/ogg'],
  ['.webm', 'audio/webm'],
  ['.flac', 'audio/flac'],
  ['.mov', 'video/quicktime'],
  ['.mkv', 'video/x-matroska'],
]);

const EXTENSIONS = new Map([
  ['audio/mpeg', 'mp3'],
  ['audio/mp4', 'm4a'],
  ['video/mp4', 'mp4'],
  ['audio/wav', 'wav'],
  ['audio/aac', 'aac'],
  ['audio/ogg', 'ogg'],
  ['audio/webm', 'webm'],
  ['audio/flac', 'flac'],
]);

function extensionOf(type: string): string {
  return EXTENSIONS.get(type.split(';')[0] ?? '') ?? 'bin';
}
