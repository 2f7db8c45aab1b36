/**
 * Makes the journal ready to take edits: from the host's replay when there is one, else with a first compaction. A host
 * that refuses is asked again; the note stays read-only until it agrees.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { EditorState } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { translateNow } from '@/foundation/i18n/translate';
import { adoptRecordedBlocks, rememberLastSourceRecord } from '../markdown/source-record';
import type { CrashJournalReplay, DurabilityAnswer, JournalHost } from './contract';
import { isOfOlderEditor } from './document-json';
import { liftRecoveredCallouts } from './lift-callouts';
import { messageOf, type NoteJournal } from './note-journal';
import { applyJournalReplay } from './replay';

export interface ArmingPorts {
  readonly journal: NoteJournal;
  readonly view: EditorView;
  readonly host: () => JournalHost;
  readonly noteText: (document: Node) => string;
  /** The document as this editor reads its text. */
  readonly readAgain: (document: Node) => Node;
  readonly replay: CrashJournalReplay | undefined;
  /** Another note was open in this editor before. */
  readonly isTakeover: boolean;
  /** False once the editor closed, or arming began anew. */
  readonly isCurrent: () => boolean;
}

const REFUSAL_WAITS_MS = [250, 1_000];
const STORAGE_REFUSAL_WAITS_MS = [250, 1_000, 5_000];

/** False when the attempt isn't current any more, or the replay is broken: then the last whole note stays read-only. */
export async function armJournal(ports: ArmingPorts): Promise<boolean> {
  const { journal, view, host, replay } = ports;
  const base = replay?.editorDocument;
  const isOld = base !== undefined && isOfOlderEditor(base, view.state.schema);
  const restored = replay ? restoreReplay(ports, replay) : view.state.doc;
  if (!restored) return false;
  const current = isOld ? renewed(ports, restored) : restored;
  const isRecovered = replay && !replay.liveRebase;
  const document = isRecovered ? liftRecoveredCallouts(current, ports.readAgain, ports.noteText) : current;
  const isAsStored = base && !isOld && document === restored;
  const isStored = !host().onCrashJournalCompact || isAsStored || replay?.liveRebase;
  if (!isStored) {
    if (!(await sendFirstCompaction(ports, document))) return false;
    journal.succeed(journal.state.txSeq);
  }
  // Not before: another attempt would apply the same steps to a document that holds them.
  if (replay && document !== view.state.doc) {
    const opened = view.state.doc;
    view.updateState(EditorState.create({ doc: document, plugins: view.state.plugins }));
    rememberLastSourceRecord(document, opened);
  }
  journal.arm();
  if (replay) {
    const { generation, txSeq } = journal.state;
    host().onCrashJournalReplay?.({ generation, throughSeq: txSeq, body: ports.noteText(document) });
  }
  return true;
}

/** Reads a document of an older editor anew, so that blocks it had as plain text become what they are. */
function renewed({ readAgain }: ArmingPorts, document: Node): Node {
  try {
    return readAgain(document);
  } catch (failure) {
    logErrorOnly('editor.crashJournal.renew', failure);
    return document;
  }
}

/** Rebuilds the document as the person last saw it; null when the replay is broken. */
function restoreReplay({ journal, view, host }: ArmingPorts, replay: CrashJournalReplay): Node | null {
  const { state } = journal;
  const opened = view.state.doc;
  const isOnScreen = state.generation === replay.generation && state.txSeq >= replay.baseThroughSeq;
  if (replay.liveRebase && isOnScreen) return opened;
  try {
    const { document, throughSeq } = applyJournalReplay(view.state.schema, replay, opened);
    journal.continueReplay(replay, throughSeq);
    return document.eq(opened) ? opened : adoptRecordedBlocks(document, opened);
  } catch (failure) {
    const error = messageOf(failure);
    journal.report('compact', `replay:${error}`);
    host().onCrashJournalReplay?.({ generation: replay.generation, error });
    return null;
  }
}

/** Sends the whole note until the host keeps it; false when the attempt isn't current any more. */
async function sendFirstCompaction(
  { journal, noteText, isTakeover, isCurrent }: ArmingPorts,
  document: Node,
): Promise<boolean> {
  const text = noteText(document);
  let refusals = 0;
  let storageRefusals = 0;
  while (isCurrent()) {
    let answer: DurabilityAnswer = false;
    let waits = REFUSAL_WAITS_MS;
    try {
      answer = await journal.send(document, text, !isTakeover);
      if (!answer && isTakeover) journal.report('compact', 'rearm:compact-returned-false');
    } catch (failure) {
      journal.report('compact', `prearm:${messageOf(failure)}`);
      if (failure instanceof Error && failure.name === 'NoteCrashJournalStorageError') {
        waits = STORAGE_REFUSAL_WAITS_MS;
        storageRefusals += 1;
        if (storageRefusals === STORAGE_REFUSAL_WAITS_MS.length) {
          const message = translateNow('editor.crashJournal.storageLocked');
          journal.report('prearm', 'prearm:refused-after-retries', { cause: failure, message });
        }
      }
    }
    if (answer) return isCurrent();
    const wait = waits[Math.min(refusals, waits.length - 1)];
    refusals += 1;
    await new Promise((resolve) => setTimeout(resolve, wait));
  }
  return false;
}
