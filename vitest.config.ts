/*
 * Splits the tests into four projects, which `scripts/test.ts` picks by name, so renaming one here
 * breaks its step there. A file's path and ending decide where it runs: the globs overlap, and the
 * `exclude` lists keep a browser test out of `node` and a meeting test out of `e2e`. The browser's
 * path is looked up while this config loads, so `CHROMIUM` has to be set before Vitest starts, as
 * the test command does.
 */
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import type { InlineConfig } from 'vitest/node';
import { clipboardCommands } from './dev/testing/clipboard-commands.ts';
import { cloudCommands } from './dev/testing/cloud-commands.ts';
import { vaultCommands } from './dev/testing/vault-commands.ts';
import { browserPackages } from './scripts/browser-packages.ts';
import { CHROMIUM_FLAGS, findChromium } from './scripts/chromium.ts';
import { desktopClient } from './scripts/desktop-client.ts';
import { keptModules } from './scripts/kept-modules.ts';

/**
 * A project written inline takes nothing from the root config unless it says `extends`, so this is
 * spread into each of them.
 */
const shared = { resolve: { tsconfigPaths: true } };
/**
 * `e2e` is left out, or its tests would also run in plain Node: `scripts/icon-font.test.ts`
 * matches `node`, `e2e/menu.test.ts` doesn't. Tests in a new top-level folder run nowhere until it
 * is added here. The pattern reaches into nested `node_modules` too, hence the excludes beside it.
 */
const everywhere = '{apps,packages,dev,meeting,scripts}/**';

/** These have a camera. */
const MEETINGS = ['e2e/meeting*.test.ts'];

/** Tests that use the built pages as a person does. */
const pages = (name: string, own: InlineConfig) => ({
  ...shared,
  test: {
    name,
    globalSetup: './scripts/build-first.ts',
    benchmark: { include: [] },
    testTimeout: 60_000,
    hookTimeout: 60_000,
    ...own,
  },
});

/** `name.test.ts` runs in Node, `name.browser.test.ts` in Chromium, `e2e/` against the built pages. */
export default defineConfig({
  test: {
    projects: [
      {
        ...shared,
        test: {
          name: 'node',
          setupFiles: './dev/testing/patience.ts',
          testTimeout: 30_000,
          include: [`${everywhere}/*.test.ts`],
          exclude: ['**/node_modules/**', '**/*.browser.test.*'],
          expect: { poll: { timeout: 10_000 } },
          benchmark: { include: [`${everywhere}/*.bench.ts`], exclude: ['**/node_modules/**', '**/*.browser.bench.*'] },
        },
      },
      {
        ...shared,
        plugins: [desktopClient(), keptModules()],
        optimizeDeps: { include: browserPackages() },
        test: {
          name: 'browser',
          env: { WALK_SEED: process.env['WALK_SEED'] ?? '' },
          testTimeout: 30_000,
          include: [`${everywhere}/*.browser.test.{ts,tsx}`],
          setupFiles: ['./dev/testing/patience.ts', './dev/testing/new-device.ts'],
          exclude: ['**/node_modules/**'],
          benchmark: { include: [`${everywhere}/*.browser.bench.ts`], exclude: ['**/node_modules/**'] },
          expect: { poll: { timeout: 10_000 } },
          browser: {
            enabled: true,
            headless: true,
            commands: { ...clipboardCommands, ...cloudCommands, ...vaultCommands },
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findChromium(), args: CHROMIUM_FLAGS } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      pages('e2e', { include: ['e2e/**/*.test.ts'], exclude: MEETINGS, maxWorkers: 3 }),
      // One after another: many browsers at once starve the ones that wait for a camera.
      pages('meetings', { include: MEETINGS, maxWorkers: 1, sequence: { groupOrder: 1 } }),
    ],
  },
});
