/** Which chat was last open in each place, so that whoever comes back to the place finds it there. Lists of chats reload when told here. */
import { create } from 'zustand';
import { fieldsOf, parseRecord } from '@/domain/unknown-value';
import { getAccountLocalOwner } from '@/foundation/account/account-local';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { reportError } from '@/foundation/failures/report-error';
import { tryStorage } from '@/foundation/storage/try-storage';

interface SurfaceChat {
  readonly chatId: string | null;
  /** The person keeps it at this place. */
  readonly pinned: boolean;
}

interface SpacesState {
  readonly userId: string | null;
  /** Grows with each change of account. */
  readonly epoch: number;
  /** The place that is shown. */
  readonly surfaceKey: string | null;
  /** The latest change last. */
  readonly bySurface: ReadonlyMap<string, SurfaceChat>;
  readonly activeChatId: string | null;
  readonly pinned: boolean;
  /** Grows whenever lists of chats have to be loaded again. */
  readonly chatsRevision: number;
  /** Those that changed last; empty when nobody knows which. */
  readonly invalidatedChatIds: readonly string[];
}

interface ChatOptions {
  readonly pinned?: boolean;
}

const NO_CHAT: SurfaceChat = { chatId: null, pinned: false };
const MOST_PLACES = 200;

type Spaces = SpacesState & ReturnType<typeof spacesActions>;

export const useSpacesStore = create<Spaces>()((set, get) => ({
  userId: null,
  epoch: 0,
  surfaceKey: null,
  bySurface: new Map(),
  activeChatId: null,
  pinned: false,
  chatsRevision: 0,
  invalidatedChatIds: [],
  ...spacesActions(set, get),
}));

export function surfaceChat(state: SpacesState, key: string | null): SurfaceChat {
  if (key === state.surfaceKey) return { chatId: state.activeChatId, pinned: state.pinned };
  return (key !== null && state.bySurface.get(key)) || NO_CHAT;
}

/** The key for the conversations about a note, a folder, a task and so on. */
export function entitySurfaceKey(kind: string, id: string): string {
  return JSON.stringify([kind, id]);
}

function spacesActions(set: (change: Partial<SpacesState>) => void, get: () => Spaces) {
  const pinnedOr = ({ pinned }: ChatOptions, chatId: string | null, before: boolean) =>
    pinned ?? (chatId !== null && before);
  return {
    enterSurface(key: string): void {
      if (key === get().surfaceKey) return;
      const { chatId, pinned } = surfaceChat(get(), key);
      set({ surfaceKey: key, activeChatId: chatId, pinned });
    },
    setSurfaceChat(key: string, chatId: string | null, options: ChatOptions = {}): void {
      const { bySurface, surfaceKey, userId } = get();
      const pinned = pinnedOr(options, chatId, surfaceChat(get(), key).pinned);
      const others = [...bySurface].filter(([place]) => place !== key);
      const places = new Map([...others, [key, { chatId, pinned }] as const].slice(-MOST_PLACES));
      set({ bySurface: places, ...(key === surfaceKey && { activeChatId: chatId, pinned }) });
      storePlaces(userId, places);
    },
    setActiveChatId(chatId: string | null, options: ChatOptions = {}): void {
      const { surfaceKey, pinned } = get();
      if (surfaceKey !== null) return get().setSurfaceChat(surfaceKey, chatId, options);
      set({ activeChatId: chatId, pinned: pinnedOr(options, chatId, pinned) });
    },
    switchUser(userId: string | null): void {
      const { userId: before, epoch, chatsRevision, surfaceKey } = get();
      if (userId === before) return;
      const bySurface = loadPlaces(userId);
      const { chatId, pinned } = (surfaceKey !== null && bySurface.get(surfaceKey)) || NO_CHAT;
      set({
        userId,
        bySurface,
        activeChatId: chatId,
        pinned,
        epoch: epoch + 1,
        chatsRevision: chatsRevision + 1,
        invalidatedChatIds: [],
      });
    },
    invalidateChats(chatIds: readonly string[] = []): void {
      set({ chatsRevision: get().chatsRevision + 1, invalidatedChatIds: [...chatIds] });
    },
    /** Gives the chats that came along. A place that has one keeps it. */
    moveEntitySurfaces(oldEntityId: string, newEntityId: string): readonly string[] {
      if (oldEntityId === '' || oldEntityId === newEntityId) return [];
      return [...get().bySurface.keys()].flatMap((key) => {
        const { chatId, pinned } = surfaceChat(get(), key);
        const kind = entityKindOf(key, oldEntityId);
        if (chatId === null || kind === undefined) return [];
        const newKey = entitySurfaceKey(kind, newEntityId);
        if (surfaceChat(get(), newKey).chatId !== null) return [];
        get().setSurfaceChat(newKey, chatId, { pinned });
        return [chatId];
      });
    },
  };
}

/** Undefined for other things and other kinds of keys. */
function entityKindOf(key: string, entityId: string): string | undefined {
  const parts = tryStorage((): unknown => JSON.parse(key));
  const [kind, id] = Array.isArray(parts) && parts.length === 2 ? parts : [];
  return typeof kind === 'string' && id === entityId ? kind : undefined;
}

// Storage

const storageKeyOf = (userId: string) => `quenvarlis-assistant-active-chats-v1:${userId}`;

function loadPlaces(userId: string | null): Map<string, SurfaceChat> {
  const stored = userId ? tryStorage(() => localStorage.getItem(storageKeyOf(userId))) : null;
  const places = Object.entries(parseRecord(stored ?? '') ?? {}).flatMap(([key, value]): [string, SurfaceChat][] => {
    const { chatId, pinned } = fieldsOf(value);
    return typeof chatId === 'string' && typeof pinned === 'boolean' ? [[key, { chatId, pinned }]] : [];
  });
  return new Map(places);
}

/** Told once, until storage takes them again. */
let isFailureTold = false;

function storePlaces(userId: string | null, places: ReadonlyMap<string, SurfaceChat>): void {
  if (!userId) return;
  const kept = [...places].filter(([, { chatId }]) => chatId).slice(-MOST_PLACES);
  try {
    localStorage.setItem(storageKeyOf(userId), JSON.stringify(Object.fromEntries(kept)));
    isFailureTold = false;
  } catch (failure) {
    if (!isFailureTold) reportError('assistant.activeChats.save', failure);
    isFailureTold = true;
  }
}

const switchUser = (owner: string | null) => useSpacesStore.getState().switchUser(owner);
switchUser(getAccountLocalOwner());
// The chat of the next account is opened once nothing is left of the one before.
registerAccountSteps({ reset: () => switchUser(null), recall: switchUser });
