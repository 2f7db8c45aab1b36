/**
 * A note that was made from an office document goes back into it by what changed. For that the host needs its text as this
 * editor writes it before anybody edits, so until the host has taken it the note can only be read.
 */
import { reportError } from '@/foundation/failures/report-error';
import { OFFICE_NOTE_MARKER } from '../schema/office-anchor';

export interface OfficeProjectionBaseline {
  /** Of the document that the note was made from. */
  readonly sourceHash: string;
  readonly projectionVersion: 1;
  /** The whole note text. */
  readonly editorMarkdown: string;
}

export interface OfficeHost {
  /** A truthy answer, or a promise of one: the host keeps the text. */
  readonly onOfficeProjectionBaseline?: (baseline: OfficeProjectionBaseline) => unknown;
  readonly officeProjectionSourceHash?: string;
  /** False while the host can't take the text yet. */
  readonly officeProjectionBaselineReady?: boolean;
}

export interface OfficeBaseline {
  /** Hands the text over, unless the host has it. False where it has yet to take it. */
  publish(): Promise<boolean>;
  /** Resolves when the host has taken the text; at once for other notes. */
  taken(isCurrent: () => boolean): Promise<void>;
}

interface BaselinePorts {
  readonly host: () => OfficeHost;
  readonly documentId: () => string | undefined;
  readonly noteText: () => string;
}

const READY_CHECK_MS = 50;
const REFUSAL_WAIT_MS = 1_000;

export function createOfficeBaseline({ host, documentId, noteText }: BaselinePorts): OfficeBaseline {
  const accepted = new Set<string>();
  const running = new Set<string>();

  const publish = async (): Promise<boolean> => {
    const {
      onOfficeProjectionBaseline,
      officeProjectionSourceHash: sourceHash,
      officeProjectionBaselineReady,
    } = host();
    const id = documentId();
    const key = `${id}\0${sourceHash}`;
    if (!onOfficeProjectionBaseline || !sourceHash || !id || accepted.has(key)) return true;
    if (officeProjectionBaselineReady === false || running.has(key)) return false;
    const editorMarkdown = noteText();
    if (!editorMarkdown.includes(OFFICE_NOTE_MARKER)) return true;
    running.add(key);
    try {
      const answer = await onOfficeProjectionBaseline({ sourceHash, projectionVersion: 1, editorMarkdown });
      if (answer) accepted.add(key);
    } catch (failure) {
      reportError('editor.officeProjectionBaseline', failure);
    }
    running.delete(key);
    return accepted.has(key);
  };

  return {
    publish,
    taken: async (isCurrent) => {
      while (!(await publish()) && isCurrent()) {
        const wait = host().officeProjectionBaselineReady === false ? READY_CHECK_MS : REFUSAL_WAIT_MS;
        await new Promise((resolve) => setTimeout(resolve, wait));
      }
    },
  };
}
