/** What is open: a note, a task, a flow or one of its cards. */
import { useEffect, useRef } from 'react';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { useTasksStore } from '@/workspace/tasks/tasks-store';
import { useCrmStore } from '@/workspace/crm/crm-store';
import { Button } from '@/ui/Button';
import { useOpening } from '@/window/note/opening';
import { CardForm } from '../pages/flows/CardForm';
import { TaskDetails } from '../pages/tasks/TaskDetails';
import { goTo, newNote, type Place, usePlace } from './address';
import { useDesk } from './desk-state';
import { Flow } from './Flow';
import { Note } from './Note';
import { PlaceRow } from './Row';
import { trash } from './trash';

/**
 * Chooses what stands in the middle of the desk and draws it. Open decides by the place in the
 * address together with the open document, a note on its way and the title of a note that is still
 * being made. Tasks and cards get a page with a way back, flows and notes have files of their own,
 * and Nothing offers recent notes when no place fits.
 */
export function Middle() {
  return (
    <main className="desk-middle qv-note-editor-scroll">
      <h1 className="qv-visually-hidden">Desk</h1>
      <Open />
    </main>
  );
}

function Open() {
  const place = usePlace();
  const openId = useDocumentsStore(({ currentDocument }) => currentDocument?.id);
  const wanted = useOpening((opening) => opening.wanted);
  const isNew = useDesk(({ newTitle }) => newTitle !== null);
  // Comes before the place, because a note that is being made has no id to go to yet. Once a
  // document is open, its own page takes over, even if the title is still waiting to be moved
  // there.
  if (isNew && openId === undefined) return <NewNote />;
  switch (place?.kind) {
    case 'note':
      // The address may name a note while none is open or on its way. Nothing is shown then
      // instead of an empty editor.
      return openId === undefined && wanted === null ? <Nothing /> : <Note />;
    case 'task':
      // The key makes a fresh page for each task, so nothing typed or unfolded for one is carried
      // to the next.
      return <Task key={place.id} id={place.id} />;
    case 'flow':
      return <Flow id={place.id} />;
    case 'card':
      return <Card key={place.id} id={place.id} />;
    default:
      return <Nothing />;
  }
}

/** Until the cloud has made it. */
function NewNote() {
  const title = useDesk(({ newTitle }) => newTitle ?? '');
  const field = useRef<HTMLInputElement>(null);
  // Runs once, when the field appears, so that typing can begin right away.
  useEffect(() => field.current?.focus(), []);
  return (
    <section className="desk-page open-note">
      <input
        ref={field}
        aria-label="Title"
        dir="auto"
        placeholder="Untitled"
        value={title}
        onChange={({ target }) => useDesk.setState({ newTitle: target.value })}
      />
    </section>
  );
}

const RECENT = 5;

function Nothing() {
  // The same list decides between the welcome for a first note and the recent ones. The first five
  // are taken in the order of the store, without sorting here.
  const notes = useDocumentsStore(({ treeDocuments }) => treeDocuments);
  return (
    <section className="desk-nothing">
      <h2>{notes.length === 0 ? 'Write your first note' : 'Go on where you were'}</h2>
      {notes.length === 0 ? (
        <p>What you write, say or record stands in notes. The assistant at the side works with the one that is open.</p>
      ) : (
        <ul>
          {notes.slice(0, RECENT).map(({ id, title }) => (
            <li key={id}>
              <PlaceRow place={{ kind: 'note', id }} icon="description" title={title} />
            </li>
          ))}
        </ul>
      )}
      <Button variant="outline" leftIcon="edit_note" onClick={newNote}>
        New note
      </Button>
    </section>
  );
}

function Task({ id }: { readonly id: string }) {
  // Undefined if the list doesn't hold the task, for instance after it was deleted. Then there is
  // a hint and no button to delete it.
  const task = useTasksStore(({ tasks }) => tasks.find((each) => each.id === id));
  // The assistant goes on working with it.
  const note = useDocumentsStore(({ currentDocument }) => currentDocument);
  return (
    <div className="desk-page">
      {note && <BackTo place={{ kind: 'note', id: note.id }} name={note.title} />}
      {task ? <TaskDetails task={task} /> : <p className="desk-hint">This task isn’t in the list.</p>}
      {task && (
        <Button
          variant="ghost"
          size="sm"
          leftIcon="delete"
          onClick={() => void trash({ kind: 'task', id, title: task.title })}
        >
          Delete
        </Button>
      )}
    </div>
  );
}

function Card({ id }: { readonly id: string }) {
  // Goes from the card to its flow. If the card isn't in the list, the id looked for is undefined,
  // no flow is found, and the way back to it is left out.
  const flow = useCrmStore(({ leads, flows }) => {
    const card = leads.find((lead) => lead.id === id);
    return flows.find((each) => each.id === card?.flowId);
  });
  // Closing leads to the board of the card. Without a known flow it takes the step back in the
  // browser's history.
  const leave = () => (flow ? goTo({ kind: 'flow', id: flow.id }) : history.back());
  return (
    <div className="desk-page">
      {flow && <BackTo place={{ kind: 'flow', id: flow.id }} name={flow.name} />}
      <CardForm cardId={id} onClose={leave} />
    </div>
  );
}

interface BackToProps {
  readonly place: Place;
  readonly name: string;
}

function BackTo({ place, name }: BackToProps) {
  return (
    <Button variant="ghost" size="xs" className="desk-back" leftIcon="arrow_back" onClick={() => goTo(place)}>
      {name}
    </Button>
  );
}
