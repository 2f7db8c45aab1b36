/** Why the last dictation didn't begin. */
import { useCaptureStartIssueStore } from '@/recordings/audio/capture-start-failure';
import { Button } from '@/ui/Button';

export function StartIssue() {
  const issue = useCaptureStartIssueStore((state) => state.issue);
  if (issue?.kind !== 'dictation') return null;
  const { notice, retry, dismiss } = issue;
  return (
    <div className="buttons" role="alert">
      <strong>{notice.title}</strong>
      <span>{notice.detail}</span>
      <Button variant="outline" size="sm" onClick={retry}>
        Try again
      </Button>
      <Button variant="ghost" size="sm" onClick={dismiss}>
        Close
      </Button>
    </div>
  );
}
