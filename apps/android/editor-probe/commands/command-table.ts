/** Commands by their ids. What the app gave is read into known shapes where it is used. */
import type { SessionHandle } from '@/components/editor/handle/session-handle';
import type { UnknownRecord } from '@/domain/unknown-value';

export type CommandTable = Readonly<
  Record<string, (command: UnknownRecord, handle: SessionHandle) => void | Promise<void>>
>;
