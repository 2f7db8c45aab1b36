/** Loads the drawing screen with its whiteboard, several MB of code, on first use. */
import whiteboardStyles from '@excalidraw/excalidraw/index.css?url';
import type DrawingPanel from './DrawingPanel';

declare global {
  interface Window {
    EXCALIDRAW_ASSET_PATH?: string;
  }
}

export async function loadDrawingPanel(): Promise<{ readonly default: typeof DrawingPanel }> {
  // The whiteboard reads it as its code loads.
  window.EXCALIDRAW_ASSET_PATH = new URL('./drawing-fonts/', document.baseURI).href;
  await loadStyles();
  return import('./DrawingPanel');
}

/** A sheet of its own: that of the page would be more than three times as large with it. */
async function loadStyles(): Promise<void> {
  if (document.querySelector('link[data-drawing]')) return;
  const link = document.createElement('link');
  link.rel = 'stylesheet';
  link.href = whiteboardStyles;
  link.dataset['drawing'] = 'true';
  await new Promise((resolve, reject) => {
    link.addEventListener('load', resolve);
    link.addEventListener('error', () => {
      link.remove();
      reject(new Error('drawing_styles_unavailable'));
    });
    document.head.append(link);
  });
}
