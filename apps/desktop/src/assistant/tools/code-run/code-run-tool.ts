/** Lets the model compute over files of its chat. What its code writes becomes a file of the chat, and stays when the rest fails. */
import { messageOf } from '@quenvarlis/connector-core/results/connector-errors';
import { fieldsOf, listOf, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { followAccount } from '@/foundation/account/account-action';
import { isAbortError } from '@/foundation/failures/abort';
import type { PageActionContext } from '../../actions/page-actions';
import type { NamedBytes } from '../../attachments/attachment-kind';
import { loadAttachmentOf, saveMadeFile } from '../../attachments/chat-attachments';
import { deliverGeneratedFiles, type FileReference } from '../../attachments/generated-files';
import { cancelledRun, runCodeInWorker } from './run-code';
import { type CodeRunLimits, LIMIT_NAMES } from './run-request';

export async function runCode(
  input: UnknownRecord,
  { attachmentScope: chatKey, deliverySessionId: sessionId, signal }: PageActionContext,
  run = runCodeInWorker,
) {
  if (chatKey === undefined) {
    throw new Error(
      'code.run needs a turn scope from the delegating turn; refusing to guess which chat to read and write.',
    );
  }
  stopIfCancelled(signal);
  const isOurs = followAccount();
  const { code } = input;
  if (typeof code !== 'string' || code.trim() === '') {
    throw new Error('code.run needs JavaScript code (see task.files/task.writeFile/task.setResult).');
  }
  const files = await loadInputs(chatKey, listOf(input['attachments']), signal);
  const outcome = await run({ code, files, limits: limitsOf(input['limits']), signal });
  if (!outcome.ok) return outcome;

  const { resultJson: result, stdout, durationMs } = outcome;
  const saved: FileReference[] = [];
  try {
    await saveAll(chatKey, outcome.files, saved, () => signal?.aborted === true || !isOurs());
  } catch (failure) {
    const isCancelled = isAbortError(failure);
    const reason = isCancelled ? 'cancelled' : 'failed';
    // The next account has a conversation of its own with this note.
    if (isOurs()) deliverGeneratedFiles({ chatKey, files: saved, partial: true, reason, sessionId });
    const why = messageOf(failure);
    if (saved.length === 0 || why.startsWith('code.run cancelled after')) throw failure;
    if (isCancelled) throw cancelledBefore('the next file', saved);
    throw new Error(`code.run saved ${countOf(saved)} but failed before finishing: ${why}`, { cause: failure });
  }
  deliverGeneratedFiles({ chatKey, files: saved, sessionId });
  return { ok: true, result, files: saved, stdout, durationMs };
}

function stopIfCancelled(signal?: AbortSignal): void {
  if (signal?.aborted) throw cancelledRun();
}

async function loadInputs(chatKey: string, ids: readonly unknown[], signal?: AbortSignal): Promise<NamedBytes[]> {
  const files: NamedBytes[] = [];
  for (const given of ids) {
    const id = trimmedText(given);
    if (id === '') throw new Error('code.run attachments must be attachment ids from attachments.list.');
    stopIfCancelled(signal);
    const { name, mime, bytes } = await loadAttachmentOf(chatKey, id);
    files.push({ name, mime, bytes });
  }
  return files;
}

/** A limit that is no number is as good as none. */
function limitsOf(given: unknown): Partial<CodeRunLimits> {
  const limits = fieldsOf(given);
  return Object.fromEntries(
    LIMIT_NAMES.filter((name) => Number.isFinite(limits[name])).map((name) => [name, limits[name]]),
  );
}

const quoted = (name: string) => `"${name}"`;
const countOf = (saved: readonly FileReference[]) =>
  `${saved.length} file(s) (${saved.map(({ name }) => quoted(name)).join(', ')})`;

/** Puts each into `saved` once it is. */
async function saveAll(
  chatKey: string,
  files: readonly NamedBytes[],
  saved: FileReference[],
  isOver: () => boolean,
): Promise<void> {
  for (const file of files) {
    if (isOver()) throw cancelledBefore(quoted(file.name), saved);
    const kept = await saveMadeFile(chatKey, file, 'code.run');
    if (!kept) throw new Error(`code.run output verification failed for ${quoted(file.name)}: re-read mismatch.`);
    saved.push(kept);
  }
  if (!isOver()) return;
  throw cancelledRun(
    saved.length === 0
      ? 'code.run cancelled before saving: no files were written.'
      : `code.run cancelled after saving ${countOf(saved)}; the turn already moved on.`,
  );
}

function cancelledBefore(name: string, saved: readonly FileReference[]): DOMException {
  return cancelledRun(
    saved.length === 0
      ? `code.run cancelled before saving ${name}: no files were written.`
      : `code.run cancelled after saving ${countOf(saved)}; ${name} and the rest were not started.`,
  );
}
