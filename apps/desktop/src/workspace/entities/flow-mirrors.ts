/** Folders and projects that mirror flows are loaded anew when flows come, go or get another name. */
import { reportError } from '@/foundation/failures/report-error';

type Reload = () => unknown;

const mirrors = new Set<Reload>();

/** For the stores that show mirrors. One that was never loaded has nothing to load anew. */
export function registerFlowMirror(reload: Reload): void {
  mirrors.add(reload);
}

/** Reloads the copies of the flows without waiting for them. */
export function reloadFlowMirrors(): void {
  Promise.all(Array.from(mirrors, async (reload) => reload())).catch((failure: unknown) =>
    reportError('crm.reloadFlowMirrors', failure),
  );
}
