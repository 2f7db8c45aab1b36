/** Rebuilds the document that the person last saw: the host's base, and every step that was stored after it. */
import { Node, type Schema } from '@milkdown/kit/prose/model';
import { Step } from '@milkdown/kit/prose/transform';
import { adoptRecordedBlocks } from '../markdown/source-record';
import type { CrashJournalReplay } from './contract';

export interface Replayed {
  readonly document: Node;
  readonly throughSeq: number;
}

/**
 * Applies the stored steps to the base. Throws with a code when one is missing or doesn't fit: half a note is worse than the
 * last whole one.
 */
export function applyJournalReplay(schema: Schema, replay: CrashJournalReplay, opened: Node): Replayed {
  let document = baseDocument(schema, replay, opened);
  let throughSeq = replay.baseThroughSeq;
  for (const { generation, txSeq, steps } of replay.transactions) {
    if (generation !== replay.generation || txSeq !== throughSeq + 1) {
      throw new Error('editor-crash-journal-sequence-mismatch');
    }
    for (const json of steps) {
      const result = Step.fromJSON(schema, json).apply(document);
      if (!result.doc) throw new Error(result.failed ?? 'editor-crash-journal-step-failed');
      document = result.doc;
    }
    throughSeq = txSeq;
  }
  document.check();
  return { document, throughSeq };
}

function baseDocument(schema: Schema, { editorDocument }: CrashJournalReplay, opened: Node): Node {
  if (!editorDocument) return opened;
  if (editorDocument.version !== 1) throw new Error('editor-crash-journal-document-version');
  const document = Node.fromJSON(schema, editorDocument.document);
  document.check();
  // The steps then lead every block along with its text, as they did before.
  return adoptRecordedBlocks(document, opened);
}
