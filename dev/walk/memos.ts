/** Memos as a store of the app would have them: its rows, its saves through drafts, and its answer to a text that changed. */
import { sha256Hex } from '@quenvarlis/api-client';
import { fieldsOf, nonEmptyTextOr, numberFrom } from '@/domain/unknown-value';
import { backendMutation, backendQuery } from '@/foundation/cloud/backend/backend-client';
import type { EntitySnapshot } from '@/workspace/entities/drafts/draft-record';
import { withEntityDesiredState } from '@/workspace/entities/drafts/draft-state';
import { registerKeptNotes, withEntityDeletion } from '@/workspace/entities/drafts/draft-gone-copy';
import { EntityRevisionError } from '@/workspace/entities/entity-revision-error';
import { propertiesBackend } from '@/workspace/entities/properties-backend';
import type { WalkedFields, WalkedKind } from './walked-kind';

/**
 * Saves a memo through the drafts: `saveMemo` wraps `update`, which sends the patch with a hash of
 * the text it expects to replace. An accepted answer goes through `keepRow` into `rows`, and
 * `current` takes the fields and the revision from there. An answer that reports a conflict
 * becomes an error instead, and this class carries the id of the kept version to the rejection
 * handlers and to `isKeptAsVersion`.
 */
class KeptAsVersionError extends Error {
  constructor(readonly versionId: string) {
    super('This was written elsewhere too. Your text is kept as a version.');
  }
}

interface SaveOptions {
  readonly sitting?: string;
  /** The hash of the text with which the sitting began. */
  readonly basis?: string;
  /** What the writer had before them. */
  readonly before?: string | undefined;
  /** The text that the drafts found on the server, and into which they have put the edit. */
  readonly replaced?: string;
  readonly expectedUpdatedAt?: number;
  readonly operationId?: string;
}

const type = 'memo';
const rows = new Map<string, { readonly fields: WalkedFields; readonly updatedAt: number }>();

const saveMemo = withEntityDesiredState(type, update, {
  // For an id that was never kept this gives no fields and a null revision, for which `arguments`
  // adds no `expectedUpdatedAt`.
  current: (id) => ({ fields: { ...rows.get(id)?.fields }, revision: rows.get(id)?.updatedAt ?? null }),
  read: async (id) => snapshotOf(await backendQuery('memos:get', { id })),
  async acknowledge(id, operationId) {
    const row = await propertiesBackend.editReceipt({ type, id }, operationId);
    return row ? snapshotOf(row) : null;
  },
  sitting: ([, { sitting }]) => sitting,
  basis: (_, [, { before }]) => (before === undefined ? undefined : { content: before }),
  arguments: (patch, [, options], { revision, fields }, operationId) => [
    patch as Partial<WalkedFields>,
    {
      ...options,
      operationId,
      replaced: nonEmptyTextOr(fields['content'], ''),
      ...(revision !== null && { expectedUpdatedAt: revision }),
    },
  ],
  rejected: (failure) => failure instanceof KeptAsVersionError,
  rejection: {
    // Without a sitting nothing is kept of the rejection. With one, these plain values are enough
    // for `same` to compare and for `restore` to build the error again.
    keep: (failure, [, { sitting, basis }]) =>
      failure instanceof KeptAsVersionError && sitting ? { versionId: failure.versionId, sitting, basis } : undefined,
    notice: () => ({ message: 'Compare the versions of this memo.' }),
    // Text, sitting and basis must all match. A patch without content, such as a new title, never
    // counts as the same.
    same: (rejection, [{ content }, { sitting, basis }], { desired }) =>
      content !== undefined &&
      content === desired['content'] &&
      sitting === rejection['sitting'] &&
      basis === rejection['basis'],
    restore: (_, { versionId }) => new KeptAsVersionError(String(versionId)),
  },
  async onConflict(id, { base, conflicts = {}, desired, meta }) {
    // A conflict in the title or the tags alone ends here; only one in the text goes to the server
    // again.
    if (!conflicts['content']) return;
    const basis = await sha256Hex(nonEmptyTextOr(base['content'], ''));
    // `meta[1]` is spread last, so a basis found in it replaces the hash of the base text.
    await update(id, { content: String(desired['content']) }, { basis, ...fieldsOf(meta[1]) });
  },
});

async function update(id: string, patch: Partial<WalkedFields>, options: SaveOptions): Promise<WalkedFields> {
  // `sitting` and `before` are taken out so that they don't reach the backend; the revision and
  // the operation id go on in `expected`.
  const { sitting: _, before: __, basis, replaced, ...expected } = options;
  // The test is for undefined, not for emptiness: an empty `replaced` is hashed too, and `basis`
  // stands in only where `replaced` is absent.
  const expectedContentHash = replaced === undefined ? basis : await sha256Hex(replaced);
  const answer = fieldsOf(
    await backendMutation('memos:update', {
      id,
      patch,
      ...expected,
      ...(expectedContentHash && { expectedContentHash }),
    }),
  );
  // Both conflicts are thrown before `keepRow`, so a refused save leaves the entry in `rows` as it
  // was.
  if (answer['editConflict']) throw new EntityRevisionError();
  const { recoveryVersionId } = fieldsOf(answer['saveConflict']);
  if (typeof recoveryVersionId === 'string') throw new KeptAsVersionError(recoveryVersionId);
  return keepRow(id, answer);
}

function keepRow(id: string, row: unknown): WalkedFields {
  const { title, content, tags, folderId, updatedAt } = fieldsOf(row);
  const fields = { title, content, tags, folderId } as WalkedFields;
  rows.set(id, { fields, updatedAt: Number(updatedAt) });
  return fields;
}

function snapshotOf(row: unknown): EntitySnapshot {
  const fields = fieldsOf(row);
  return { fields, revision: numberFrom(fields['updatedAt']) ?? null };
}

registerKeptNotes({
  async create({ capture_request_id: captureRequestId, ...memo }) {
    const row = await backendMutation('memos:create', { ...memo, captureRequestId });
    return { id: String(fieldsOf(row)['_id']) };
  },
  update: (id, patch) => backendMutation('memos:update', { id, patch }),
});

export const memos: WalkedKind = {
  type,
  open: async (id) => keepRow(id, await backendQuery('memos:get', { id })),
  // `sitting.basis` is the text as it was opened, so its hash stays the same for the whole
  // sitting, while `before` can differ with each save.
  save: async (id, changes, sitting, before) =>
    saveMemo(id, changes, sitting ? { sitting: sitting.id, basis: await sha256Hex(sitting.basis), before } : {}),
  remove: (id) => withEntityDeletion({ type, id }, () => backendMutation('memos:remove', { id })),
  isKeptAsVersion: (failure) => failure instanceof KeptAsVersionError,
};
