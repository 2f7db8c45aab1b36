/** The app's commands. Each runs to its end before its promise resolves; a failure is an error whose message is a code. */
import { fieldsOf } from '@/domain/unknown-value';
import { deletionsRead } from '../page/deletions';
import { readyHandle } from '../page/state';
import { blockCommands } from './blocks';
import type { CommandTable } from './command-table';
import { deliveryCommands } from './deliveries';
import { drawingCommands } from './drawing';
import { imageCommands } from './images';
import { markCommands } from './marks';
import { menuBlockCommands } from './menu-blocks';
import { menuClipboardCommands } from './menu-clipboard';
import { menuFindCommands } from './menu-find';
import { menuFormatCommands } from './menu-formats';
import { menuInsertCommands } from './menu-insert';
import { menuTableCommands } from './menu-tables';
import { menuTranscriptCommands } from './menu-transcripts';
import { noteCommands } from './note';
import { pageCommands } from './page';
import { transcriptSoundCommands } from './transcript-sound';
import { viewCommands } from './view';
import { wikiLinkCommands } from './wiki-links';

const tables: readonly CommandTable[] = [
  pageCommands,
  noteCommands,
  deliveryCommands,
  markCommands,
  viewCommands,
  wikiLinkCommands,
  blockCommands,
  menuBlockCommands,
  menuFormatCommands,
  menuInsertCommands,
  menuClipboardCommands,
  menuTableCommands,
  menuFindCommands,
  imageCommands,
  menuTranscriptCommands,
  transcriptSoundCommands,
  drawingCommands,
];
const commands = new Map(tables.flatMap((table) => Object.entries(table)));

/** `command` is what the app gave: an `id`, mostly a `value`, and fields of its own. */
export async function runEditorCommand(command: unknown): Promise<void> {
  const fields = fieldsOf(command);
  const run = commands.get(String(fields['id']));
  if (!run) throw new Error('unsupported_editor_command');
  await deletionsRead();
  await run({ ...fields, value: fields['value'] ?? '', hasValue: fields['value'] != null }, readyHandle());
}
