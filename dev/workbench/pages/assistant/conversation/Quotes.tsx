/** What the next request quotes and names, and how it gets there: from the open note, or by a search. */
import { type KeyboardEvent, useRef, useState } from 'react';
import { useWikiServices, type WikiSuggestItem } from '@/editor/plugins/wiki/wiki-services';
import { Button } from '@/ui/Button';
import { mentionOf, quote, quoteSelection, useQuotes, withdrawQuote } from '@/window/conversation/quotes';

export function Quotes() {
  return (
    <section className="quotes" aria-label="Quoted in the next request">
      <Quoted />
      <div className="buttons">
        <QuoteButton />
        <Mention />
      </div>
    </section>
  );
}

export function Quoted() {
  const { quotes } = useQuotes();
  return (
    <ul>
      {quotes.map(({ id, source, text, noteTitle }) => (
        <li key={id}>
          {source === 'mention' ? `@${noteTitle}` : `“${text.slice(0, 200)}”`}
          <Button
            variant="ghost"
            size="xs"
            leftIcon="close"
            aria-label="Don’t quote it"
            onClick={() => withdrawQuote(id)}
          />
        </li>
      ))}
    </ul>
  );
}

export function QuoteButton() {
  return (
    <Button variant="outline" size="xs" leftIcon="format_quote" onClick={quoteSelection}>
      Quote the selected words
    </Button>
  );
}

const MOST_SHOWN = 6;

export function Mention() {
  const [text, setText] = useState('');
  const latest = useRef('');
  const [found, setFound] = useState<readonly WikiSuggestItem[]>([]);
  const search = async (query: string) => {
    setText(query);
    latest.current = query;
    const items = query.trim() === '' ? [] : await useWikiServices.getState().wikiSearchProvider?.(query);
    if (latest.current === query) setFound((items ?? []).filter((item) => mentionOf(item)).slice(0, MOST_SHOWN));
  };
  const name = (item: WikiSuggestItem | undefined) => {
    const mention = item && mentionOf(item);
    if (!mention) return;
    quote(mention);
    void search('');
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    name(found[0]);
  };
  return (
    <>
      <input
        aria-label="Name something"
        placeholder="Name a note, a task, a card or a folder"
        value={text}
        onChange={({ target }) => void search(target.value)}
        onKeyDown={onKeyDown}
      />
      {found.map((item, index) => (
        <Button key={index} variant="outline" size="xs" onClick={() => name(item)}>
          {item.title}
        </Button>
      ))}
    </>
  );
}
