/**
 * Builds the meeting add-on into `dist/meeting`: its manifest and one classic script for each that the manifest names.
 * They hold no imports, because an engine loads content scripts as plain scripts.
 */
import { copyFile, mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { build } from 'vite';
import { licences } from './licences';

const FROM = 'meeting';
const TO = 'dist/meeting';

const SCRIPTS = {
  bridge: 'bridge.ts',
  inject: 'inject/main.ts',
  pillarbox: 'pillarbox/main.ts',
  relay: 'relay.ts',
};

export async function buildMeeting(): Promise<void> {
  await rm(TO, { recursive: true, force: true });
  await mkdir(TO, { recursive: true });
  await copyFile(join(FROM, 'manifest.json'), join(TO, 'manifest.json'));
  await Promise.all(Object.entries(SCRIPTS).map(([name, entry]) => buildScript(name, join(FROM, 'src', entry))));
}

async function buildScript(name: string, entry: string): Promise<void> {
  await build({
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    plugins: [licences(`${name}.licences.txt`)],
    build: {
      outDir: TO,
      emptyOutDir: false,
      target: 'es2023',
      lib: { entry, formats: ['iife'], name, fileName: () => `${name}.js` },
    },
  });
}
