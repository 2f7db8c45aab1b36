/**
 * What the draft engine must be told of each type of entity: how to read it, how to write it, and what the server's answers
 * mean. The engine itself knows no type.
 */
import type { UnknownRecord } from '@/domain/unknown-value';
import type { ReportOptions } from '@/foundation/failures/report-error';
import type { DraftChannel, EntityFields, EntitySnapshot, SendingWrite } from './draft-record';

export interface EntityDraftOptions<Args extends readonly unknown[], Result> {
  /** What this window holds of the entity. */
  current(id: string): EntitySnapshot;
  /** What the server holds. `channel` holds the edits that wait for it, where there are any. */
  read(id: string, channel?: DraftChannel): Promise<EntitySnapshot>;
  /** The entity as the write with this operation id left it; null when the server knows no such write. */
  acknowledge?(id: string, operationId: string): Promise<EntitySnapshot | null>;
  /** The entity after a write, where no receipt can be asked for. */
  confirmed?(id: string, result: Result): EntitySnapshot | Promise<EntitySnapshot>;
  /** The fields that a call changes; its first argument by default. */
  patch?(id: string, args: Args): EntityFields;
  /**
   * Names the sitting in which a call's text was written. For types whose texts can be opened from the server again while an
   * earlier one of the same window is unsent: a text of one sitting is never typed over by another.
   */
  sitting?(args: Args): string | undefined;
  /**
   * The texts that the writer of a call had before them, by field, where anybody knows. For types whose rows show what is unsent:
   * only a text that grew out of an unsent one takes its place.
   */
  basis?(id: string, args: Args): EntityFields | undefined;
  /** The arguments as the draft keeps them: without what it holds already as a field. By default as they came. */
  kept?(args: Args): Args;
  /** Shows what the server was found to hold, where no write has brought it. */
  take?(id: string, found: EntitySnapshot): void;
  /** Shows a custom field of the entity as it was saved. `operation` is the write as the fields' backend takes it. */
  takeField?(id: string, operation: UnknownRecord, saved: EntityFields): void;
  /**
   * The arguments that send a patch, made from those that the calls brought: `meta` holds them as if one call had asked for
   * everything. By default the patch takes the place of the first.
   */
  arguments?(patch: EntityFields, meta: Args, remote: EntitySnapshot, operationId: string): Args;
  /** False for entities that are written directly, without a draft. */
  enabled?(id: string): boolean;
  /** Fields that the app counts and nobody writes: where the server's changed, too, it holds, and nobody is asked. */
  isCounted?(field: string): boolean;
  /** For choices about which nobody is to be asked: the one that was made last holds, whatever the server has. */
  isLatestRight?: boolean;
  /** The server has looked at this write and won't have it. What was chosen in it goes back; what was written waits here. */
  isRefusal?(error: unknown): boolean;
  /** The server turned this write down for good, and nothing is gained by sending it again. */
  rejected?(error: unknown): boolean;
  rejection?: DraftRejection<Args>;
  /**
   * Keeps beside what the person wrote, where the server has a change of its own: the channel names both. Called again
   * until it ends or throws what `rejected` accepts, which counts as a write that was turned down.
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

/** A line of edits as the sync sees it: an entity's own row, or one custom field. */
export interface EntityDraftAdapter {
  current(id: string): EntitySnapshot;
  read(id: string, channel: DraftChannel): Promise<EntitySnapshot>;
  write(id: string, write: SendingWrite): Promise<unknown>;
  /** What the server holds after the write; null when that can't be told. */
  confirm(id: string, write: SendingWrite, result: unknown): Promise<EntitySnapshot | null>;
  /** What the caller gets for a write; by default the write's own result. */
  written?(result: unknown, confirmed: EntitySnapshot): unknown;
  /** What the caller gets when the server held everything already; by default its fields. */
  unchanged?(remote: EntitySnapshot): unknown;
  /** The arguments for later writes, with what this one's result adds to them. */
  metaAfter?(meta: readonly unknown[], result: unknown): readonly unknown[];
  take?(id: string, found: EntitySnapshot): void;
  takeField?(id: string, operation: UnknownRecord, saved: EntityFields): void;
  isCounted?(field: string): boolean;
  isLatestRight?: boolean;
  isRefusal?(error: unknown): boolean;
  rejected?(error: unknown): boolean;
  rejection?: DraftRejection<readonly unknown[]>;
  onConflict?(id: string, channel: DraftChannel): Promise<void>;
}

const adapters = new Map<string, EntityDraftAdapter>();

export function registerDraftAdapter(type: string, adapter: EntityDraftAdapter): void {
  adapters.set(type, adapter);
}

/** Undefined until the module that knows the type has loaded. */
export function draftAdapterOf(type: string): EntityDraftAdapter | undefined {
  return adapters.get(type);
}
