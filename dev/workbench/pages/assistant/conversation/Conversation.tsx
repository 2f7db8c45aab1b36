/** The assistant's panel: what one can ask, a line to write, and the turns with their steps. Stop is there as long as one runs. */
import { type FormEvent, useEffect, useRef } from 'react';
import { CONVERSATIONS } from '@dev/cloud/rest/assistant/conversations/list';
import { TEXT_ENGINE_REQUESTS } from '@dev/host/text-engine';
import { Button } from '@/ui/Button';
import { Icon } from '@/ui/Icon';
import { Files } from '../files/Files';
import { say, stop, useConversation } from '@/window/conversation/conversation';
import { useKeptMessages } from '@/window/conversation/keep';
import { useDraft } from '@/window/conversation/use-draft';
import { usePreparedWords } from '@/window/conversation/prepared-words';
import { LongTasks } from './LongTasks';
import { NoteSessions } from './NoteSessions';
import { keptTurns } from '@/window/conversation/kept-turns';
import { Quotes } from './Quotes';
import { Turn } from './Turn';
import { Surroundings } from './Surroundings';
import './conversation.css';

export function Conversation() {
  const { turns, running, added } = useConversation();
  const messages = useKeptMessages();
  usePreparedWords();
  return (
    <section className="conversation" aria-label="Conversation">
      <Surroundings />
      <NoteSessions />
      <details>
        <summary>What the played model has an answer to</summary>
        <div className="buttons">
          {[...CONVERSATIONS.map(({ request }) => request), ...TEXT_ENGINE_REQUESTS].map((request) => (
            <Button key={request} variant="outline" size="xs" onClick={() => say(request, { isTyped: true })}>
              {request}
            </Button>
          ))}
        </div>
      </details>
      <LongTasks />
      <ol className="turns">
        {keptTurns(messages, turns).map((turn) => (
          <Turn key={turn.id} turn={turn} />
        ))}
      </ol>
      {added.map(({ text }, index) => (
        <p key={index} className="added">
          <Icon name="arrow_right_alt" /> {text}
        </p>
      ))}
      <Files />
      <Quotes />
      <Line isRunning={running !== null} />
    </section>
  );
}

function Line({ isRunning }: { readonly isRunning: boolean }) {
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
      <Button type="submit" size="sm">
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
