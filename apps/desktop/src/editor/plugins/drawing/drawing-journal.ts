/**
 * Keeps every change of an open drawing before the person can lose it. The store takes the changes one after another, while
 * the person goes on drawing.
 */
import {
  advanceDrawingSession,
  applyDrawingPatch,
  type DrawingJournalSession,
  type DrawingOwner,
  type DrawingPatch,
  type DrawingQueueEntry,
  type DrawingReply,
  type DrawingRequest,
  type DrawingScene,
  type DrawingSessionRequest,
  type DrawingStoreBridge,
  makeDrawingPatch,
} from '@host-shared/drawing';
import { fieldsOf, isRecord, nonEmptyTextOr } from '@/domain/unknown-value';
import { getAccountLocalGeneration, getAccountLocalOwner } from '@/foundation/account/account-local';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { drawingError } from '@/text/images/drawing-error';

interface DrawingStoreHost {
  readonly bridge: DrawingStoreBridge;
  /** The account that is signed in now; null while it isn't known. */
  readonly identity: () => string | null;
}

let storeHost: DrawingStoreHost | null = null;

/** Gives the page a store of its own in place of the desktop host's; null takes it away. */
export function setDrawingStoreHost(host: DrawingStoreHost | null): void {
  storeHost = host;
}

/** Without a fallback the reply must bring the session; with one, that is moved on by what was asked. */
export async function callDrawingStore(
  request: DrawingRequest,
  bridge?: DrawingStoreBridge,
  fallback?: DrawingJournalSession,
): Promise<DrawingJournalSession> {
  const { seq, session } = await askStore(request, bridge);
  if (session) return session;
  if (!fallback) throw drawingError('stateMissing');
  if (request.kind === 'append') return advanceDrawingSession(fallback, { seq, patch: request.patch });
  if (request.kind === 'queue') return advanceDrawingSession(fallback, { seq, queue: request.queue });
  return { ...fallback, seq };
}

/** The unfinished drawing of a picture, or with null as source the new one of the note. */
export async function findDrawingSession(
  owner: DrawingOwner,
  source: string | null,
): Promise<DrawingJournalSession | null> {
  const { session } = await askStore({ kind: 'find', owner, source });
  return session ?? null;
}

async function askStore(
  request: DrawingRequest,
  bridge = storeHost?.bridge ?? desktopStore(),
): Promise<Extract<DrawingReply, { ok: true }>> {
  if (!bridge) throw drawingError('storeUnavailable');
  const reply = await bridge(request);
  if (!reply.ok) throw new Error(reply.error);
  return reply;
}

function desktopStore(): DrawingStoreBridge | undefined {
  const call = getDesktopBridge()?.drawing;
  return call && (async (request) => readReply(await call(request)));
}

function readReply(reply: unknown): DrawingReply {
  const { ok, seq, session, error } = fieldsOf(reply);
  if (ok !== true) return { ok: false, error: nonEmptyTextOr(error, 'drawing_store_failed') };
  return { ok, seq: Number(seq), ...(isSession(session) && { session }) };
}

/** The host keeps what it was given, so a session of this version has the shape that it was made with. */
function isSession(value: unknown): value is DrawingJournalSession {
  return isRecord(value) && value['version'] === 1;
}

/** Told whether changes wait for the store, and of a failure that stops them. */
type JournalListener = (pending: boolean, error?: unknown) => void;

export class DrawingJournal {
  #session: DrawingJournalSession;
  /** The scene with every change that was handed over, also those that the store hasn't confirmed yet. */
  #accepted: DrawingScene;
  #unconfirmed = 0;
  /** Nothing is stored any more after a failure, or a later change would follow on one that is missing. */
  #failure: { readonly error: unknown } | null = null;
  #calls: Promise<void> = Promise.resolve();
  readonly #generation = getAccountLocalGeneration();
  readonly #notify: JournalListener;
  readonly #bridge: DrawingStoreBridge | undefined;

  constructor(session: DrawingJournalSession, notify: JournalListener, bridge?: DrawingStoreBridge) {
    this.#session = session;
    this.#accepted = structuredClone(session.scene);
    this.#notify = notify;
    this.#bridge = bridge;
  }

  /** As the store last confirmed it. */
  get session(): DrawingJournalSession {
    return this.#session;
  }

  /**
   * The scene as of the last `append`, which nobody changes in place any more. It shares the elements that stayed the same
   * with the one before, so keeping each as a step to undo costs little.
   */
  get scene(): DrawingScene {
    return this.#accepted;
  }

  /** Throws once another account is signed in. */
  assertOwner(): void {
    const account = storeHost ? storeHost.identity() : getAccountLocalOwner();
    const isSame = account === this.#session.owner.accountId && getAccountLocalGeneration() === this.#generation;
    if (!isSame) throw drawingError('sessionChanged');
  }

  /** Hands over a change; the store gets it when it has confirmed those before. */
  append(scene: DrawingScene, boundary = false, history?: DrawingPatch['history']): void {
    this.assertOwner();
    if (this.#failure) throw this.#failure.error;
    const made = makeDrawingPatch(this.#accepted, scene, boundary);
    if (!boundary && made.elements.length === 0 && hasOrder(this.#accepted, made.order)) return;
    const { records, target } = this.#session;
    const isFirst = records.length === 0 && this.#unconfirmed === 0;
    const patch = { ...made, ...(history && { history }), ...(isFirst && { target }) };
    this.#accepted = applyDrawingPatch(this.#accepted, patch);
    this.#unconfirmed += 1;
    this.#notify(true);
    this.#calls = this.#calls.then(() => this.#store(patch));
  }

  async #store(patch: DrawingPatch): Promise<void> {
    if (this.#failure) return;
    try {
      await this.#call({ kind: 'append', seq: this.#session.seq + 1, patch });
      this.#unconfirmed -= 1;
      this.#notify(this.#unconfirmed > 0);
    } catch (error) {
      this.#failure = { error };
      this.#notify(false, error);
    }
  }

  /** Waits until the store has confirmed every change. */
  async flush(): Promise<void> {
    await this.#calls;
    if (this.#failure) throw this.#failure.error;
  }

  /** Has the store keep the scene as a whole, so that it opens without reading all changes again. */
  async checkpoint(): Promise<void> {
    await this.flush();
    await this.#call({ kind: 'checkpoint' });
  }

  /** After a failure: goes on from what the store really has, with the scene that is on the screen. */
  async retry(scene: DrawingScene): Promise<void> {
    this.assertOwner();
    await this.#calls;
    const { owner, id, target } = this.#session;
    this.#session = { ...(await callDrawingStore({ kind: 'read', owner, id }, this.#bridge)), target };
    this.#accepted = this.#session.scene;
    this.#failure = null;
    this.#unconfirmed = 0;
    this.append(scene, true);
    await this.checkpoint();
  }

  /** Notes how far the finished drawing has come on its way into the note. */
  async queue(queue: DrawingQueueEntry): Promise<void> {
    this.assertOwner();
    await this.flush();
    await this.#call({ kind: 'queue', queue });
  }

  async #call(request: SessionCall): Promise<void> {
    const { owner, id } = this.#session;
    this.#session = await callDrawingStore({ owner, id, ...request }, this.#bridge, this.#session);
  }
}

type SessionCall = DrawingSessionRequest extends infer Request
  ? Request extends unknown
    ? Omit<Request, 'owner' | 'id'>
    : never
  : never;

function hasOrder({ elements }: DrawingScene, order: readonly string[]): boolean {
  return elements.length === order.length && elements.every(({ id }, index) => id === order[index]);
}
