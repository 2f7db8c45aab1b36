/** What the desktop shell knows of the screen: whether its window can be seen, and how the screen looks. */
import type { RecordingHost } from './recording-host';

/** What the system may say to who wants a picture of the screen. */
export const SCREENSHOT_ANSWERS = ['picture', 'permission', 'cancelled', 'portal', 'error'] as const;
export type ScreenshotAnswer = (typeof SCREENSHOT_ANSWERS)[number];

export interface PretendedScreenView {
  readonly answerWith: (answer: ScreenshotAnswer) => void;
  /** False while the window waits in the tray. */
  readonly showWindow: (isShown: boolean) => void;
}

export function answerForScreen({ answers, report }: RecordingHost): PretendedScreenView {
  let next: ScreenshotAnswer = 'picture';
  let isWindowShown = true;
  answers.set('isWindowVisible', () => isWindowShown);
  answers.set('screenCapture.captureCursorDisplay', () =>
    next === 'picture'
      ? { ok: true, pngBase64: drawScreen() }
      : { ok: false, reason: next, message: `Refused: ${next}` },
  );
  return {
    answerWith: (answer) => (next = answer),
    showWindow(isShown) {
      isWindowShown = isShown;
      report('onWindowVisible', isShown);
    },
  };
}

/** A screen with a clock on it, as Base64. */
function drawScreen(): string {
  const canvas = Object.assign(document.createElement('canvas'), { width: 1280, height: 720 });
  const pen = canvas.getContext('2d');
  if (!pen) throw new Error('This browser draws no pictures');
  pen.fillStyle = 'steelblue';
  pen.fillRect(0, 0, canvas.width, canvas.height);
  pen.fillStyle = 'white';
  pen.font = '120px sans-serif';
  pen.fillText(new Date().toLocaleTimeString(), 360, 400);
  return canvas.toDataURL('image/png').replace(/^.*,/, '');
}
