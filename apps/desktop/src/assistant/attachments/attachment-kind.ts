/** What kind of file somebody attached. Names and types can mislead, so what is left over goes by its first bytes. */
import { attachmentFormatRoute } from './format-routes';

export type AttachmentKind = 'text' | 'image' | 'audio' | 'video' | 'document' | 'other';

export interface NamedBytes {
  readonly name: string;
  readonly mime: string;
  readonly bytes: Uint8Array<ArrayBuffer>;
}

const AUDIO_NAME = /\.(?:mp3|wav|m4a|aac|ogg|flac|opus|weba|wma|aiff?)$/;
const VIDEO_NAME = /\.(?:mp4|mov|mkv|avi|wmv|m4v|3gp|webm|ogv|flv)$/;
const TEXT_TYPE = /^(?:text\/|application\/(?:json|xml|javascript|typescript|x-sh|x-yaml|x-toml))/;
const TEXT_NAME =
  /\.(?:txt|md|markdown|jsonl?|csv|tsv|log|ya?ml|toml|ini|cfg|xml|html?|css|[cm]?js|[cm]?ts|[jt]sx|py|rb|java|c|h|cpp|hpp|go|rs|sql|sh|ps1|bat|r|jl|lua|php|swift|kt|scala|vue|svelte|svg)$/;

export function classifyAttachmentKind({ name: written, mime: type, bytes }: NamedBytes): AttachmentKind {
  const [name, mime] = [written.toLowerCase(), type.trim().toLowerCase()];
  if (mime.startsWith('image/svg+xml')) return 'text';
  if (mime.startsWith('image/')) return 'image';
  if (mime.startsWith('audio/') || AUDIO_NAME.test(name)) return 'audio';
  const isText = looksLikeText(bytes);
  // macOS takes code in TypeScript for film.
  const isFilm = mime.startsWith('video/') && !(isText && TEXT_NAME.test(name));
  if (isFilm || VIDEO_NAME.test(name)) return 'video';
  if (TEXT_TYPE.test(mime) || TEXT_NAME.test(name)) return 'text';
  const route = attachmentFormatRoute(name, mime)?.route;
  if (route && !(route === 'unreadable' && isText)) return 'document';
  return isText ? 'text' : 'other';
}

const SAMPLE_BYTES = 8_192;
/** Tab, line feed, form feed, carriage return, escape. */
const TEXT_CONTROLS: ReadonlySet<number> = new Set([9, 10, 12, 13, 27]);

export function looksLikeText(bytes: Uint8Array): boolean {
  const [first, second] = bytes;
  if ((first === 0xff && second === 0xfe) || (first === 0xfe && second === 0xff)) return true;
  const sample = bytes.subarray(0, SAMPLE_BYTES);
  const controls = sample.filter((byte) => byte < 32 && !TEXT_CONTROLS.has(byte));
  return sample.length > 0 && !controls.includes(0) && controls.length < sample.length * 0.05;
}
