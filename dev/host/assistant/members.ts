/** What the shell's process does for the assistant. The page's end stands in `bridge.ts`. */
import { diskMembers } from './disk';
import { documentMembers } from './documents';
import { PLAYED_SITES } from './played-sites';
import { toolMembers } from './tools';
import { webLines, webMembers } from './web';

/** `home` stands in for the person's own folder. */
export function assistantMembers(home: string) {
  return { ...diskMembers(home), ...documentMembers, ...toolMembers(), ...webMembers(webLines(PLAYED_SITES)) };
}
