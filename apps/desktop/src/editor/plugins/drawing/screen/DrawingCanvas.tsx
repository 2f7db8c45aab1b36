/**
 * The paper: the whiteboard without any of its own tools and menus. It does much by keys, pasting and dropping that no drawing
 * in a note may hold, so only what is known gets through to it.
 */
import { Excalidraw, languages } from '@excalidraw/excalidraw';
import type { AppState, ExcalidrawImperativeAPI, ExcalidrawProps } from '@excalidraw/excalidraw/types';
import type { DrawingElement, DrawingScene } from '@host-shared/drawing';
import { type KeyboardEvent, type SyntheticEvent, useCallback, useEffect, useRef, useState } from 'react';
import { intlLocale } from '@/foundation/i18n/locales';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { Icon } from '@/ui/Icon';
import { DRAWING_FONT, whiteboardElements, whiteboardFiles } from '../drawing-engine';
import { newStrokeStyle } from './DrawingFooter';
import { drawWithOnePointer } from './one-pointer';
import { useT } from './use-drawing-texts';

interface DrawingCanvasProps {
  /** Only the one of the first rendering is drawn; later ones come through the handle. */
  readonly scene: DrawingScene;
  readonly disabled: boolean;
  /** Shows how to begin. */
  readonly empty: boolean;
  /** Makes the picture as large as the paper. */
  readonly fit: boolean;
  readonly onReady: (api: ExcalidrawImperativeAPI) => void;
  readonly onChange: (elements: readonly DrawingElement[], isStepDone: boolean) => void;
  readonly leave: () => void;
}

export function DrawingCanvas({ scene, disabled, empty, fit, onReady, onChange, leave }: DrawingCanvasProps) {
  const t = useT();
  const language = useSettingsStore(({ uiLanguage }) => uiLanguage);
  const [initialData] = useState(() => initialDataOf(scene));
  const api = useRef<ExcalidrawImperativeAPI>(null);
  const paper = useRef<HTMLDivElement>(null);
  const isShown = useRef(false);
  useEffect(() => {
    const isDrawing = () => api.current?.getAppState().activeTool.type !== 'hand';
    return paper.current ? drawWithOnePointer(paper.current, isDrawing) : undefined;
  }, []);

  // The whiteboard draws itself anew whenever it gets another function, and tells of it as of a change.
  const take = useCallback<NonNullable<ExcalidrawProps['onChange']>>(
    (elements, state) => {
      if (!isShown.current && elements.length > 0) {
        api.current?.scrollToContent(elements, fit ? FILLED : { fitToContent: true });
      }
      isShown.current = true;
      if (!disabled) onChange(elements, isStepDone(state));
    },
    [fit, disabled, onChange],
  );
  const takeApi = useCallback(
    (given: ExcalidrawImperativeAPI) => {
      api.current = given;
      // It comes while the whiteboard renders, when nothing else may.
      queueMicrotask(() => onReady(given));
    },
    [onReady],
  );
  return (
    <div
      ref={paper}
      className="qv-drawing-paper"
      onDragOverCapture={refuse}
      onDropCapture={refuse}
      onContextMenuCapture={refuse}
      onKeyDownCapture={(event) => filterKey(event, leave)}
    >
      <div className="qv-drawing-engine">
        <Excalidraw
          initialData={initialData}
          excalidrawAPI={takeApi}
          onChange={take}
          langCode={whiteboardLanguage(language)}
          theme="light"
          viewModeEnabled={disabled}
          zenModeEnabled
          gridModeEnabled={false}
          autoFocus
          handleKeyboardGlobally={false}
          aiEnabled={false}
          onPaste={refusePaste}
          onLinkOpen={refuseLink}
          UIOptions={UI_OPTIONS}
        />
      </div>
      {empty && (
        <div className="qv-drawing-empty" aria-hidden="true">
          <Icon name="draw" />
          <h3>{t('editor.drawing.emptyTitle')}</h3>
          <p>{t('editor.drawing.emptyHint')}</p>
          <p>{t('editor.drawing.emptyPan')}</p>
        </div>
      )}
    </div>
  );
}

/** Of the paper. */
const FILLED = { fitToViewport: true, viewportZoomFactor: 0.9 };

const UI_OPTIONS: ExcalidrawProps['UIOptions'] = {
  canvasActions: {
    changeViewBackgroundColor: false,
    clearCanvas: false,
    export: false,
    loadScene: false,
    saveToActiveFile: false,
    toggleTheme: false,
    saveAsImage: false,
  },
  tools: { image: false },
};

/** The whiteboard changes elements in place, so it gets its own. */
function initialDataOf(scene: DrawingScene): ExcalidrawProps['initialData'] {
  return {
    elements: structuredClone(whiteboardElements(scene.elements)),
    files: whiteboardFiles(scene),
    appState: {
      ...newStrokeStyle(),
      viewBackgroundColor: scene.background,
      currentItemRoughness: 0,
      currentItemFontFamily: DRAWING_FONT.family,
      activeTool: { type: 'freedraw', customType: null, lastActiveTool: null, locked: true },
      exportBackground: true,
      exportEmbedScene: true,
      exportWithDarkMode: false,
    },
  };
}

function isStepDone({ editingTextElement, newElement, resizingElement, cursorButton }: AppState): boolean {
  return !editingTextElement && !newElement && !resizingElement && cursorButton === 'up';
}

/** The whiteboard's code for a language; it names most with their country. */
function whiteboardLanguage(locale: string): string {
  const tag = intlLocale(locale);
  return languages.find(({ code }) => code === tag || code.startsWith(`${tag}-`))?.code ?? 'en';
}

function refuse(event: SyntheticEvent): void {
  event.preventDefault();
  event.stopPropagation();
}

const refusePaste = () => false;
const refuseLink: ExcalidrawProps['onLinkOpen'] = (_element, event) => event.preventDefault();

const MODIFIERS: readonly string[] = ['Shift', 'Control', 'Meta', 'Alt'];
const KNOWN_KEYS = [' ', ...'v p a r o t e h Delete Backspace Tab ArrowLeft ArrowRight ArrowUp ArrowDown'.split(' ')];

function filterKey(event: KeyboardEvent, leave: () => void): void {
  const { key, ctrlKey, metaKey } = event;
  if (isInTextEditor(event) || MODIFIERS.includes(key)) return;
  const isKnown = ctrlKey || metaKey ? /^[ac]$/i.test(key) : KNOWN_KEYS.includes(key);
  if (isKnown) return;
  refuse(event);
  // The whiteboard would take this one for itself.
  if (key === 'Escape') leave();
}

/** Whether text is being written in the drawing. */
export function isInTextEditor({ target }: KeyboardEvent): boolean {
  return target instanceof HTMLTextAreaElement;
}
