/**
 * The note editor as a screen shows it. In its frame a link to a place of the workspace doesn't lead away at once: a click shows a
 * button that opens the place, and with Ctrl or Cmd it opens without asking.
 */
import { hasCommandModifier } from '@/foundation/shortcuts/bindings';
import {
  parseInternalReference,
  type InternalReference,
} from '@quenvarlis/connector-core/references/internal-references';
import { type KeyboardEvent, lazy, type MouseEvent, type MouseEventHandler, Suspense, useRef, useState } from 'react';
import { reportError } from '@/foundation/failures/report-error';
import type { LinkedReference } from './InternalReferencePreview';
import { NoteEditor, type NoteEditorProps } from './NoteEditor';
import './EditorFrame.css';

const InternalReferencePreview = lazy(async () => ({
  default: (await import('./InternalReferencePreview')).InternalReferencePreview,
}));

export interface EditorFrameProps extends NoteEditorProps {
  readonly onContextMenu?: MouseEventHandler<HTMLDivElement>;
  readonly onOpenInternalReference?: (reference: InternalReference) => unknown;
  /** The vault that the note lies in. */
  readonly originVaultId?: string;
}

export function EditorFrame({ onContextMenu, onOpenInternalReference, originVaultId, ...editor }: EditorFrameProps) {
  const frame = useRef<HTMLDivElement>(null);
  const [shown, setShown] = useState<LinkedReference | null>(null);
  const leave = ({ anchor }: LinkedReference) => {
    setShown(null);
    // Where the note can be edited, its links don't take the focus.
    (anchor.closest<HTMLElement>('[contenteditable="true"]') ?? anchor).focus({ preventScroll: true });
  };
  const open = async (link: LinkedReference) => {
    leave(link);
    try {
      await onOpenInternalReference?.(link.reference);
    } catch (failure) {
      reportError('internalReference.open', failure);
    }
  };
  const onClick = (event: MouseEvent) => {
    const link = linkedReference(event.target);
    if (!link) return;
    event.preventDefault();
    if (hasCommandModifier(event)) void open(link);
    else setShown(link);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    const link = event.key === 'Enter' ? linkedReference(event.target) : null;
    if (link) void open(link);
    else if (event.key === 'Escape' && shown) leave(shown);
    else return;
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    <div
      ref={frame}
      className="prose-editor qv-internal-ref-owner"
      data-origin-vault-id={originVaultId}
      onContextMenu={onContextMenu}
      onClickCapture={onClick}
      onKeyDownCapture={onKeyDown}
      onInput={() => setShown(null)}
    >
      <NoteEditor {...editor} />
      <Suspense>
        {shown && (
          <InternalReferencePreview
            link={shown}
            frameRef={frame}
            onOpen={() => void open(shown)}
            onClose={() => setShown(null)}
          />
        )}
      </Suspense>
    </div>
  );
}

function linkedReference(target: EventTarget): LinkedReference | null {
  const anchor = target instanceof Element ? target.closest<HTMLAnchorElement>('a[href]') : null;
  const reference = anchor && parseInternalReference(anchor.getAttribute('href') ?? '');
  return reference && { anchor, reference };
}
