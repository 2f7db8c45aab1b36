/** The line below the desk: what goes on in the background, what is played, and the settings. */
import { Button } from '@/ui/Button';
import { Dock, useDockEntries } from '../pages/processes/Dock';
import { useDesk } from './desk-state';
import { PLAYED } from './played';
import { Settings } from './Settings';

export function Background() {
  const isWorking = useDockEntries().length > 0;
  return (
    <footer className="desk-background" aria-label="Background">
      {isWorking && (
        <section className="dock" aria-label="Work in the background">
          <Dock />
        </section>
      )}
      <p>{PLAYED}</p>
      <Button variant="ghost" size="xs" leftIcon="settings" onClick={() => useDesk.setState({ hasSettings: true })}>
        Settings
      </Button>
      <Settings />
    </footer>
  );
}
