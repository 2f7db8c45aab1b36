/** The assistant's panel: what one can ask, a line to write, and the turns with their steps. Stop is there as long as one runs. */
import { type FormEvent, useEffect, useRef } from 'react';
import { CONVERSATIONS } from '@dev/cloud/rest/assistant/conversations/list';
import { TEXT_ENGINE_REQUESTS } from '@dev/host/text-engine';
import { Button } from '@/ui/Button';
import { Icon } from '@/ui/Icon';
import { ExampleFiles, Files } from '../files/Files';
import { say, stop, useConversation } from '@/window/conversation/conversation';
import { useKeptMessages } from '@/window/conversation/keep';
import { useDraft } from '@/window/conversation/use-draft';
import { usePreparedWords } from '@/window/conversation/prepared-words';
import { LongTasks } from './LongTasks';
import { NoteSessions } from './NoteSessions';
import { keptTurns } from '@/window/conversation/kept-turns';
import type { ShownTurn } from '@/window/conversation/shown-turn';
import { Quotes } from './Quotes';
import { Turn, type TurnProps } from './Turn';
import { Surroundings } from './Surroundings';
import './conversation.css';

export function Conversation() {
  const turns = useTurns();
  return (
    <section className="conversation" aria-label="Conversation">
      <Surroundings />
      <NoteSessions />
      <details>
        <summary>What the played model has an answer to</summary>
        <Requests of={[...CONVERSATIONS.map(({ request }) => request), ...TEXT_ENGINE_REQUESTS]} />
      </details>
      <LongTasks />
      <Turns turns={turns} />
      <Files>
        <ExampleFiles />
      </Files>
      <Quotes />
      <Line />
    </section>
  );
}

/** Each is asked with one press. */
export function Requests({ of }: { readonly of: readonly string[] }) {
  return (
    <div className="buttons">
      {of.map((request) => (
        <Button key={request} variant="outline" size="xs" onClick={() => say(request, { isTyped: true })}>
          {request}
        </Button>
      ))}
    </div>
  );
}

/** What was said in the place that is open. */
export function useTurns(): readonly ShownTurn[] {
  const own = useConversation(({ turns }) => turns);
  return keptTurns(useKeptMessages(), own);
}

interface TurnsProps extends Pick<TurnProps, 'CardOf'> {
  readonly turns: readonly ShownTurn[];
}

/** What waits to be heard stands below. */
export function Turns({ turns, CardOf }: TurnsProps) {
  const added = useConversation((conversation) => conversation.added);
  return (
    <>
      <ol className="turns">
        {turns.map((turn) => (
          <Turn key={turn.id} turn={turn} CardOf={CardOf} />
        ))}
      </ol>
      {added.map(({ text }, index) => (
        <p key={index} className="added">
          <Icon name="arrow_right_alt" /> {text}
        </p>
      ))}
    </>
  );
}

export function Line() {
  usePreparedWords();
  const isRunning = useConversation(({ running }) => running !== null);
  const [text, setText] = useDraft();
  const line = useRef<HTMLInputElement>(null);
  const asked = useConversation(({ timesAsked }) => timesAsked);
  useEffect(() => {
    if (asked > 0) line.current?.focus();
  }, [asked]);
  const send = (event: FormEvent) => {
    event.preventDefault();
    say(text, { isTyped: true });
    setText('');
  };
  return (
    <form className="line" onSubmit={send}>
      <input
        ref={line}
        aria-label="Your request"
        placeholder={isRunning ? 'Add something' : 'Ask the assistant'}
        value={text}
        onChange={({ target }) => setText(target.value)}
      />
      <Button type="submit" size="sm" variant={text.trim() === '' ? 'outline' : 'primary'}>
        {isRunning ? 'Add' : 'Ask'}
      </Button>
      {isRunning && (
        <Button variant="outline" size="sm" onClick={stop}>
          Stop
        </Button>
      )}
    </form>
  );
}
