/**
 * Shows a running process at the place where its result will stand, with all that a person can do with it. It follows the process,
 * and takes its block out of the note once nothing more is to be done.
 */
import type { IconName } from '@quenvarlis/design-tokens';
import type { EditorView } from '@milkdown/kit/prose/view';
import { type ReactNode, useEffect, useRef } from 'react';
import type { LocalProcess, ProcessStatus } from '@/domain/processes/process-record';
import { reportError } from '@/foundation/failures/report-error';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { useT } from '@/foundation/i18n/use-t';
import {
  type AwaitedResult,
  type ProcessingKind,
  useBackgroundProcessingStore,
} from '@/recordings/inline-processing/background-store';
import { capturePause, pausedCaptureResume } from '@/recordings/inline-processing/capture-controls';
import {
  locateProcessingBlock,
  processingAnchorIsSettled,
  removeProcessingBlock,
} from '@/recordings/inline-processing/placement';
import {
  requestProcessingCancel,
  retryAtBlock,
  useProcessingPreviewStore,
} from '@/recordings/inline-processing/registries';
import { mediaBatchLine, mediaBatchView } from '@/recordings/transcription/media-batch';
import '@/recordings/translate';
import { Button } from '@/ui/Button';
import { Icon } from '@/ui/Icon';
import { focusProcessActivity } from '@/foundation/screens/open-on-page';
import { processErrorText } from '@/workspace/processes/error-text';
import { processById } from '@/workspace/processes/processes-state';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { processingProgressText } from '@/workspace/processes/progress-text';
import { useFocusBack } from '../use-focus-back';

/**
 * The three picked fields stay as they were when the card was mounted: mountProcessingCard renders
 * once, and what changes later comes in through the stores.
 */
export interface ProcessingCardProps extends Pick<AwaitedResult, 'processId' | 'kind' | 'label'> {
  readonly view: EditorView;
}

/**
 * The full Record makes the compiler ask for an icon as soon as another kind is added.
 */
const ICONS: Readonly<Record<ProcessingKind, IconName>> = {
  batch: 'library_add',
  transcribe: 'description',
  convert: 'upload_file',
};

/**
 * Chooses between nothing, the marker and the full card, in that order. The hooks stand above the
 * early returns, since React needs them in the same order on every render.
 */
export function ProcessingCard(props: ProcessingCardProps) {
  const { processId, kind, label, view } = props;
  const t = useT();
  // Undefined when the store has no such process. Marker then shows a warning, and Work falls back
  // to the usual title without a percentage.
  const process = useProcessesStore((state) => processById(state, processId));
  const entry = useBackgroundProcessingStore(({ entries }) => entries.get(processId));
  // What can be done with the process shows below, and whether a failure can be tried again decides over the end.
  useProcessesStore(({ processActions }) => processActions.get(processId));
  // A plain call and no hook, so the answer is renewed only when the card renders. The three store
  // subscriptions above bring that about; without them a settled block could stay in the note.
  const isSettled = processingAnchorIsSettled(processId);
  useEffect(() => {
    if (!isSettled) return undefined;
    // Not while the editor is still drawing the block.
    const timer = setTimeout(removeProcessingBlock, 0, view, processId);
    // If the card goes, or the process turns out not to be settled after all, before the timer
    // fires, the removal is called off.
    return () => clearTimeout(timer);
  }, [isSettled, view, processId]);

  // Between this render and the timer the block is still in the document, but empty.
  if (isSettled) return null;
  // Comes before the check for failure: a hidden process that fails stays a marker, with the error
  // icon and without buttons.
  if (entry?.backgrounded) return <Marker status={process?.status} label={label} />;
  // An empty label counts as none, hence || and not ??.
  const title = label || t(usualTitle(kind));
  // Both constants let TypeScript carry this check over to process.error below, where process
  // could otherwise be undefined.
  const isFailed = process?.status === 'failed';
  return (
    <div className="qv-processing-card" role="group" aria-label={title} data-status={process?.status}>
      <Icon name={ICONS[kind]} />
      <div className="qv-processing-meta">
        <strong>{title}</strong>
        {!isFailed && <Subtitle process={process} kind={kind} />}
      </div>
      {isFailed ? <Failure {...props} error={process.error} /> : <Work {...props} process={process} />}
    </div>
  );
}

/**
 * A batch shares its title with a single transcription; its own line in Work tells how far the
 * whole of it is.
 */
function usualTitle(kind: ProcessingKind): TextKey {
  return kind === 'convert' ? 'editor.processing.converting' : 'editor.processing.transcribing';
}

/**
 * Only the states that need attention are listed; any other known status gets the progress icon in
 * Marker.
 */
const MARKER_ICONS: Partial<Record<ProcessStatus, IconName>> = { failed: 'error', paused: 'pause_circle' };

/** The small line that stays in the note while the person has hidden the process. */
function Marker({ status, label }: { readonly status: ProcessStatus | undefined; readonly label: string }) {
  const t = useT();
  // Dropping empty parts before joining leaves no loose dot when there is no label.
  const destination = [t('editor.processing.destination'), label].filter(Boolean).join(' · ');
  return (
    <div className="qv-processing-marker" data-status={status}>
      <Icon name={status ? (MARKER_ICONS[status] ?? 'progress_activity') : 'warning'} />
      <span>{status ? destination : t('editor.processing.unavailable')}</span>
    </div>
  );
}

interface WorkProps extends ProcessingCardProps {
  readonly process: LocalProcess | undefined;
}

/**
 * Conversion has one fixed text, even while paused. For the other kinds a waiting stage wins over
 * the paused text, and every other stage gets the general one.
 */
function Subtitle({ process, kind }: Pick<WorkProps, 'process' | 'kind'>) {
  const t = useT();
  const isPaused = process?.status === 'paused';
  const key = isPaused ? 'editor.processing.pausedSub' : 'editor.processing.transcribeSub';
  if (kind === 'convert') return <span>{t('editor.processing.converting')}</span>;
  return <span>{t(process?.stageLabelKey === 'transcribe.stageWaiting' ? 'transcribe.stageWaiting' : key)}</span>;
}

/**
 * Also draws without a process record, so that work the store doesn't know can still be hidden or
 * cancelled from its block.
 */
function Work({ process, processId, kind, label, view }: WorkProps) {
  const t = useT();
  const preview = useProcessingPreviewStore(({ previews }) => previews.get(processId));
  // Worked out from all local processes and not just this one, because the line must change when
  // another member of the batch ends.
  const batch = useProcessesStore(({ localProcesses }) => mediaBatchView(processId, localProcesses));
  const isPaused = process?.status === 'paused';
  // Undefined when the work can't be paused or resumed, and then the button is left out. It is
  // looked up anew in each render; the card's subscription to the process actions renders this
  // again when they are registered late.
  const toggle = isPaused ? pausedCaptureResume(processId) : capturePause(processId);
  const usual = t(usualTitle(kind));
  // A null pct means that no share is known; the bar below then stands at 0.
  const { text, pct } = process
    ? processingProgressText(process, { isBatch: kind === 'batch', usual }, (key) => t(key as TextKey))
    : { text: usual, pct: null };

  // Writing the entry is what swaps the card for its marker, as ProcessingCard watches it. The
  // block itself stays in the note. Its position is read at the press, since edits may have moved
  // it, and is 0 if the block can't be found.
  const sendAway = () => {
    const anchorPos = locateProcessingBlock(view, processId)?.pos ?? 0;
    const ownerId = process?.documentId ?? null;
    const name = label || process?.title || usual;
    useBackgroundProcessingStore.getState().background({ processId, ownerId, kind, label: name, anchorPos });
    // The pressed button vanishes with the card, so the caret goes back to the note.
    view.focus();
  };
  // Catches a throw as well as a rejection. The button doesn't wait for the promise, so a failure
  // that got past here would be unhandled.
  const press = async () => {
    try {
      await toggle?.();
    } catch (failure) {
      reportError('editor.processing.resume', failure);
    }
  };
  return (
    <>
      <Actions view={view}>
        {toggle && (
          <Button variant="ghost" size="sm" leftIcon={isPaused ? 'play_arrow' : 'pause'} onClick={() => void press()}>
            {t(isPaused ? 'editor.processing.resume' : 'editor.processing.pause')}
          </Button>
        )}
        <Button variant="ghost" size="sm" leftIcon="south_east" onClick={sendAway}>
          {t('editor.processing.background')}
        </Button>
        {batch && batch.pending.length > 1 && (
          <Button variant="ghost" size="sm" leftIcon="cancel_presentation" onClick={() => cancel(view, batch.pending)}>
            {t('mediaBatch.cancelAll')}
          </Button>
        )}
        <Button variant="ghost" size="sm" leftIcon="close" onClick={() => cancel(view, [processId])}>
          {t(batch ? 'mediaBatch.cancelOne' : 'editor.processing.cancel')}
        </Button>
      </Actions>
      <progress aria-label={text} max={100} value={pct ?? 0} />
      <p className="qv-processing-status">{text}</p>
      {batch && <p aria-live="polite">{mediaBatchLine(batch, t)}</p>}
      {preview && <p className="qv-processing-preview">{preview}</p>}
    </>
  );
}

interface FailureProps extends ProcessingCardProps {
  readonly error: string | null;
}

/**
 * Offers a new try where one is registered for this block, and otherwise the way to the activity
 * list. The last button does the same in both cases; only its words differ.
 */
function Failure({ processId, kind, view, error }: FailureProps) {
  const t = useT();
  const retry = retryAtBlock(processId);
  return (
    <>
      <p className="qv-processing-failure" role="alert">
        {processErrorText(error, t, kind !== 'convert')}
      </p>
      <Actions view={view}>
        {retry ? (
          <Button variant="ghost" size="sm" leftIcon="refresh" onClick={() => retry(view)}>
            {t('mediaBatch.retry')}
          </Button>
        ) : (
          <Button variant="ghost" size="sm" leftIcon="north_east" onClick={() => focusProcessActivity(processId)}>
            {t('editor.processing.openInActivity')}
          </Button>
        )}
        <Button variant="ghost" size="sm" leftIcon="close" onClick={() => cancel(view, [processId])}>
          {t(retry ? 'mediaBatch.delete' : 'editor.processing.discard')}
        </Button>
      </Actions>
    </>
  );
}

/**
 * Work and Failure each bring their own row, so a process that fails replaces the row and its
 * buttons, and useFocusBack starts afresh with the new one.
 */
function Actions({ view, children }: { readonly view: EditorView; readonly children: ReactNode }) {
  const place = useRef<HTMLDivElement>(null);
  useFocusBack(place, view);
  return (
    <div ref={place} className="qv-processing-actions">
      {children}
    </div>
  );
}

/**
 * Takes ids and not positions, so a block removed early in the loop doesn't spoil the search for
 * the next. The removal doesn't wait for the work to stop.
 */
function cancel(view: EditorView, processIds: readonly string[]): void {
  for (const id of processIds) {
    requestProcessingCancel(id);
    removeProcessingBlock(view, id);
  }
  // Once, after the last block: the pressed button has gone with its card.
  view.focus();
}
