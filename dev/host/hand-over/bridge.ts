/** The page's end of it. */
import type { HostProcessLine } from '../process';
import type { HostMember, RecordingHost } from '../recording-host';

/**
 * The shell's process must offer members under these same names.
 */
const MEMBERS = [
  'renderDocument',
  'renderWorkbook',
  'media.readRemoteImageChecked',
] as const satisfies readonly HostMember[];

export function answerForHandOver({ answers }: RecordingHost, process: HostProcessLine): void {
  // The arguments travel as one list, whatever their number.
  for (const member of MEMBERS) answers.set(member, (...input: unknown[]) => process.call(member, input));
}
