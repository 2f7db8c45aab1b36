/**
 * What the draft engine must be told of each type of entity: how to read it, how to write it, and what the server's answers
 * mean. The engine itself knows no type.
 */
import type { UnknownRecord } from '@/domain/unknown-value';
import type { ReportOptions } from '@/foundation/failures/report-error';
import type { DraftChannel, EntityFields, EntitySnapshot } from './draft-record';

export interface EntityDraftOptions<Args extends readonly unknown[], Result> {
  /** What this window holds of the entity. */
  current(id: string): EntitySnapshot;
  /** What the server holds. */
  read(id: string): Promise<EntitySnapshot>;
  /** The entity as the write with this operation id left it; null when the server knows no such write. */
  acknowledge?(id: string, operationId: string): Promise<EntitySnapshot | null>;
  /** The entity after a write, where no receipt can be asked for. */
  confirmed?(id: string, result: Result): EntitySnapshot;
  /** The fields that a call changes; its first argument by default. */
  patch?(id: string, args: Args): EntityFields;
  /** The arguments that send a patch. `meta` are those of the latest call; by default the patch takes the place of its first. */
  arguments?(patch: EntityFields, meta: Args, remote: EntitySnapshot, operationId: string): Args;
  /** False for entities that are written directly, without a draft. */
  enabled?(id: string): boolean;
  /** The server turned this write down for good, and nothing is gained by sending it again. */
  rejected?(error: unknown): boolean;
  rejection?: DraftRejection<Args>;
  /**
   * Keeps what the person wrote where the server has a change of its own; called until it ends. When it throws what
   * `rejected` accepts, that counts as a write that was turned down.
   */
  onConflict?(id: string, channel: DraftChannel): Promise<void>;
}

/** What is remembered of a write that was turned down, so that the same one is not sent again. */
export interface DraftRejection<Args extends readonly unknown[]> {
  keep(error: unknown, meta: Args): UnknownRecord | undefined;
  /** How the person is told. */
  notice(id: string): ReportOptions;
  /** True when a new call repeats the write. */
  same(rejection: UnknownRecord, args: Args, channel: DraftChannel): boolean;
  /** The error that such a call gets. */
  restore(id: string, rejection: UnknownRecord): Error;
}
