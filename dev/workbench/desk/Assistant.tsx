/** The conversation about the open note, or without one. What waits for the person's consent stands where it came up. */
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { createNewSession } from '@/assistant/conversation/note-chat/assistant-state';
import { changeNoteChat, useNoteChat } from '@/assistant/conversation/note-chat/note-chat';
import { useSpacesStore } from '@/assistant/conversation/spaces-store';
import { Button } from '@/ui/Button';
import { Popover } from '@/ui/floating/Popover';
import { type Card, useCards } from '@/window/conversation/card-store';
import type { ShownTurn } from '@/window/conversation/shown-turn';
import { useTurnChoices } from '@/window/conversation/turn-choices';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { AcceptTogether, CardItem, WholeInput } from '../pages/assistant/Cards';
import { Choices } from '../pages/assistant/Choices';
import { Line, Requests, Turns, useTurns } from '../pages/assistant/conversation/Conversation';
import { Mention, QuoteButton, Quoted } from '../pages/assistant/conversation/Quotes';
import { Files } from '../pages/assistant/files/Files';
import { Folded } from './Folded';
import { DESK_REQUESTS } from './played';
import '../pages/assistant/assistant.css';

/**
 * Puts the assistant's side of the desk together from pieces that the assistant page also uses.
 * Talk shows the turns of the conversation with their cards, and the footer gathers quotes, files
 * and mentions around the line for the next request. A turn draws its cards through CardOf, and
 * open cards that belong to no shown turn follow in CardsFromElsewhere, so none of them goes
 * missing. The pieces pass little to each other: turns, cards and choices come from shared stores.
 * The header only reads the title of the open note.
 */
export function Assistant() {
  const note = useDocumentsStore(({ currentDocument }) => currentDocument?.title);
  // Whoever sees the note beside it wants to see what would change there.
  useEffect(() => useTurnChoices.setState({ editsNote: true }), []);
  return (
    <aside className="desk-assistant" aria-label="Assistant">
      <header>
        <h2>Assistant</h2>
        <NewChat />
        <Access />
        <p dir="auto">{note === undefined ? 'No note is open' : `Works with “${note}”`}</p>
      </header>
      <Talk />
      <footer className="conversation">
        <section className="quotes" aria-label="Quoted in the next request">
          <Quoted />
        </section>
        <Files>
          <QuoteButton />
        </Files>
        <Folded name="Name a note, a task or a card">
          <Mention />
        </Folded>
        <Line />
      </footer>
    </aside>
  );
}

function NewChat() {
  // Undefined as long as the note chat has no state. The button then works on the chat of the
  // spaces instead.
  const noteId = useNoteChat(({ state }) => state?.noteId);
  const begin = () => {
    // Without a note's chat, clearing the active chat id is all that is done here. With one,
    // createNewSession is handed to changeNoteChat as the change to that note's state.
    if (noteId === undefined) useSpacesStore.getState().setActiveChatId(null);
    else changeNoteChat(noteId, createNewSession);
  };
  return <Button variant="ghost" size="icon" leftIcon="add" title="New chat" onClick={begin} />;
}

function Access() {
  const [isOpen, setOpen] = useState(false);
  // The popover is anchored to this button, which also tells by aria-expanded whether it is open.
  const button = useRef<HTMLButtonElement>(null);
  return (
    <>
      <Button
        ref={button}
        variant="ghost"
        size="icon"
        leftIcon="tune"
        title="What the assistant may do"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      />
      <Popover
        open={isOpen}
        onClose={() => setOpen(false)}
        anchorRef={button}
        role="dialog"
        ariaLabel="What the assistant may do"
        className="desk-choices"
      >
        <Choices />
      </Popover>
    </>
  );
}

function Talk() {
  const turns = useTurns();
  const { cards } = useCards();
  const place = useRef<HTMLDivElement>(null);
  // Who has scrolled up to read stays there.
  const isAtEnd = useRef(true);
  // A layout effect runs before the browser paints, so nobody sees the talk at its old place
  // first. It depends on the cards too, because a card can change the height without a new turn.
  useLayoutEffect(() => {
    const { current: talk } = place;
    if (talk && isAtEnd.current) talk.scrollTop = talk.scrollHeight;
  }, [turns, cards]);
  const isEmpty = turns.length === 0;
  return (
    <div
      ref={place}
      className="desk-talk conversation"
      onScroll={({ currentTarget: { scrollTop, scrollHeight, clientHeight } }) => {
        // Within 40 pixels of the end counts as the end. With a height of 1000, of which 400 are
        // in view, 561 gives 961 > 960 and the talk keeps following, while 560 stays where it is.
        isAtEnd.current = scrollTop + clientHeight > scrollHeight - 40;
      }}
    >
      {isEmpty && <p className="desk-hint">Ask for something, or begin with one of these.</p>}
      <Turns turns={turns} CardOf={CardOf} />
      <CardsFromElsewhere turns={turns} />
      <AcceptTogether />
      {isEmpty ? (
        <Requests of={DESK_REQUESTS} />
      ) : (
        // It folds up with the next turn.
        <details key={turns.length}>
          <summary>More to ask for</summary>
          <Requests of={DESK_REQUESTS} />
        </details>
      )}
    </div>
  );
}

function CardOf({ cardId, children }: { readonly cardId: string; readonly children: ReactNode }) {
  const card = useCards(({ cards }) => cards.find(({ id }) => id === cardId));
  // A card that is settled or no longer in the store falls back to the children, which is what the
  // turn itself would show in this place.
  return card && isOpen(card) ? <ShortCard card={card} /> : children;
}

/**
 * Accepted cards count as open too, so a card keeps its full form after the consent until its
 * state moves on.
 */
const isOpen = ({ state }: Card) => state === 'waiting' || state === 'accepted';

function ShortCard({ card }: { readonly card: Card }) {
  return (
    <CardItem card={card}>
      <Folded name="All that it does">
        <WholeInput proposal={card.proposal} />
      </Folded>
    </CardItem>
  );
}

/** Changes of conversations that aren't shown. They wait for the person all the same. */
function CardsFromElsewhere({ turns }: { readonly turns: readonly ShownTurn[] }) {
  const { cards } = useCards();
  // The ids of the cards that the turns above already show. Without this set an open card of this
  // conversation would stand here a second time.
  const shown = new Set(turns.flatMap(({ calls }) => calls.map(({ cardId }) => cardId)));
  return cards
    .filter((card) => isOpen(card) && !shown.has(card.id))
    .map((card) => <ShortCard key={card.id} card={card} />);
}
