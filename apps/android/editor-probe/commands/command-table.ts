/**
 * Commands by their ids. What the app gave is read into known shapes where it is used. `value` is an empty text when the app
 * gave none, and `hasValue` is false then.
 */
import type { UnknownRecord } from '@/domain/unknown-value';
import type { SessionHandle } from '@/editor/session/session-handle';

export type CommandTable = Readonly<
  Record<string, (command: UnknownRecord, handle: SessionHandle) => void | Promise<void>>
>;
