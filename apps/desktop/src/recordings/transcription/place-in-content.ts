/** Puts a transcript into the stored text of a note, where its recording was started. */
import { documentBodyText, replaceDocumentBody } from '@host-shared/document-text';
import { parseLocalMediaUrl } from '@host-shared/transcription-media';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { translateNow } from '../translate';
import {
  processingAnchorResolver,
  type TextAround,
  useBackgroundProcessingStore,
} from '@/recordings/inline-processing/background-store';
import { escapeBlockAttribute } from '@/text/note-text/html-code';
import { normalizeIncomingBody } from '@/text/note-text/legacy-html';

/**
 * At the place of the process's block, or at the end of the note for a process that never had one. A section that is there
 * already isn't written again; throws where the place can't be found.
 */
export function placeTranscriptInContent(
  content: string,
  section: string,
  blockId: string,
  processId?: string | null,
): string {
  if (holdsTranscript(content, blockId)) return content;
  const body = normalizeIncomingBody(documentBodyText(content));
  const placed = replaceDocumentBody(content, placeInBody(body, section, processId));
  // Front matter that never ends leaves a note without a body.
  if (!holdsTranscript(placed, blockId))
    throw new PersonFacingError(translateNow('transcriptionNotice.positionUnavailable'));
  return placed;
}

export function holdsTranscript(content: string, blockId: string): boolean {
  return content.includes(`data-block-id="${escapeBlockAttribute(blockId)}"`);
}

/** Emptied notes may keep a line break. */
const BLANK = /^(?:\s|<br\s*\/?>)*$/i;

function placeInBody(body: string, section: string, processId: string | null | undefined): string {
  const entry = processId ? useBackgroundProcessingStore.getState().entries.get(processId) : undefined;
  if (BLANK.test(body)) return section;
  if (!entry || entry.appendAtEnd) return insertAt(body, body.length, section);
  const resolve = processingAnchorResolver(entry.processId);
  const resolved = resolve ? resolve(body, section) : null;
  if (resolved !== null) return resolved;
  if (!resolve && entry.context) return insertAt(body, placeBetween(body, entry.context), section);
  if (!resolve && entry.anchorPos === 0) return insertAt(body, 0, section);
  throw placeLost(resolve ? 'transcriptionNotice.positionChanged' : 'transcriptionNotice.positionUnavailable');
}

/** The one place where both texts still meet. */
function placeBetween(body: string, { before, after }: TextAround): number {
  const places: number[] = before === '' ? [0] : [];
  for (let at = before ? body.indexOf(before) : -1; at >= 0; at = body.indexOf(before, at + 1)) {
    places.push(at + before.length);
  }
  const fits = (place: number) => {
    const rest = body.slice(place).trimStart();
    return after === '' ? rest === '' : rest.startsWith(after);
  };
  const [place, ...others] = places.filter(fits);
  if (place === undefined || others.length > 0) throw placeLost('transcriptionNotice.positionChanged');
  return place;
}

function placeLost(key: 'transcriptionNotice.positionChanged' | 'transcriptionNotice.positionUnavailable') {
  return new PersonFacingError(translateNow(key));
}

function insertAt(body: string, place: number, section: string): string {
  const parts = [body.slice(0, place).trimEnd(), section, body.slice(place).replace(/^\s*\n/, '')];
  return parts.filter((part) => part !== '').join('\n\n');
}

const SECTION_TAG = /^<section\b[^<>]*\sclass="qv-transcription-block"[^<>]*(?=>)/;

/** A recording on this machine is named in the section, one on the web below it. Notes of the cloud name theirs elsewhere. */
export function attachTranscriptAudio(section: string, noteId: string, audioUrl: string | null | undefined): string {
  if (!audioUrl) return section;
  if (parseLocalMediaUrl(audioUrl)) {
    const audio = escapeBlockAttribute(JSON.stringify({ sessions: [], audioUrl }));
    return section.replace(SECTION_TAG, (tag) => {
      return /\sdata-meeting-audio=/.test(tag) ? tag : `${tag} data-meeting-audio="${audio}"`;
    });
  }
  if (!noteId.startsWith('vault:') || !/^https?:\/\//i.test(audioUrl)) return section;
  return `${section}\n\n[Audio](<${audioUrl.replaceAll('<', '%3C').replaceAll('>', '%3E')}>)`;
}
