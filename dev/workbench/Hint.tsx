/** The hint of the day, on whatever page its moment comes. */
import { useDiscoverStore } from '@/guide/discover-store';
import { Button } from '@/ui/Button';

export function Hint() {
  const { hint, closeHint, turnOffHints } = useDiscoverStore();
  if (hint === null) return null;
  return (
    <aside className="hint" role="status" aria-label="Hint">
      <p>{hint}</p>
      <div className="buttons">
        <Button size="sm" onClick={() => closeHint(true)}>
          Try it
        </Button>
        <Button variant="ghost" size="sm" onClick={() => closeHint(false)}>
          Close
        </Button>
        <Button variant="ghost" size="sm" onClick={turnOffHints}>
          No more hints
        </Button>
      </div>
    </aside>
  );
}
