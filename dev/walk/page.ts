/**
 * One page of the app in a walk: `window.person` does what a person does there, with texts that stay open while they are
 * saved. What was typed counts from the moment at which it is on this device, and each call ends then.
 */
import { setAccountSession } from '@/foundation/account/account-session';
import { backendTokenOwner } from '@/foundation/cloud/backend/backend-token';
import { backendDeploymentUrl } from '@/foundation/cloud/backend/live-client';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { draftKeyOf, draftKeyPrefix } from '@/workspace/entities/drafts/draft-key';
import { retryEntityDrafts } from '@/workspace/entities/drafts/entity-desired-state';
import { listDraftKeys, readDraftRecord } from '@/workspace/entities/drafts/entity-desired-storage';
import type { Sitting, WalkedFields, WalkedKind } from './walked-kind';

const KINDS: Readonly<Record<string, () => Promise<WalkedKind>>> = {
  memo: async () => (await import('./memos')).memos,
};

const kind = await KINDS[new URLSearchParams(location.search).get('kind') ?? '']?.();
if (!kind) throw new Error('The address names no known kind: "?kind=memo".');

interface OpenText {
  readonly sitting: Sitting;
  text: string;
}

const open = new Map<string, OpenText>();
const failures: string[] = [];

const person = {
  async signIn(email: string): Promise<void> {
    const answer = await fetch(`${backendDeploymentUrl()}/control/token`, { method: 'POST', body: email });
    const token = await answer.text();
    await setAccountSession({ ownerId: backendTokenOwner(token) ?? '', token });
  },

  create: (title: string) => kind.create(title),

  /** Gives what is on the screen then. */
  async open(id: string): Promise<WalkedFields> {
    const fields = await kind.open(id);
    open.set(id, { sitting: { id: crypto.randomUUID(), basis: fields.content }, text: fields.content });
    return fields;
  },

  /** Writes a sentence at the end of the open text. */
  async type(id: string, sentence: string): Promise<void> {
    const text = open.get(id);
    if (!text) throw new Error('Nobody types into what isn’t open.');
    text.text = [text.text, sentence].filter(Boolean).join('\n');
    await kept(id, sentence, save(id, { content: text.text }, text.sitting));
  },

  async change(id: string, changes: Partial<WalkedFields>): Promise<void> {
    await kept(id, JSON.stringify(Object.values(changes)[0]), save(id, changes));
  },

  remove: (id: string) => kind.remove(id),

  /** Ends when everything that can be sent is. What goes wrong is found in the drafts afterwards. */
  retry: () => retryEntityDrafts().catch(noteFailure),

  /** Decides for the server wherever the drafts hold a question. */
  async answer(id: string): Promise<void> {
    const { title, content, tags, folderId } = await person.open(id);
    await save(id, { title, content, tags, folderId }, open.get(id)?.sitting);
  },

  /** What waits on this device. */
  async unsent(): Promise<readonly { readonly id: string; readonly channels: object }[]> {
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

/** Never fails: as on a screen, a failed save leaves the text open, and the person writes on. */
async function save(id: string, changes: Partial<WalkedFields>, sitting?: Sitting): Promise<void> {
  try {
    await kind?.save(id, changes, sitting);
  } catch (failure) {
    noteFailure(failure);
    const isOnScreen = sitting !== undefined && open.get(id)?.sitting === sitting;
    if (isOnScreen && kind?.isKeptAsVersion(failure)) await person.open(id).catch(noteFailure);
  }
}

function noteFailure(failure: unknown): void {
  failures.push(String(failure));
}

/** Resolves when the words are in the draft on this device, or the server has them. */
async function kept(id: string, words: string, saving: Promise<void>): Promise<void> {
  let isSaved = false;
  void saving.then(() => (isSaved = true));
  const key = draftKeyOf({ type: kind?.type ?? '', id });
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
