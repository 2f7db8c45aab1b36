/**
 * The script that runs in the page's own world, in every frame of a meeting page, before the page's own code. A second
 * run in the same window does nothing, and without the way to the app there is nothing to do.
 */
import { quietly } from '../engine-hooks';
import { isTopFrame } from '../frame';
import { installPageHooks } from './media/page-hooks';
import { tellMicrophone } from './media/stats-audio';
import { tellVideo } from './media/stats-video';
import { watchPage } from './page/page-watch';
import { report } from './page/report';
import { command } from './press/commands';
import { watchTouches } from './press/touches';

declare global {
  interface Window {
    __qvMeet?: true;
    __qvCommand?: (record: unknown) => void;
  }
}

const TICK_MS = 2000;
const VIDEO_MS = 10_000;

if (!window.__qvMeet) {
  window.__qvMeet = true;
  if (window.qvBridge) start();
}

function start(): void {
  installPageHooks();
  listen();
  setInterval(() => void tellMicrophone().catch(() => undefined), TICK_MS);
  if (!isTopFrame) return;
  setInterval(() => report(true), TICK_MS);
  setInterval(() => void tellVideo().catch(() => undefined), VIDEO_MS);
  watchPage();
  watchTouches();
}

function listen(): void {
  window.__qvCommand = command;
  document.addEventListener('__qvCmd', (event) => {
    quietly(() => 'detail' in event && command(JSON.parse(String(event.detail))));
  });
}
