/** The tools above the paper. They lie on it in the whiteboard's own form, which doesn't fit a phone. */
import type { ExcalidrawImperativeAPI } from '@excalidraw/excalidraw/types';
import type { IconName } from '@quenvarlis/design-tokens';
import { type KeyboardEvent, type RefObject, useState } from 'react';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { ToolButton } from './ToolButton';
import { useT } from './use-drawing-texts';
import { useWhiteboardState } from './use-whiteboard-state';

/**
 * The ellipse has no button of its own in the strip; it is chosen from the shapes.
 */
type Tool = 'selection' | 'freedraw' | 'arrow' | 'rectangle' | 'ellipse' | 'text' | 'eraser';

/**
 * In the order they appear. The rectangle stands for all shapes here: its button opens and closes
 * their list instead of choosing a tool.
 */
const TOOLS: readonly (readonly [tool: Tool, icon: IconName, label: TextKey])[] = [
  ['selection', 'near_me', 'editor.drawing.tool.select'],
  ['freedraw', 'draw', 'editor.drawing.tool.draw'],
  ['arrow', 'arrow_right_alt', 'editor.drawing.tool.arrow'],
  ['rectangle', 'shapes', 'editor.drawing.tool.shape'],
  ['text', 'text_fields', 'editor.drawing.tool.text'],
  ['eraser', 'ink_eraser', 'editor.drawing.tool.eraser'],
];

const SHAPES: readonly (readonly [tool: Tool, label: TextKey])[] = [
  ['rectangle', 'editor.drawing.tool.rectangle'],
  ['ellipse', 'editor.drawing.tool.ellipse'],
];

interface DrawingToolbarProps {
  readonly api: ExcalidrawImperativeAPI | null;
  readonly disabled: boolean;
  readonly undo: () => void;
  readonly redo: () => void;
  readonly canUndo: boolean;
  readonly canRedo: boolean;
  readonly palette: RefObject<HTMLElement | null>;
}

/**
 * Which tool is active is read from the whiteboard, so the pressed button also follows changes
 * made by key. Only whether the list of shapes is open is kept here.
 */
export function DrawingToolbar({ api, disabled, undo, redo, canUndo, canRedo, palette }: DrawingToolbarProps) {
  const t = useT();
  const [hasShapes, showShapes] = useState(false);
  // Until the whiteboard tells otherwise it is the pen, the tool the canvas starts with.
  const active = useWhiteboardState(api, ({ activeTool }) => activeTool.type, 'freedraw');
  // With the ellipse active the strip still has to show its shape button as pressed. The list
  // compares with the real tool and so marks the ellipse.
  const shape = active === 'ellipse' ? 'rectangle' : active;

  // Any choice closes the list of shapes, also that of a tool outside it.
  const choose = (type: Tool) => {
    api?.setActiveTool({ type });
    showShapes(false);
  };
  // Takes Escape only while the list is open. Preventing the default is the sign for the drawing
  // screen, which gets the same event afterwards, not to leave. With the list closed the key
  // passes untouched and the screen closes.
  const closeShapes = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !hasShapes) return;
    event.preventDefault();
    showShapes(false);
  };
  return (
    <div className="qv-drawing-toolstrip" role="toolbar" aria-label={t('editor.drawing.tools')} onKeyDown={closeShapes}>
      {TOOLS.map(([tool, icon, label]) => (
        <ToolButton
          key={tool}
          icon={icon}
          label={t(label)}
          disabled={disabled}
          aria-pressed={tool === shape}
          {...(tool === 'rectangle' && { 'aria-expanded': hasShapes })}
          onClick={() => (tool === 'rectangle' ? showShapes(!hasShapes) : choose(tool))}
        />
      ))}
      {hasShapes && !disabled && (
        <div className="qv-drawing-forms">
          {SHAPES.map(([tool, label]) => (
            <button key={tool} type="button" aria-pressed={tool === active} onClick={() => choose(tool)}>
              {t(label)}
            </button>
          ))}
        </div>
      )}
      <ToolButton
        icon="palette"
        className="qv-drawing-to-palette"
        label={t('editor.drawing.tool.color')}
        disabled={disabled}
        onClick={() => palette.current?.querySelector('button')?.focus()}
      />
      <span className="qv-drawing-steps">
        <span className="qv-drawing-divider" />
        <ToolButton icon="undo" label={t('editor.drawing.tool.undo')} disabled={disabled || !canUndo} onClick={undo} />
        <ToolButton icon="redo" label={t('editor.drawing.tool.redo')} disabled={disabled || !canRedo} onClick={redo} />
      </span>
    </div>
  );
}
