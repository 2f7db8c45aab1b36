/**
 * A Chromium with nothing switched on but what a measurement needs. Playwright listens to what a page asks for, and then the
 * browser parses the page's whole script a second time to name the line that asked.
 */
import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { fieldsOf, type UnknownRecord } from '@/domain/unknown-value';
import { CHROMIUM_FLAGS, findChromium } from '../../scripts/chromium';

export interface MeasuredBrowser {
  /** Opens an address as if for the first time, on a processor slowed so many times. */
  open(address: string, slowed: number): Promise<MeasuredPage>;
  close(): Promise<void>;
}

export interface MeasuredPage {
  /** Answers an expression as soon as it has a value. */
  value(expression: string): Promise<unknown>;
  press(letter: string): Promise<void>;
  close(): Promise<void>;
}

const SCREEN = { width: 412, height: 800 };
const LOOKS_AGAIN_MS = 20;

export async function startMeasuredBrowser(): Promise<MeasuredBrowser> {
  const folder = mkdtempSync(join(tmpdir(), 'measured-browser-'));
  const flags = ['--headless', '--remote-debugging-pipe', `--user-data-dir=${folder}`, ...CHROMIUM_FLAGS];
  // Chromium refuses to start as root with it.
  if (process.getuid?.() === 0) flags.push('--no-sandbox');
  const browser = spawn(findChromium() ?? 'chromium', flags, { stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'] });
  const ended = new Promise((resolve) => browser.once('exit', resolve));
  const send = connect(browser.stdio[3] as Writable, browser.stdio[4] as Readable);

  const open: MeasuredBrowser['open'] = async (address, slowed) => {
    // Each has a cache of its own.
    const { browserContextId } = await send('Target.createBrowserContext');
    const { targetId } = await send('Target.createTarget', { url: 'about:blank', browserContextId, ...SCREEN });
    const { sessionId } = await send('Target.attachToTarget', { targetId, flatten: true });
    const ask = (method: string, fields?: object) => send(method, fields, sessionId);
    await ask('Emulation.setCPUThrottlingRate', { rate: slowed });
    await ask('Page.navigate', { url: address });
    return {
      value: async (expression) => {
        for (;;) {
          await wait(LOOKS_AGAIN_MS);
          const { result } = await ask('Runtime.evaluate', { expression, returnByValue: true });
          const { value, subtype } = fieldsOf(result);
          if (value !== undefined && value !== null && subtype !== 'error') return value;
        }
      },
      press: async (letter) => {
        const key = {
          key: letter,
          code: `Key${letter.toUpperCase()}`,
          windowsVirtualKeyCode: letter.toUpperCase().charCodeAt(0),
        };
        await ask('Input.dispatchKeyEvent', { type: 'keyDown', text: letter, ...key });
        await ask('Input.dispatchKeyEvent', { type: 'keyUp', ...key });
      },
      close: async () => {
        await send('Target.disposeBrowserContext', { browserContextId });
      },
    };
  };

  return {
    open,
    close: async () => {
      await send('Browser.close');
      await ended;
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}

type Send = (method: string, fields?: object, sessionId?: unknown) => Promise<UnknownRecord>;

/** Messages are JSON, each ended by a zero byte. */
function connect(output: Writable, input: Readable): Send {
  const waiting = new Map<unknown, { resolve: (result: UnknownRecord) => void; reject: (failure: Error) => void }>();
  let unread = '';
  input.setEncoding('utf8').on('data', (data: string) => {
    const messages = (unread + data).split('\0');
    unread = messages.pop() ?? '';
    for (const message of messages) {
      const { id, result, error } = fieldsOf(JSON.parse(message));
      const asked = waiting.get(id);
      waiting.delete(id);
      if (error) asked?.reject(new Error(JSON.stringify(error)));
      else asked?.resolve(fieldsOf(result));
    }
  });
  let last = 0;
  return (method, params, sessionId) =>
    new Promise((resolve, reject) => {
      last += 1;
      waiting.set(last, { resolve, reject });
      output.write(`${JSON.stringify({ id: last, method, params, sessionId })}\0`);
    });
}
