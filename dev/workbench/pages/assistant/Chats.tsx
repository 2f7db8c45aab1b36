/** The chats of the workspace: those that belong to no single note. One is open at a time, and the conversation above goes on in it. */
import { useEffect, useState } from 'react';
import { assistantChatsBackend as backend } from '@/assistant/conversation/chats/assistant-chats-backend';
import type { AssistantChatSummary } from '@/assistant/conversation/chats/chat-records';
import { useSpacesStore } from '@/assistant/conversation/spaces-store';
import { reportError } from '@/foundation/failures/report-error';
import { Button } from '@/ui/Button';
import { Checkbox } from '@/ui/Choice';
import { SegmentedControl } from '@/ui/SegmentedControl';

type Filter = 'all' | 'pinned' | 'trashed';

const FILTERS: readonly { readonly value: Filter; readonly label: string }[] = [
  { value: 'all', label: 'All' },
  { value: 'pinned', label: 'Pinned' },
  { value: 'trashed', label: 'Trash' },
];

const spaces = useSpacesStore.getState;

/** Lists everywhere load anew after it. */
async function change(work: Promise<unknown>, ...chatIds: readonly string[]): Promise<void> {
  try {
    await work;
  } catch (failure) {
    const isAnswering = String(failure).includes('ASSISTANT_CHAT_GENERATING');
    reportError(
      'workbench.chats',
      failure,
      isAnswering ? { message: 'The assistant still answers in this chat.' } : {},
    );
  }
  spaces().invalidateChats(chatIds);
}

/** In place of the open chat, if it is one of these. */
function goOnIn(id: string | null, closed: readonly string[]): void {
  if (closed.includes(spaces().activeChatId ?? '')) spaces().setActiveChatId(id);
}

export function Chats() {
  const [filter, setFilter] = useState<Filter>('all');
  const [search, setSearch] = useState('');
  const { chats, more } = useChats(filter, search);
  const [chosen, setChosen] = useState<readonly string[]>([]);
  const [merge, setMerge] = useState<string | null>(null);
  const choose = (id: string, isChosen: boolean) =>
    setChosen((ids) => [...ids.filter((other) => other !== id), ...(isChosen ? [id] : [])]);
  const join = () => {
    const requestId = crypto.randomUUID();
    setMerge(requestId);
    setChosen([]);
    const merged = backend.mergeChats(chosen, undefined, requestId).then(({ id }) => goOnIn(id, chosen));
    void change(merged, ...chosen);
  };
  return (
    <section aria-label="Chats of the workspace">
      <h3>Chats of the workspace</h3>
      <div className="buttons">
        <SegmentedControl label="Which" labels="all" size="sm" items={FILTERS} value={filter} onChange={setFilter} />
        <input
          type="search"
          aria-label="Search chats"
          placeholder="Search"
          value={search}
          onChange={({ target }) => setSearch(target.value)}
        />
        <Button variant="outline" size="sm" onClick={() => spaces().setActiveChatId(null)}>
          New chat
        </Button>
        {chosen.length > 1 && (
          <Button size="sm" onClick={join}>
            Make one of {chosen.length}
          </Button>
        )}
        {merge !== null && (
          <Button
            variant="outline"
            size="sm"
            onClick={() => void change(backend.undoMerge(merge)).then(() => setMerge(null))}
          >
            Part them again
          </Button>
        )}
      </div>
      <ul className="chats model-answers">
        {chats.map((chat) => (
          <Chat key={chat.id} chat={chat} isChosen={chosen.includes(chat.id)} onChoose={choose} />
        ))}
      </ul>
      {more && (
        <Button variant="outline" size="sm" onClick={more}>
          More
        </Button>
      )}
    </section>
  );
}

interface ChatItem {
  readonly chat: AssistantChatSummary;
  readonly isChosen: boolean;
  readonly onChoose: (id: string, isChosen: boolean) => void;
}

function Chat({ chat, isChosen, onChoose }: ChatItem) {
  const { id, title, preview, messageCount, pinnedAt, lifecycleStatus, turnStatus, revision } = chat;
  const activeChatId = useSpacesStore((state) => state.activeChatId);
  const [name, setName] = useState<string | null>(null);
  const rename = () => {
    if (name !== null) void change(backend.renameChat(id, name, revision), id);
    setName(name === null ? title : null);
  };
  const isClosed = lifecycleStatus !== 'active';
  return (
    <li className="buttons" aria-current={id === activeChatId || undefined}>
      <Checkbox label={title || preview || 'Nothing yet'} checked={isChosen} onChange={(on) => onChoose(id, on)} />
      <small>
        {messageCount} messages{turnStatus === 'idle' ? '' : ` · ${turnStatus}`}
        {isClosed && ` · ${lifecycleStatus}`}
      </small>
      <Button size="xs" onClick={() => spaces().setActiveChatId(id)}>
        Open
      </Button>
      {name !== null && (
        <input aria-label="Name" autoFocus value={name} onChange={({ target }) => setName(target.value)} />
      )}
      <Button variant="ghost" size="xs" onClick={rename}>
        {name === null ? 'Rename' : 'Save the name'}
      </Button>
      <Button variant="ghost" size="xs" onClick={() => void change(backend.pinChat(id, pinnedAt === null), id)}>
        {pinnedAt === null ? 'Pin' : 'Unpin'}
      </Button>
      <Button
        variant="ghost"
        size="xs"
        onClick={() =>
          void change(isClosed ? backend.restoreChat(id) : backend.trashChat(id).then(() => goOnIn(null, [id])), id)
        }
      >
        {isClosed ? 'Restore' : 'To the trash'}
      </Button>
    </li>
  );
}

const report = (failure: unknown) => reportError('workbench.chats', failure);

interface Listed {
  /** Whose they are. */
  readonly owner: string | null;
  readonly chats: readonly AssistantChatSummary[];
  readonly cursor: string | null;
}

function useChats(filter: Filter, search: string) {
  const { chatsRevision, userId: owner } = useSpacesStore();
  const [listed, setListed] = useState<Listed>({ owner: null, chats: [], cursor: null });
  useEffect(() => {
    let isWanted = true;
    const first = owner === null ? null : backend.listThreads({ filter, search, limit: 20 });
    first
      ?.then(({ items, continueCursor }) => isWanted && setListed({ owner, chats: items, cursor: continueCursor }))
      .catch(report);
    return () => {
      isWanted = false;
    };
  }, [filter, search, owner, chatsRevision]);

  const isShown = owner !== null && listed.owner === owner;
  const { chats, cursor } = listed;
  const loadMore = async () => {
    const { items, continueCursor } = await backend.listThreads({ filter, search, cursor, limit: 20 });
    // Another list may have taken its place.
    setListed((now) =>
      now === listed ? { owner, chats: withoutDoubles([...chats, ...items]), cursor: continueCursor } : now,
    );
  };
  return {
    chats: isShown ? chats : [],
    more: isShown && cursor !== null ? () => void loadMore().catch(report) : undefined,
  };
}

function withoutDoubles(chats: readonly AssistantChatSummary[]): readonly AssistantChatSummary[] {
  return [...new Map(chats.map((chat) => [chat.id, chat])).values()];
}
