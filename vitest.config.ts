import { playwright } from '@vitest/browser-playwright';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';
import { CHROMIUM_FLAGS, findChromium } from './scripts/chromium.ts';

const shared = { resolve: { tsconfigPaths: true } };
const everywhere = '{apps,packages,dev,meeting,scripts}/**';

/** What Vite bundles before the browser tests start; found only on the way, it would reload a test in the middle. */
const kit = ['core', 'ctx', 'transformer', 'utils', 'plugin/clipboard', 'plugin/cursor', 'plugin/history'];
const prose = [
  'commands',
  'history',
  'inputrules',
  'keymap',
  'model',
  'schema-list',
  'state',
  'tables',
  'transform',
  'view',
];
const bundled = [
  ...[...kit, 'preset/commonmark', 'preset/gfm', ...prose.map((name) => `prose/${name}`)].map(
    (name) => `@milkdown/kit/${name}`,
  ),
  'react',
  'react/jsx-dev-runtime',
  'react-dom/client',
  'zustand',
  'zustand/middleware',
];

/** `name.test.ts` runs in Node, `name.browser.test.ts` in Chromium, `e2e/` against the built pages. */
export default defineConfig({
  test: {
    projects: [
      {
        ...shared,
        test: {
          name: 'node',
          include: [`${everywhere}/*.test.ts`],
          exclude: ['**/node_modules/**', '**/*.browser.test.*'],
        },
      },
      {
        ...shared,
        plugins: [react()],
        optimizeDeps: { include: bundled },
        test: {
          name: 'browser',
          include: [`${everywhere}/*.browser.test.{ts,tsx}`],
          exclude: ['**/node_modules/**'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findChromium(), args: CHROMIUM_FLAGS } }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        ...shared,
        test: { name: 'e2e', include: ['e2e/**/*.test.ts'], testTimeout: 60_000, hookTimeout: 60_000 },
      },
    ],
  },
});
