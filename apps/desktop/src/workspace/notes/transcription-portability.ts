/**
 * A transcript stands in the text of its note, and in a row of the cloud that lists and searches go by. Where a new note is made
 * from a text, such as a copy, its rows are made from the text, too.
 */
import { parseTranscriptionProvenance, type TranscriptionProvenance } from '@/domain/sound/transcription-provenance';
import { parseRecord } from '@/domain/unknown-value';
import {
  backendMutation,
  backendQuery,
  captureBackendMutationSession,
} from '@/foundation/cloud/backend/backend-client';
import type { BackendFunctions } from '@/foundation/cloud/backend/backend-functions';
import { decodeAttributeEntities } from '@/text/note-text/html-code';
import { createCloudDocumentsBackend } from './cloud-documents';
import type { TranscriptionRow } from './rows/transcription-row';

interface PortableTranscript {
  readonly blockId: string;
  readonly source: string;
  readonly text: string;
  /** Whether it tells the speakers apart. */
  readonly diarization: boolean;
  readonly provenance: TranscriptionProvenance;
}

/** Only those that say where they came from: the others have no row. */
export function extractPortableTranscriptionArtifacts(content: string): PortableTranscript[] {
  // Behind the last end every beginning would look for one in vain.
  const whole = content.slice(0, content.toLowerCase().lastIndexOf(SECTION_END) + SECTION_END.length);
  const sections = whole.matchAll(/<section\b((?:"[^"]*"|[^"<>])*)>([^]*?)<\/section>/gi);
  return Array.from(sections).flatMap(([, written = '', inner = '']) => {
    const attributes = new Map(
      Array.from(written.matchAll(/(?:^|\s)([\w-]+)="([^"]*)"/g), ([, name = '', value = '']) => [
        name.toLowerCase(),
        decodeAttributeEntities(value),
      ]),
    );
    const blockId = attributes.get('data-block-id');
    const provenance = parseTranscriptionProvenance(parseRecord(attributes.get('data-provenance') ?? ''));
    if (attributes.get('data-quenvarlis-block') !== 'transcription' || !blockId || !provenance) return [];
    const source = attributes.get('data-source') ?? '';
    return {
      blockId,
      source: source === 'mic' || source === 'system' ? source : 'audio',
      text: plainText(inner),
      diarization: inner.includes('data-quenvarlis-block="turn"'),
      provenance,
    };
  });
}

const SECTION_END = '</section>';

/** The text of HTML without the escapes of Markdown. */
function plainText(html: string): string {
  const text = decodeAttributeEntities(html.replace(/<(?:"[^"]*"|[^"<>])*>/g, ' '));
  return text
    .replace(/\\([!-/:-@[-`{-~])/g, '$1')
    .replace(/\s+/g, ' ')
    .trim();
}

/** Writes into the account of the session, also when another one is signed in by now. */
export async function restorePortableTranscriptionArtifacts(
  noteId: string,
  content: string,
  session: BackendFunctions = captureBackendMutationSession() ?? { query: backendQuery, mutation: backendMutation },
): Promise<TranscriptionRow[]> {
  const documents = createCloudDocumentsBackend(session);
  const rows: TranscriptionRow[] = [];
  for (const { blockId, source, text, diarization, provenance } of extractPortableTranscriptionArtifacts(content)) {
    const said = { text, diarization, provenance };
    const [known] = await documents.listTranscriptions(noteId, blockId);
    const isNew = { block_id: blockId, source, language: 'auto', segments: [], audio_url: null };
    rows.push(
      known
        ? await documents.updateTranscription(noteId, known.id, said)
        : await documents.createTranscription(noteId, { ...isNew, ...said }),
    );
  }
  return rows;
}
