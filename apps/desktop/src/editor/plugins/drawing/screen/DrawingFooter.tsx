/** What the next stroke looks like: its colour and width. What is selected takes them, too. */
import { CaptureUpdateAction, newElementWith } from '@excalidraw/excalidraw';
import type { AppState, ExcalidrawImperativeAPI, NormalizedZoomValue } from '@excalidraw/excalidraw/types';
import type { RefObject } from 'react';
import { DRAWING_COLORS, drawingPalette } from '../drawing-engine';
import { ToolButton } from './ToolButton';
import { useT } from './use-drawing-texts';
import { useWhiteboardState } from './use-whiteboard-state';

/**
 * The thickness button steps through these in this order. The second, 4, is what a drawing begins
 * with.
 */
const WIDTHS = [2, 4, 8] as const;
const [, DEFAULT_WIDTH] = WIDTHS;

/** How a drawing begins. */
export function newStrokeStyle(): Pick<AppState, 'currentItemStrokeColor' | 'currentItemStrokeWidth'> {
  const [, indigo = ''] = drawingPalette().colors;
  return { currentItemStrokeColor: indigo, currentItemStrokeWidth: DEFAULT_WIDTH };
}

interface DrawingFooterProps {
  readonly api: ExcalidrawImperativeAPI | null;
  readonly disabled: boolean;
  readonly palette: RefObject<HTMLDivElement | null>;
}

/**
 * Keeps no state of its own: colour, width, zoom and mode are read from the whiteboard, and the
 * buttons write back to it through the api, so a change made elsewhere shows here as well. The
 * palette ref is shared with the toolbar, whose colour button moves the focus into it.
 */
export function DrawingFooter({ api, disabled, palette }: DrawingFooterProps) {
  const t = useT();
  const { colors } = drawingPalette();
  // The last arguments here and for the width repeat what newStrokeStyle gives a new drawing.
  const color = useWhiteboardState(api, (state) => state.currentItemStrokeColor, colors[1] ?? '');
  const width = useWhiteboardState(api, (state) => state.currentItemStrokeWidth, DEFAULT_WIDTH);
  // Rounded to whole percent inside the selector, so 0.756 and 0.758 both read as 76.
  const zoom = useWhiteboardState(api, (state) => Math.round(state.zoom.value * 100), 100);
  const isPenOnly = useWhiteboardState(api, (state) => state.penMode, false);
  const isPanning = useWhiteboardState(api, (state) => state.activeTool.type === 'hand', false);
  // Width 4 is at index 1, so 8 follows. After 8 the index runs past the end and it starts again
  // at 2. A width that isn't listed is found at -1, which also leads to index 0 and so to 2.
  const nextWidth = WIDTHS[WIDTHS.findIndex((known) => known === width) + 1] ?? WIDTHS[0];
  return (
    <div className="qv-drawing-footer">
      <div ref={palette} className="qv-drawing-palette" role="group" aria-label={t('editor.drawing.tool.color')}>
        {DRAWING_COLORS.map((name, index) => {
          // Names and colours belong together by their position, so both lists must keep the same
          // order.
          const strokeColor = colors[index] ?? '';
          const label = t('editor.drawing.color.pick', { color: t(`editor.drawing.color.${name}`) });
          return (
            <button
              key={name}
              type="button"
              className="qv-drawing-color"
              aria-label={label}
              title={label}
              aria-pressed={strokeColor === color}
              disabled={disabled}
              onClick={() => restyle(api, { strokeColor })}
            >
              <span style={{ background: strokeColor }} />
            </button>
          );
        })}
      </div>
      <button
        type="button"
        className="qv-drawing-thickness"
        aria-label={t('editor.drawing.thickness', { n: width })}
        title={t('editor.drawing.thickness', { n: width })}
        disabled={disabled}
        onClick={() => restyle(api, { strokeWidth: nextWidth })}
      >
        {width} px
      </button>
      <span className="qv-drawing-spacer" />
      <ToolButton
        icon="stylus"
        label={t('editor.drawing.tool.penOnly')}
        title={t('editor.drawing.tool.penOnlyHint')}
        aria-pressed={isPenOnly}
        disabled={disabled}
        onClick={() => api?.updateScene({ appState: { penMode: !isPenOnly, penDetected: true } })}
      />
      <ToolButton
        icon="pan_tool"
        label={t('editor.drawing.tool.pan')}
        aria-pressed={isPanning}
        disabled={disabled}
        onClick={() => api?.setActiveTool({ type: 'hand' })}
      />
      <button
        type="button"
        className="qv-drawing-zoom"
        title={t('editor.drawing.tool.showAll')}
        onClick={() => api && showAll(api)}
      >
        {zoom} %
      </button>
    </div>
  );
}

/** Shows the whole drawing at its own size, or smaller if it doesn't fit. */
function showAll(api: ExcalidrawImperativeAPI): void {
  // Without a target the whiteboard takes all its elements. An empty drawing has nothing to scroll
  // to, so it goes back to 100 % at the origin.
  if (api.getSceneElements().length > 0) api.scrollToContent(undefined, { fitToContent: true });
  else api.updateScene({ appState: { zoom: { value: 1 as NormalizedZoomValue }, scrollX: 0, scrollY: 0 } });
}

interface StrokeStyle {
  readonly strokeColor?: string;
  readonly strokeWidth?: number;
}

/**
 * Sets the style for the next stroke and for the selected elements in one update.
 */
function restyle(api: ExcalidrawImperativeAPI | null, style: StrokeStyle): void {
  if (!api) return;
  const { selectedElementIds, currentItemStrokeColor, currentItemStrokeWidth } = api.getAppState();
  // What the style leaves out keeps its current value: picking a colour doesn't touch the width.
  const { strokeColor = currentItemStrokeColor, strokeWidth = currentItemStrokeWidth } = style;
  // The list replaces the whole scene, so deleted elements have to be in it or they would be lost.
  // Selected ones become new copies with just the given property changed; the others stay the same
  // objects.
  const elements = api.getSceneElementsIncludingDeleted().map((element) => {
    return Object.hasOwn(selectedElementIds, element.id) ? newElementWith(element, style) : element;
  });
  const appState = { currentItemStrokeColor: strokeColor, currentItemStrokeWidth: strokeWidth };
  // Keeps the change out of the whiteboard's own history; the drawing screen has its own undo and
  // redo.
  api.updateScene({ elements, appState, captureUpdate: CaptureUpdateAction.NEVER });
}
