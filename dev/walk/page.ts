/**
 * One page of the app in a walk: `window.person` does what a person does there, with texts that stay open while they are
 * saved. What was typed counts from the moment at which it is on this device, and each call ends then.
 */
import { setAccountSession } from '@/foundation/account/account-session';
import { backendTokenOwner } from '@/foundation/cloud/backend/backend-token';
import { backendDeploymentUrl } from '@/foundation/cloud/backend/deployment-url';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { draftKeyOf, draftKeyPrefix } from '@/workspace/entities/drafts/draft-key';
import type { EntityDraftRecord } from '@/workspace/entities/drafts/draft-record';
import { retryEntityDrafts } from '@/workspace/entities/drafts/draft-state';
import { listDraftKeys, readDraftRecord } from '@/workspace/entities/drafts/draft-storage';
import type { Sitting, WalkedFields, WalkedKind } from './walked-kind';

const KINDS: Readonly<Record<string, () => Promise<WalkedKind>>> = {
  memo: async () => (await import('./memos')).memos,
  note: async () => (await import('./notes')).notes,
  task: async () => (await import('./tasks')).tasks,
};

const kind = await loadKind(new URLSearchParams(location.search).get('kind') ?? '');

function loadKind(name: string): Promise<WalkedKind> {
  const load = KINDS[name];
  if (!load) throw new Error(`The address names no known kind: "?kind=${name}".`);
  return load();
}

/** What is on the screen of one. */
interface Screen {
  readonly sitting: Sitting;
  shown: WalkedFields;
}

interface Unsent {
  readonly id: string;
  readonly channels: EntityDraftRecord['channels'];
}

const screens = new Map<string, Screen>();
const failures: string[] = [];

const person = {
  async signIn(email: string): Promise<void> {
    const answer = await fetch(`${backendDeploymentUrl()}/control/token`, { method: 'POST', body: email });
    const token = await answer.text();
    await setAccountSession({ ownerId: backendTokenOwner(token) ?? '', token });
  },

  /** Opens it anew. What can't be read leaves the screen as it was. */
  async look(id: string): Promise<void> {
    await open(id).catch(noteFailure);
  },

  /** Writes a sentence at the end of the text. False where nothing was opened into which one could write. */
  async type(id: string, sentence: string): Promise<boolean> {
    const screen = await screenOf(id);
    if (!screen) return false;
    const content = [screen.shown.content, sentence].filter(Boolean).join('\n');
    await change(id, screen, { content }, sentence);
    return true;
  },

  async change(id: string, changes: Partial<WalkedFields>): Promise<void> {
    const screen = await screenOf(id);
    if (screen) await change(id, screen, changes, JSON.stringify(Object.values(changes)[0]));
  },

  async tag(id: string, name: string): Promise<void> {
    const screen = await screenOf(id);
    if (screen) await person.change(id, { tags: [...screen.shown.tags, name] });
  },

  /** Takes the first one away. */
  async untag(id: string): Promise<void> {
    const screen = await screenOf(id);
    if (screen && screen.shown.tags.length > 0) await person.change(id, { tags: screen.shown.tags.slice(1) });
  },

  async remove(id: string): Promise<void> {
    await kind.remove(id).catch(noteFailure);
  },

  /** Ends when everything that can be sent is. What goes wrong is found in the drafts afterwards. */
  retry: () => retryEntityDrafts().catch(noteFailure),

  /** Decides for what the server holds, wherever the drafts ask. */
  async answer(id: string): Promise<void> {
    await person.look(id);
    const screen = screens.get(id);
    if (screen) await save(id, screen.shown, screen.sitting, screen.shown.content);
  },

  /** What waits on this device. */
  async unsent(): Promise<readonly Unsent[]> {
    const prefix = draftKeyPrefix();
    const records = (await listDraftKeys(prefix)).map(async (key) => ({
      id: key.slice(`${prefix}${kind.type}:`.length),
      channels: (await readDraftRecord(key)).channels,
    }));
    return (await Promise.all(records)).filter(({ channels }) => Object.keys(channels).length > 0);
  },

  failures: () => failures,
  notifications: () => useNotificationsStore.getState().items.map(({ message }) => message),
};

async function screenOf(id: string): Promise<Screen | undefined> {
  if (!screens.has(id)) await person.look(id);
  return screens.get(id);
}

async function open(id: string): Promise<void> {
  const shown = await kind.open(id);
  screens.set(id, { sitting: { id: crypto.randomUUID(), basis: shown.content }, shown });
}

async function change(id: string, screen: Screen, changes: Partial<WalkedFields>, words: string): Promise<void> {
  const { content } = screen.shown;
  screen.shown = { ...screen.shown, ...changes };
  await kept(id, words, save(id, changes, changes.content === undefined ? undefined : screen.sitting, content));
}

/** Never fails: as on a screen, a failed save leaves the text open, and the person writes on. */
async function save(id: string, changes: Partial<WalkedFields>, sitting?: Sitting, before = ''): Promise<void> {
  try {
    await kind.save(id, changes, sitting, before);
  } catch (failure) {
    noteFailure(failure);
    const isOnScreen = sitting !== undefined && screens.get(id)?.sitting === sitting;
    if (isOnScreen && kind.isKeptAsVersion(failure)) await person.look(id);
  }
}

function noteFailure(failure: unknown): void {
  failures.push(String(failure));
}

/** Resolves when the words are in the draft on this device, or the server has them. */
async function kept(id: string, words: string, saving: Promise<void>): Promise<void> {
  let isSaved = false;
  void saving.then(() => (isSaved = true));
  const key = draftKeyOf({ type: kind.type, id });
  const isDrafted = async () => JSON.stringify((await readDraftRecord(key)).channels).includes(words);
  while (!isSaved && !(await isDrafted())) await new Promise((resolve) => setTimeout(resolve, 2));
}

export type Person = typeof person;

declare global {
  interface Window {
    person?: Person;
  }
}
window.person = person;
