/**
 * The whole program on one desk, as the desktop's window would show it: the places at the left, what is open in the middle, the
 * assistant at the right, and below what goes on in the background. A narrow desk shows one of the three at a time.
 */
import { useEffect } from 'react';
import { useAuthStore } from '@/foundation/account/auth-store';
import { setMicRecoveryHandler } from '@/recordings/audio/mic-notice';
import { chooseMeetingMicBack } from '@/recordings/inputs/mic-switch';
import { SegmentedControl } from '@/ui/SegmentedControl';
import { useCrmStore } from '@/workspace/crm/crm-store';
import { useFoldersStore } from '@/workspace/folders/folders-store';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { useTasksStore } from '@/workspace/tasks/tasks-store';
import { answerRecordingNotices } from '../pages/meeting/notice-answers';
import { usePretendedComputer } from '../pages/meeting/use-pretended-computer';
import { PersonSwitch } from '../PersonSwitch';
import { keepNoteAndAddressTogether, usePlace } from './address';
import { Assistant } from './Assistant';
import { Background } from './Background';
import { type Column, useDesk } from './desk-state';
import { Middle } from './Middle';
import { Places } from './Places';
import { Told } from './Told';
import './desk.css';

const NAMES = { note: 'Note', task: 'Task', flow: 'Flow', card: 'Card' } as const;

export default function Desk() {
  const owner = useAuthStore(({ user }) => user?.id);
  return owner === undefined ? <Welcome /> : <Columns key={owner} />;
}

function Welcome() {
  return (
    <main className="desk-welcome">
      <h1>Who works at this desk?</h1>
      <PersonSwitch />
      <a href="#Notes">Each piece on a page of its own</a>
    </main>
  );
}

function list(): void {
  // Without a line nothing new can be told, but that once more.
  if (!navigator.onLine) return;
  void useDocumentsStore.getState().refreshLists();
  void useFoldersStore.getState().fetchFolders();
  void useTasksStore.getState().fetchTasks();
}

function Columns() {
  const column = useDesk((desk) => desk.column);
  const place = usePlace();
  const columns: readonly { readonly value: Column; readonly label: string }[] = [
    { value: 'places', label: 'Places' },
    { value: 'middle', label: place ? NAMES[place.kind] : 'Start' },
    { value: 'assistant', label: 'Assistant' },
  ];
  const shelf = useDesk((desk) => desk.shelf);
  // Flows alone tell by themselves what other devices and programs changed.
  useEffect(() => {
    list();
    window.addEventListener('focus', list);
    return () => window.removeEventListener('focus', list);
  }, [shelf]);
  useEffect(() => {
    void useCrmStore.getState().fetchCrm();
    return keepNoteAndAddressTogether();
  }, []);
  usePretendedComputer(true);
  useEffect(() => {
    setMicRecoveryHandler(chooseMeetingMicBack);
    return answerRecordingNotices();
  }, []);
  return (
    <div className="desk" data-column={column}>
      <div className="desk-columns">
        <SegmentedControl
          label="Part of the desk"
          appearance="track"
          fill
          items={columns}
          value={column}
          onChange={(chosen) => useDesk.setState({ column: chosen })}
        />
      </div>
      <Places />
      <Middle />
      <Assistant />
      <Told />
      <Background />
    </div>
  );
}
