/** The page's end of what the shell does for the assistant: its process does the work, and the person is asked here. */
import { onOneLine, withShownMarks } from '@/domain/text-direction';
import { fieldsOf } from '@/domain/unknown-value';
import type { HostProcessLine } from '../process';
import type { HostMember, RecordingHost } from '../recording-host';

const MEMBERS = [
  'assistantFiles.list',
  'assistantFiles.search',
  'assistantFiles.read',
  'assistantMcp.servers',
  'assistantMcp.tools',
  'assistantMcp.call',
  'assistantWeb.fetch',
  'assistantWeb.cancel',
] as const satisfies readonly HostMember[];

/** True when the person agrees. */
export type AskPerson = (title: string, message: string) => Promise<boolean>;

/** Gives what lets the next file fail: "encrypted", "corrupt", "too-large" and so on, or nothing. */
export function answerForAssistant({ answers }: RecordingHost, process: HostProcessLine, ask: AskPerson) {
  for (const member of MEMBERS) answers.set(member, (...input: unknown[]) => process.call(member, input));

  answers.set('assistantFiles.requestAccess', async (request: unknown) => {
    const { path, purpose } = fieldsOf(request);
    const named = await process.call('assistantFiles.named', [path]);
    const question = `May the assistant ${purpose === 'read' ? 'read this file' : 'look into this folder'}?`;
    if (!(await ask(question, onOneLine(String(named))))) return 'declined';
    await process.call('assistantFiles.allow', [named]);
    return 'granted';
  });
  answers.set('assistantFiles.confirmOutbound', async (request: unknown) => {
    const { kind, target } = fieldsOf(request);
    const question =
      kind === 'connector' ? 'May the assistant give this to an outside tool?' : 'May the assistant open this address?';
    return (await ask(question, withShownMarks(String(target)))) ? 'allowed' : 'declined';
  });

  let failure: string | null = null;
  answers.set('readAssistantAttachment', async (request: unknown) => {
    const ordered = failure;
    failure = null;
    if (ordered !== null) throw new Error(`attachment-read:${ordered}`);
    return process.call('readAssistantAttachment', [request]);
  });
  return (cause: string | null) => {
    failure = cause;
  };
}
