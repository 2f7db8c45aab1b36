/**
 * Asks which browser profile the desktop host may use to fetch a video or recording that only signed-in people can see.
 * Called from code without a component around it, so the dialog brings its own root.
 */
import { useRef } from 'react';
import { createRoot } from 'react-dom/client';
import { translateNow } from '@/foundation/i18n/translate';
import { Button } from './Button';
import { Modal } from './Modal';
import { MotionProvider } from './motion/MotionProvider';

interface BrowserProfile {
  readonly id: string;
  readonly label: string;
}

export interface MediaConsentRequest {
  readonly profiles: readonly BrowserProfile[];
  readonly unreadable?: readonly (BrowserProfile & { readonly reason: string })[];
  /** What the person can do when there is no profile to choose. */
  readonly hint?: string;
}

/** Gives the id of the chosen profile, or null when the person refuses or the signal aborts. */
export function askMediaConsent(request: MediaConsentRequest, signal?: AbortSignal): Promise<string | null> {
  if (signal?.aborted) return Promise.resolve(null);
  return new Promise((resolve) => {
    const place = document.body.appendChild(document.createElement('div'));
    const root = createRoot(place);
    const cancel = () => settle(null);
    const settle = (profileId: string | null) => {
      signal?.removeEventListener('abort', cancel);
      resolve(profileId);
      // Not at once: the click that answers is still on its way through the dialog.
      queueMicrotask(() => {
        root.unmount();
        place.remove();
      });
    };
    signal?.addEventListener('abort', cancel);
    root.render(
      <MotionProvider>
        <MediaConsent {...request} onAnswer={settle} />
      </MotionProvider>,
    );
  });
}

interface MediaConsentProps extends MediaConsentRequest {
  readonly onAnswer: (profileId: string | null) => void;
}

function MediaConsent({ profiles, unreadable = [], hint, onAnswer }: MediaConsentProps) {
  // It comes by itself, maybe while somebody is typing; a key must not answer it by accident.
  const question = useRef<HTMLDivElement>(null);
  return (
    <Modal
      open
      size="sm"
      ariaLabel={translateNow('mediaConsent.ariaLabel')}
      initialFocus={question}
      onClose={() => onAnswer(null)}
    >
      <div ref={question} className="qv-media-consent" tabIndex={-1}>
        <h2>{translateNow('mediaConsent.title')}</h2>
        <p>{translateNow('mediaConsent.body')}</p>
        {profiles.length === 0 && hint && <p data-testid="media-consent-hint">{hint}</p>}
        {profiles.map(({ id, label }) => (
          <Button key={id} variant="outline" onClick={() => onAnswer(id)}>
            {translateNow('mediaConsent.allowProfile', { name: label })}
          </Button>
        ))}
        <Button variant="ghost" onClick={() => onAnswer(null)}>
          {translateNow('mediaConsent.cancel')}
        </Button>
        {unreadable.length > 0 && (
          <div data-testid="media-consent-unreadable">
            <p>{translateNow('mediaConsent.unreadableTitle')}</p>
            <ul>
              {unreadable.map(({ id, label, reason }) => (
                <li key={id}>
                  <strong>{label}</strong>. {reason}
                </li>
              ))}
            </ul>
          </div>
        )}
      </div>
    </Modal>
  );
}
