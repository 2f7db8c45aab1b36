/**
 * The drawing screen: a sheet of paper over the note, the tools around it, and what can be done when something fails. It brings
 * the whiteboard with it, so it is loaded with the first drawing.
 */
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react';
import { Button } from '@/ui/Button';
import { saveForNow } from '../../attachments/download-attachment';
import { DrawingCanvas, isInTextEditor } from './DrawingCanvas';
import type { DrawingContext } from '../drawing-context';
import { exportDrawingPng } from '../drawing-engine';
import { publishDrawing } from '../drawing-publish';
import { setDrawingAnchor } from '../drawing-anchor';
import { DrawingFooter } from './DrawingFooter';
import { DrawingNotice } from './DrawingNotice';
import { DrawingStatus } from './DrawingStatus';
import { DrawingToolbar } from './DrawingToolbar';
import { NoteDrawingLoading } from './NoteDrawingSurface';
import { ToolButton } from './ToolButton';
import { useT } from './use-drawing-texts';
import { useDrawingSession } from './use-drawing-session';
import './drawing.css';

export interface DrawingPanelProps {
  readonly context: DrawingContext;
  /** The note can't be edited now. */
  readonly readOnly: boolean;
  /** Gets what closes the screen once everything is kept. It fails when that can't be done, and then closes all the same. */
  readonly onCloseReady: (close: () => Promise<void>) => void;
}

/**
 * Ties the session to the tools: the canvas hands its api and its changes to the session, and
 * toolbar and footer work on that same api. There are two ways out. Leaving flushes what was drawn
 * and closes; publishing puts the drawing into the note and closes only if that succeeds.
 */
export default function DrawingPanel({ context, readOnly, onCloseReady }: DrawingPanelProps) {
  const t = useT();
  const heading = useId();
  const session = useDrawingSession(context);
  const { journal, recovered, api, empty, error, errorCode, report, clearError } = session;
  const [isSaving, setSaving] = useState(false);
  const [isRecoveryRead, setRecoveryRead] = useState(false);
  // The latest publishing, finished or not. Closing waits for it.
  const publishing = useRef(Promise.resolve());
  // Whether closing has failed once already. A ref, for it changes nothing on the screen.
  const hasFailedToClose = useRef(false);
  const palette = useRef<HTMLDivElement>(null);
  // An error locks the tools until it is cleared, so nothing more is drawn while keeping it fails.
  const disabled = readOnly || isSaving || error !== '' || !journal;
  const { source, annotate, title, view, download } = context;

  // With a picture beneath, a drawing without strokes is not blank paper: the hint for beginners
  // stays away, and unless this is an annotation it can be saved empty.
  const hasPicture = journal?.scene.files !== undefined;
  // All that was drawn on a picture can be taken away again.
  const isCleared = hasPicture && !annotate;

  // Waits for a running publication first, so that it and the flush don't overlap. If the flush
  // fails, the first call reports it, rejects and leaves the screen open, so the drawing can still
  // be rescued. A second failing call reports it too, but goes on to close.
  const close = async () => {
    await publishing.current;
    try {
      await session.flush();
    } catch (failure) {
      report(failure);
      if (!hasFailedToClose.current) {
        hasFailedToClose.current = true;
        throw failure;
      }
    }
    context.close();
  };
  // Without a dependency list on purpose: close is a new function in each rendering, and the owner
  // must hold the latest.
  useEffect(() => {
    onCloseReady(close);
  });
  // What went wrong is on the screen already.
  const leave = () => void close().catch(() => undefined);

  // Does nothing without a journal or while another publication runs. The button for a drawing
  // that is too large passes reduce.
  const publish = (reduce = false) => {
    if (!journal || isSaving) return;
    setSaving(true);
    // Catches its own failure, so the promise that close waits for doesn't reject because of it.
    // The screen is usable again in either case.
    const work = async () => {
      try {
        await publishDrawing(context, journal, session.settle(), reduce);
        context.close();
      } catch (failure) {
        report(failure);
      } finally {
        setSaving(false);
      }
    };
    publishing.current = work();
  };
  // For buttons whose work may fail: the failure goes into the notice instead of becoming an
  // unhandled rejection.
  const attempt = (work: () => Promise<void>) => void work().catch(report);
  const retry = async () => {
    // Without a journal there is nothing to try again, so the button leaves the screen.
    if (!journal) return close();
    await session.retry();
    // Reached only when the retry succeeded. From here on a failing close keeps the screen open
    // once more.
    hasFailedToClose.current = false;
  };
  // Hands the drawing out as a PNG without going through the note, so it also works when the note
  // is read-only or publishing fails. It needs the journal, but not that the tools are enabled.
  const rescue = async () => {
    const png = await exportDrawingPng(session.settle(), true);
    saveForNow(URL.createObjectURL(png), t('editor.drawing.fileName'));
  };
  const placeAtCursor = () => {
    // The start of the selection counts: with 12 to 20 selected the drawing goes to 12. With no
    // source it is inserted as a new one. This only sets the place; the user still has to press
    // insert.
    setDrawingAnchor(view, { pos: view.state.selection.from, source: null, missing: false });
    clearError();
  };
  // They work wherever the focus is, and never reach the whiteboard, which has steps of its own.
  const takeStepKey = (event: KeyboardEvent) => {
    // Runs in the capture phase, before the canvas sees the key. A text being written keeps its
    // own undo.
    const step = isInTextEditor(event) ? null : stepOfKey(event);
    if (!step) return;
    event.preventDefault();
    event.stopPropagation();
    // The key is swallowed above even when the tools are disabled, or the whiteboard would take
    // its own step.
    if (!disabled) session[step]();
  };
  const onKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation();
    // A prevented Escape has been used already: the toolbar closes its shapes with it, and only
    // the next one leaves. On the paper the canvas stops Escape and leaves by itself.
    if (event.key === 'Escape' && !event.defaultPrevented && !isInTextEditor(event)) leave();
  };

  // With an error but no journal the full screen is shown instead, for the notice with its buttons
  // is there.
  if (!journal && error === '') return <NoteDrawingLoading close={leave} />;
  const rescueButton = download && (
    <Button size="sm" variant="outline" disabled={!journal} onClick={() => attempt(rescue)}>
      {t('editor.drawing.downloadRescue')}
    </Button>
  );
  const insertLabel = source === null ? t('editor.drawing.insert') : t('editor.drawing.saveChanges');
  return (
    <section
      className="qv-drawing-surface"
      data-testid="drawing-surface"
      aria-labelledby={heading}
      onKeyDownCapture={takeStepKey}
      onKeyDown={onKeyDown}
    >
      <header className="qv-drawing-header">
        <ToolButton
          className="qv-drawing-back"
          icon="arrow_back"
          label={t('editor.drawing.back')}
          disabled={isSaving}
          onClick={leave}
        />
        <h2 className="qv-drawing-heading" id={heading}>
          {t(titleKey(context))}
          <small>{title}</small>
        </h2>
        <span className="qv-drawing-spacer" />
        <Button
          className="qv-drawing-primary"
          leftIcon="check"
          loading={isSaving}
          disabled={disabled || (empty && !isCleared)}
          onClick={() => publish()}
        >
          {isSaving ? t('editor.drawing.saving') : insertLabel}
        </Button>
      </header>

      {readOnly && (
        <DrawingNotice icon="info" title={t('editor.drawing.readOnlyTitle')} details={t('editor.drawing.readOnlyKept')}>
          {rescueButton}
        </DrawingNotice>
      )}
      <DrawingToolbar {...session} disabled={disabled} palette={palette} />
      {error !== '' && (
        <DrawingNotice
          isError
          icon="error"
          title={t(errorCode === 'disk' ? 'editor.drawing.errorDisk' : 'editor.drawing.errorSave')}
          details={error}
        >
          <Button size="sm" variant="outline" onClick={() => attempt(retry)}>
            {t('editor.drawing.retry')}
          </Button>
          {rescueButton}
          {errorCode === 'too-large' && (
            <Button
              size="sm"
              onClick={() => {
                // publish doesn't look at the error, so it can start in the same click that clears
                // it.
                clearError();
                publish(true);
              }}
            >
              {t('editor.drawing.reduceAndInsert')}
            </Button>
          )}
          {errorCode === 'choose-anchor' && (
            <Button size="sm" onClick={placeAtCursor}>
              {t('editor.drawing.useCursor')}
            </Button>
          )}
        </DrawingNotice>
      )}
      {journal && recovered && !isRecoveryRead && (
        <DrawingNotice icon="info" title={t('editor.drawing.recoverTitle')} details={t('editor.drawing.recoverBody')}>
          <Button size="sm" variant="outline" onClick={() => setRecoveryRead(true)}>
            {t('editor.drawing.continue')}
          </Button>
        </DrawingNotice>
      )}

      {journal && (
        <DrawingCanvas
          scene={journal.scene}
          disabled={disabled}
          empty={empty && !hasPicture}
          fit={annotate}
          onReady={session.setApi}
          onChange={session.change}
          leave={leave}
        />
      )}
      <DrawingFooter api={api} disabled={disabled} palette={palette} />
      <DrawingStatus session={session} isSaving={isSaving} />
    </section>
  );
}

/**
 * Ctrl or Cmd with Z is undo; with Shift and Z, or with Y, it is redo. Ignoring case matters
 * because Shift turns the key into a capital Z. Any other key gives null and passes on.
 */
function stepOfKey({ key, ctrlKey, metaKey, shiftKey }: KeyboardEvent): 'undo' | 'redo' | null {
  if ((!ctrlKey && !metaKey) || !/^[yz]$/i.test(key)) return null;
  return shiftKey || key.toLowerCase() === 'y' ? 'redo' : 'undo';
}

function titleKey({ annotate, source }: DrawingContext) {
  // Annotating comes first, whether or not there is a source.
  if (annotate) return 'editor.drawing.annotate';
  return source === null ? 'editor.drawing.title' : 'editor.drawing.editTitle';
}
