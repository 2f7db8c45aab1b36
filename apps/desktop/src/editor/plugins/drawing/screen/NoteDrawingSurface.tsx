/** What shows in place of the drawing screen: while its code is loaded, and when it can't be shown. */
import { Component, type ReactNode } from 'react';
import { plainText } from '@/foundation/failures/technical-text';
import { Button } from '@/ui/Button';
import { Spinner } from '@/ui/Spinner';
import { DrawingNotice } from './DrawingNotice';
import { ToolButton } from './ToolButton';
import { useT } from './use-drawing-texts';
import './drawing.css';

/**
 * Has the frame of the drawing screen with the insert button disabled. The drawing screen itself
 * also shows it until its journal is there, so both waits look alike. Going back works all the
 * while.
 */
export function NoteDrawingLoading({ close }: { readonly close: () => void }) {
  const t = useT();
  return (
    <section className="qv-drawing-surface" aria-label={t('editor.drawing.title')}>
      <header className="qv-drawing-header">
        <ToolButton className="qv-drawing-back" icon="arrow_back" label={t('editor.drawing.back')} onClick={close} />
        <h2 className="qv-drawing-heading">{t('editor.drawing.title')}</h2>
        <span className="qv-drawing-spacer" />
        <Button className="qv-drawing-primary" disabled>
          {t('editor.drawing.insert')}
        </Button>
      </header>
      <div className="qv-drawing-paper">
        <div className="qv-drawing-empty">
          <Spinner size="lg" label={t('editor.drawing.loading')} />
          <h3>{t('editor.drawing.loading')}</h3>
          <p>{t('editor.drawing.loadingHint')}</p>
        </div>
      </div>
    </section>
  );
}

interface DrawingErrorBoundaryProps {
  readonly close: () => void;
  readonly children: ReactNode;
}

/**
 * Catches what is thrown while its children render and shows the failure in their place. It has to
 * be a class, for React offers this to no function component. Nothing here resets the state, so
 * the way out is to close.
 */
export class DrawingErrorBoundary extends Component<DrawingErrorBoundaryProps, { readonly failure?: unknown }> {
  /**
   * Starts without the key, not with an undefined value: render asks whether the key is there, so
   * even a thrown undefined counts as a failure.
   */
  override state: { readonly failure?: unknown } = {};

  static getDerivedStateFromError(failure: unknown): { readonly failure: unknown } {
    return { failure };
  }

  override render(): ReactNode {
    const { close, children } = this.props;
    return 'failure' in this.state ? <DrawingFailure failure={this.state.failure} close={close} /> : children;
  }
}

/**
 * A component of its own because the texts come from a hook, which a class can't call.
 */
function DrawingFailure({ failure, close }: { readonly failure: unknown; readonly close: () => void }) {
  const t = useT();
  return (
    <section className="qv-drawing-surface" aria-label={t('editor.drawing.title')}>
      <DrawingNotice isError icon="error" title={t('editor.drawing.errorPrepare')} details={plainText(failure)}>
        <Button size="sm" variant="outline" onClick={close}>
          {t('editor.drawing.back')}
        </Button>
      </DrawingNotice>
    </section>
  );
}
