/**
 * Finds the Chromium that the browser tests, the end-to-end tests and the benchmarks drive: the setting `CHROMIUM`,
 * else the one on PATH. Only the test command may install one.
 */
import { spawnSync } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];

export const CHROMIUM_FLAGS = ['--disable-gpu', '--disable-background-networking', '--no-first-run', '--disable-quic'];

export function findChromium(): string | undefined {
  const set = process.env['CHROMIUM'];
  if (set) return set;
  const folders = (process.env['PATH'] ?? '').split(delimiter);
  return folders.flatMap((folder) => NAMES.map((name) => join(folder, name))).find(isProgram);
}

/** Installs Chromium where that needs nobody's consent: as root on Debian. */
export function ensureChromium(): string | undefined {
  const found = findChromium();
  if (found) return found;
  if (process.getuid?.() === 0 && isProgram('/usr/bin/apt-get')) {
    console.log('Installing Chromium…');
    const apt = (...words: string[]) => spawnSync('apt-get', ['-qq', '-y', ...words], { stdio: 'inherit' });
    apt('update');
    apt('install', '--no-install-recommends', 'chromium', 'fonts-liberation');
  }
  return findChromium();
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
