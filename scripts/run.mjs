/**
 * The one door to every command: `node scripts/run.mjs <start|dev|build|test|bench> [options]`. Plain JavaScript,
 * because it also runs before anything is installed; the command itself is TypeScript and is loaded through Vite.
 */
import { spawnSync } from 'node:child_process';
import { existsSync, statSync, utimesSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const ROOT = join(dirname(fileURLToPath(import.meta.url)), '..');
const COMMANDS = ['start', 'dev', 'build', 'test', 'bench'];

const [command, ...options] = process.argv.slice(2);
process.chdir(ROOT);
checkNode();
if (!COMMANDS.includes(command)) stop(`Say one of: ${COMMANDS.join(', ')}.`);
installPackages();

const { runnerImport } = await import('vite');
const { module } = await runnerImport(join(ROOT, 'scripts', `${command}.ts`), {
  configFile: false,
  logLevel: 'error',
  resolve: { tsconfigPaths: true },
});
await module.default(options);

function checkNode() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major > 20 || (major === 20 && minor >= 19)) return;
  stop(`Node 20.19 or later is needed; this is ${process.versions.node}.`);
}

/** npm writes its own copy of the lock file last, so an older copy means that something is missing. */
function installPackages() {
  const installed = join(ROOT, 'node_modules', '.package-lock.json');
  if (existsSync(installed) && statSync(installed).mtimeMs >= statSync('package-lock.json').mtimeMs) return;
  console.log('Installing packages…');
  const npm = spawnSync('npm', ['install', '--no-audit', '--no-fund', '--loglevel=error'], {
    stdio: 'inherit',
    shell: process.platform === 'win32',
  });
  if (npm.status !== 0 || !existsSync(installed)) stop('npm could not install the packages; its message stands above.');
  const now = new Date();
  utimesSync(installed, now, now);
}

function stop(message) {
  console.error(message);
  process.exit(1);
}
