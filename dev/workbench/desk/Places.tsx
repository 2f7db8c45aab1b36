/** What the person keeps: folders with their notes, tasks, and flows. A search looks through all of it. */
import { useState } from 'react';
import { Button } from '@/ui/Button';
import { SegmentedControl } from '@/ui/SegmentedControl';
import { newNote } from './address';
import { type Shelf, useDesk } from './desk-state';
import { Flows } from './Flows';
import { Found } from './Found';
import { Notes } from './Notes';
import { Tasks } from './Tasks';

/**
 * Lets the person move between shelves or search across them. The chosen shelf is kept in the
 * desk's state, which Desk also watches to fetch the lists anew, while the query lives only in
 * this component. Typing puts the hits in place of the shelf, and opening one clears the query,
 * which brings the same shelf back.
 */
const SHELVES: readonly { readonly value: Shelf; readonly label: string }[] = [
  { value: 'notes', label: 'Notes' },
  { value: 'tasks', label: 'Tasks' },
  { value: 'flows', label: 'Flows' },
];

/**
 * Must have a component for each shelf, since the choice is looked up here without a fallback.
 */
const CONTENTS = { notes: Notes, tasks: Tasks, flows: Flows };

export function Places() {
  const shelf = useDesk((desk) => desk.shelf);
  const [query, setQuery] = useState('');
  // Spaces alone don't count as a search, but the query is passed on as it was typed.
  const isSearching = query.trim() !== '';
  const Content = CONTENTS[shelf];
  return (
    <nav className="desk-places" aria-label="Places">
      <header>
        <Button size="sm" leftIcon="edit_note" onClick={newNote}>
          New note
        </Button>
        <input
          type="search"
          aria-label="Search"
          placeholder="Search notes, tasks, cards"
          value={query}
          onChange={({ target }) => setQuery(target.value)}
        />
        {!isSearching && (
          <SegmentedControl
            label="What lies here"
            appearance="track"
            size="sm"
            fill
            items={SHELVES}
            value={shelf}
            onChange={(chosen) => useDesk.setState({ shelf: chosen })}
          />
        )}
      </header>
      <div className="desk-list">{isSearching ? <Found query={query} onOpen={() => setQuery('')} /> : <Content />}</div>
    </nav>
  );
}
