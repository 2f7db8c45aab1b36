/** Builds what the end-to-end tests use, so that they never prove an older page. */
import { spawnSync } from 'node:child_process';

export default function buildFirst(): void {
  // Each of the run's projects asks.
  if (process.env['PAGES_ARE_BUILT']) return;
  // In a process of its own: a build sets NODE_ENV for all that runs beside it.
  const { status } = spawnSync(process.execPath, ['scripts/run.mjs', 'build', '--workbench'], { stdio: 'inherit' });
  if (status !== 0) throw new Error('The pages could not be built; the message stands above.');
  process.env['PAGES_ARE_BUILT'] = 'yes';
}
