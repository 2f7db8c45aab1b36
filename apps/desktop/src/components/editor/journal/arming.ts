/**
 * Makes the journal ready to take edits: from the host's replay when there is one, else with a first compaction. A host
 * that refuses is asked again; the note stays read-only until it agrees.
 */
import type { Node } from '@milkdown/kit/prose/model';
import { EditorState } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { reportError } from '@/lib/failures/report-error';
import { translateNow } from '@/lib/i18n/translate';
import { adoptRecordedBlocks, rememberLastSourceRecord } from '../markdown/source-record';
import type { CrashJournalReplay, DurabilityAnswer, JournalHost } from './contract';
import { continueReplay } from './journal-state';
import { messageOf, type NoteJournal } from './note-journal';
import { applyJournalReplay } from './replay';

export interface ArmingPorts {
  readonly journal: NoteJournal;
  readonly view: EditorView;
  readonly host: () => JournalHost;
  readonly noteText: (document: Node) => string;
  readonly replay: CrashJournalReplay | undefined;
  /** Another note was open in this editor before. */
  readonly isTakeover: boolean;
  /** False once the editor closed, or arming began anew. */
  readonly isCurrent: () => boolean;
}

const REFUSAL_WAITS_MS = [250, 1_000];
const STORAGE_REFUSAL_WAITS_MS = [250, 1_000, 5_000];

/** False when the replay is broken: then the last whole note stays on screen, read-only. */
export async function armJournal(ports: ArmingPorts): Promise<boolean> {
  const { journal, view, host, replay } = ports;
  if (replay && !restoreReplay(ports, replay)) return false;
  const isStored = !host().onCrashJournalCompact || replay?.editorDocument || replay?.liveRebase;
  if (!isStored) {
    if (!(await sendFirstCompaction(ports))) return false;
    journal.state.compactedThroughSeq = journal.state.txSeq;
  }
  journal.state.isArmed = true;
  if (replay) {
    const { generation, txSeq } = journal.state;
    host().onCrashJournalReplay?.({ generation, throughSeq: txSeq, body: ports.noteText(view.state.doc) });
  }
  return true;
}

function restoreReplay({ journal, view, host }: ArmingPorts, replay: CrashJournalReplay): boolean {
  const { state } = journal;
  if (replay.liveRebase && state.generation === replay.generation && state.txSeq >= replay.baseThroughSeq) return true;
  const opened = view.state.doc;
  try {
    const { document, throughSeq } = applyJournalReplay(view.state.schema, replay, opened);
    if (!document.eq(opened)) {
      const doc = adoptRecordedBlocks(document, opened);
      view.updateState(EditorState.create({ doc, plugins: view.state.plugins }));
    }
    rememberLastSourceRecord(view.state.doc);
    continueReplay(state, replay, throughSeq);
    return true;
  } catch (failure) {
    const error = messageOf(failure);
    reportError('editor.crashJournal.compact', new Error(`replay:${error}`));
    host().onCrashJournalReplay?.({ generation: replay.generation, error });
    return false;
  }
}

async function sendFirstCompaction({ journal, view, noteText, isTakeover, isCurrent }: ArmingPorts): Promise<boolean> {
  const text = noteText(view.state.doc);
  let refusals = 0;
  let storageRefusals = 0;
  while (isCurrent()) {
    let answer: DurabilityAnswer = false;
    let waits = REFUSAL_WAITS_MS;
    try {
      answer = await journal.send(view.state.doc, text, !isTakeover);
    } catch (failure) {
      if (failure instanceof Error && failure.name === 'NoteCrashJournalStorageError') {
        waits = STORAGE_REFUSAL_WAITS_MS;
        storageRefusals += 1;
        if (storageRefusals === STORAGE_REFUSAL_WAITS_MS.length) reportStorageLocked(failure);
      }
    }
    if (answer) return isCurrent();
    const wait = waits[Math.min(refusals, waits.length - 1)];
    refusals += 1;
    await new Promise((resolve) => setTimeout(resolve, wait));
  }
  return false;
}

function reportStorageLocked(cause: Error): void {
  const failure = new Error('prearm:refused-after-retries', { cause });
  reportError('editor.crashJournal.prearm', failure, { message: translateNow('editor.crashJournal.storageLocked') });
}
