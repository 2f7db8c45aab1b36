/** What a capture asks the person through the host. It stands above every page, as the shell's own window would. */
import { useSyncExternalStore } from 'react';
import { Button } from '@/ui/Button';
import { captures } from './host';

export function CaptureQuestions() {
  const questions = useSyncExternalStore(captures?.subscribe ?? never, captures?.questions ?? none);
  return questions.map(({ id, title, message, confirmLabel, stopLabel, answer }) => (
    <div key={id} role="alertdialog" aria-label={title} className="buttons question">
      <strong>{title}</strong>
      <span>{message}</span>
      <Button size="sm" onClick={() => answer(true)}>
        {confirmLabel}
      </Button>
      {stopLabel !== null && (
        <Button variant="outline" size="sm" onClick={() => answer('stop')}>
          {stopLabel}
        </Button>
      )}
      <Button variant="ghost" size="sm" onClick={() => answer(undefined)}>
        Close
      </Button>
    </div>
  ));
}

const NONE: readonly never[] = [];
const none = () => NONE;
const never = () => () => undefined;
