/**
 * The unsent edits of one entity, as they lie on this device. Each channel of a record is one line of edits: the entity's
 * own row, or one custom field.
 */
import type { UnknownRecord } from '@/domain/unknown-value';

export interface EntityRef {
  /** "note", "task", "lead". */
  readonly type: string;
  readonly id: string;
}

/** What one side holds: a value for each field, null for an empty one. */
export type EntityFields = UnknownRecord;

export interface EntitySnapshot {
  readonly fields: EntityFields;
  /** Grows with every change on the server; null where no server row is known. */
  readonly revision: number | null;
  /** Fields that exist, but whose value this window hasn't loaded: a note's text while only its title is listed. */
  readonly unknownFields?: readonly string[];
}

export interface FieldConflict {
  readonly base: unknown;
  readonly server: unknown;
  readonly desired: unknown;
}

/** A write that is prepared or under way. It lies on disk before it is sent, so that a retry is the same write. */
export interface SendingWrite {
  /** The operation id. */
  readonly id: string;
  readonly patch: EntityFields;
  readonly remote: EntitySnapshot;
  readonly meta: readonly unknown[];
  /** What the server should hold after the write. */
  readonly desired: EntityFields;
  /** What the person wanted when the write was prepared. */
  readonly source: EntityFields;
  readonly revision: number | null;
}

export interface DraftChannel {
  /** The server values from which the edits started. */
  base: EntityFields;
  /** What the person wants. */
  desired: EntityFields;
  revision: number | null;
  counter: number;
  windowId: string;
  /** Only these are sent. */
  submitted: boolean;
  /** The arguments of the calls, as if one had asked for everything. */
  meta: readonly unknown[];
  /** In which sitting each field was written last. */
  writers?: Readonly<Record<string, string>>;
  /** What each window last wrote into a list, and the server's list that it saw then. */
  staged?: Readonly<Record<string, StagedLists>>;
  conflicts?: Readonly<Record<string, FieldConflict>>;
  sending?: SendingWrite;
  /** Values that the server found too large. They wait until the person changes them. */
  refused?: { readonly desired: EntityFields; readonly error: RefusedError };
  /** What the entity's type keeps of a write that the server turned down for good. */
  rejection?: UnknownRecord;
}

export type StagedLists = Readonly<Record<string, { readonly value: unknown; readonly view: unknown }>>;

export interface RefusedError {
  readonly code: string;
  readonly params?: unknown;
  readonly message?: string;
}

export interface EntityDraftRecord {
  /** Grows with every write of the record. */
  version?: number;
  /** Grows with every staged edit. */
  counter: number;
  windowId: string;
  channels: Record<string, DraftChannel>;
  /** What people call the entity. After a restart nobody else could say it of one that is gone. */
  title?: string;
  legacyImported?: boolean;
}
