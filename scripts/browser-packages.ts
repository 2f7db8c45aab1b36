/**
 * Names every package module that code for the browser imports. Vite bundles them before the browser tests start; one
 * that it found only on the way would reload a test in the middle.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

const ROOMS = ['apps', 'packages', 'dev/host', 'dev/testing', 'dev/workbench'];

export function browserPackages(): string[] {
  const { dependencies } = JSON.parse(readFileSync('package.json', 'utf8')) as { dependencies: Record<string, string> };
  const packages = [...Object.keys(dependencies), '@breezystack/lamejs', 'axe-core', 'fast-check', 'zod'];
  const files = ROOMS.flatMap((room) =>
    readdirSync(room, { recursive: true, encoding: 'utf8' }).map((file) => join(room, file)),
  );
  const imported = files
    .filter((file) => /\.tsx?$/.test(file) && !file.includes('node_modules'))
    .flatMap((file) => [
      ...readFileSync(file, 'utf8').matchAll(
        /^(?:import|export|\}) (?!type\b)[^;]*?from '([^'.@][^']*|@[^'/][^']*)';$/gm,
      ),
    ])
    .map(([, name = '']) => name)
    // With a query it is the address of a file, not a module.
    .filter((name) => !name.includes('?') && packages.some((known) => name === known || name.startsWith(`${known}/`)));
  return [...new Set([...imported, 'react', 'react/jsx-dev-runtime'])].sort();
}
