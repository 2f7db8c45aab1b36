/** How the desk looks, who works at it, and the way to the pages of its pieces. */
import { Button } from '@/ui/Button';
import { Modal } from '@/ui/Modal';
import { Appearance } from '../Appearance';
import { PersonSwitch } from '../PersonSwitch';
import { useDesk } from './desk-state';

const close = () => useDesk.setState({ hasSettings: false });

export function Settings() {
  const isOpen = useDesk(({ hasSettings }) => hasSettings);
  return (
    <Modal open={isOpen} onClose={close} surface="drawer-right" size="sm" ariaLabel="Settings">
      <div className="desk-settings">
        <h2>Settings</h2>
        <Appearance />
        <PersonSwitch />
        <a href="#Notes" onClick={close}>
          Each piece on a page of its own
        </a>
        <Button variant="outline" onClick={close}>
          Close
        </Button>
      </div>
    </Modal>
  );
}
