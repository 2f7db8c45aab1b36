/** Tells sound, film and archives by their type, or by the ending of their name where a file has no type. */

const VIDEO_NAME = /\.(?:mp4|mov|mkv|webm|avi|wmv|m4v|3gp|mpe?g|flv|ogv)$/i;
const AUDIO_NAME = /\.(?:mp3|wav|m4a|aac|ogg|flac|opus|wma)$/i;
export const ARCHIVE_FILE_PATTERN = /\.(?:zip|7z|rar|tar|tgz|tbz2?|txz|gz|bz2|xz)$/i;

export function isVideoMedia(name: string, mediaType = ''): boolean {
  return /^video\//i.test(mediaType) || VIDEO_NAME.test(name);
}

export function isAudioOrVideoFile({ name, type }: Pick<File, 'name' | 'type'>): boolean {
  return /^audio\//i.test(type) || AUDIO_NAME.test(name) || isVideoMedia(name, type);
}

/** The name of a file without its folders, on any system. For the list of a note's attachments. */
export function fileBaseName(path: string): string {
  return /(?<![^/\\])[^/\\]+$/.exec(path)?.[0] ?? path;
}

/** Stands in the message of a failure when a meeting's recorded takes are on another device. */
export const MEETING_TAKES_NOT_HERE = 'MEETING_TAKES_NOT_HERE';
