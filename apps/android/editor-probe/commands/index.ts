/** The app's commands. Each runs to its end before its promise resolves; a failure is a code. */
import { flushDurableNote } from '../bridge/durability';
import { sendEditorEvent } from '../bridge/events';
import { page, readyHandle } from '../page/state';

export interface EditorCommand {
  readonly id: unknown;
  readonly value?: unknown;
  readonly [field: string]: unknown;
}

type Run = (value: unknown, command: EditorCommand) => void | Promise<void>;

const NAMED_COMMANDS = new Map<string, Run>([
  [
    'editable',
    (value) => {
      const handle = readyHandle();
      page.setEditable(Boolean(value));
      if (value) handle.focus();
    },
  ],
  [
    'flush',
    async () => {
      try {
        await flushDurableNote();
        sendEditorEvent('flushed');
      } catch (failure) {
        sendEditorEvent('flushed', { error: (failure instanceof Error && failure.message) || 'flush_failed' });
      }
    },
  ],
]);

export async function runEditorCommand(command: EditorCommand): Promise<void> {
  const run = NAMED_COMMANDS.get(String(command.id));
  if (!run) throw new Error('unsupported_editor_command');
  await run(command.value ?? '', command);
}
