/** Commands by their ids. What the app gave is read into known shapes where it is used. */
import type { UnknownRecord } from '@/domain/unknown-value';
import type { SessionHandle } from '@/editor/session/session-handle';

export type CommandTable = Readonly<
  Record<string, (command: UnknownRecord, handle: SessionHandle) => void | Promise<void>>
>;
