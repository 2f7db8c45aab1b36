/** Puts a transcript into the stored text of a note that isn't open. */
import { documentBodyText, replaceDocumentBody } from '@host-shared/document-text';
import { parseLocalMediaUrl } from '@host-shared/transcription-media';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { translateNow } from '@/foundation/i18n/translate';
import { escapeBlockAttribute } from '@/text/note-text/html-code';
import { normalizeIncomingBody } from '@/text/note-text/legacy-html';

/** At the end of the note. A section that is there already isn't written again; throws where no place can be found. */
export function placeTranscriptInContent(content: string, section: string, blockId: string): string {
  const mark = `data-block-id="${escapeBlockAttribute(blockId)}"`;
  if (content.includes(mark)) return content;
  const body = normalizeIncomingBody(documentBodyText(content)).trimEnd();
  const placed = replaceDocumentBody(content, body === '' ? section : `${body}\n\n${section}`);
  // Front matter that never ends leaves a note without a body.
  if (!placed.includes(mark)) throw new PersonFacingError(translateNow('transcriptionNotice.positionUnavailable'));
  return placed;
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
