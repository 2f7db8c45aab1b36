/** What the text that the editor shows has to do with the file behind it, and what a person may do with such a document now. */
import { documentFormat, type DocumentFormat, type FormatExtension } from './document-formats';

export interface DocumentPortability {
  readonly version: 1;
  /** The file is the text, holds it, or shows it as a picture. */
  readonly source: 'native' | 'embedded' | 'ocr' | 'mixed';
  readonly layout: 'reflowable' | 'fixed-tagged' | 'fixed-coordinate';
  readonly structure: 'semantic' | 'inferred';
  readonly transform: 'full-text';
  /** How an edit reaches the file again. */
  readonly writeback: 'direct' | 'reconstructed' | 'source-patch' | 'localized-overlay' | 'copy-required';
}

const WRITEBACK = { direct: 'direct', reconstructed: 'reconstructed', translated: 'source-patch' } as const;

export function documentPortability(extension: FormatExtension): DocumentPortability {
  if (extension === 'pdf') return pdfPortability({ ocr: 'none', tagged: false, sourceModifyAllowed: true });
  const { family, binary, roundTrip } = documentFormat(extension);
  return {
    version: 1,
    source: family === 'markdown' || !binary ? 'native' : 'embedded',
    layout: 'reflowable',
    structure: 'semantic',
    transform: 'full-text',
    writeback: WRITEBACK[roundTrip],
  };
}

interface PdfText {
  /** Which of its pages were read as pictures. */
  readonly ocr: 'all' | 'mixed' | 'none';
  /** Whether the file itself says what is a heading and what a list. */
  readonly tagged: boolean;
  readonly sourceModifyAllowed: boolean;
}

export function pdfPortability({ ocr, tagged, sourceModifyAllowed }: PdfText): DocumentPortability {
  return {
    version: 1,
    source: { all: 'ocr', mixed: 'mixed', none: 'embedded' }[ocr] as DocumentPortability['source'],
    layout: tagged ? 'fixed-tagged' : 'fixed-coordinate',
    structure: tagged ? 'semantic' : 'inferred',
    transform: 'full-text',
    writeback: sourceModifyAllowed ? 'localized-overlay' : 'copy-required',
  };
}

export type DocumentEditState =
  | 'preparing'
  | 'processing'
  | 'saving'
  | 'recoverable-error'
  | 'read-only'
  | 'quenvarlis-locked'
  | 'external-conflict'
  | 'protected'
  | 'credential-saved'
  | 'pdf-text-only'
  | 'native-note'
  | 'markdown'
  | 'translated';

export interface DocumentEditStateInput {
  /** What is being done with the document: "idle", "preparing", "processing", "saving", "error", or a word of the host's. */
  readonly phase?: string;
  readonly vaultReadOnly?: boolean;
  readonly fileModifyAllowed?: boolean;
  readonly quenvarlisLocked?: boolean;
  readonly conflict?: boolean;
  readonly protectedOpen?: boolean;
  readonly credentialSaved?: boolean;
  readonly native?: boolean;
  readonly formatFamily?: DocumentFormat['family'];
  readonly roundTrip?: DocumentFormat['roundTrip'];
}

const STATE_OF_PHASE: ReadonlyMap<string | undefined, DocumentEditState> = new Map([
  ['preparing', 'preparing'],
  ['processing', 'processing'],
  ['saving', 'saving'],
  ['error', 'recoverable-error'],
]);

/** The one state to show for a document; where several hold, the most important. */
export function documentEditState(input: DocumentEditStateInput): DocumentEditState {
  const busy = STATE_OF_PHASE.get(input.phase);
  if (busy) return busy;
  if (input.vaultReadOnly || input.fileModifyAllowed === false) return 'read-only';
  if (input.quenvarlisLocked) return 'quenvarlis-locked';
  if (input.conflict) return 'external-conflict';
  if (input.credentialSaved) return 'credential-saved';
  if (input.protectedOpen) return 'protected';
  if (input.formatFamily === 'pdf') return 'pdf-text-only';
  if (input.native) return 'native-note';
  return input.roundTrip === 'direct' || input.formatFamily === 'markdown' ? 'markdown' : 'translated';
}
