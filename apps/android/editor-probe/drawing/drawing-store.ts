/**
 * Keeps the sessions of drawings in files of the app. The app knows nothing of drawings: it stores texts under keys, and
 * adds lines to others. Every change is a line of its own, so a crash costs at most the one that was being written.
 */
import {
  advanceDrawingSession,
  type DrawingJournalEntry,
  type DrawingJournalSession,
  type DrawingReply,
  type DrawingRequest,
  type DrawingSessionRequest,
  type DrawingStoreBridge,
  drawingOwnerKey,
  validateDrawingRequest,
} from '@host-shared/drawing';
import { parseRecord } from '@/domain/unknown-value';
import { drawingDigest } from '@/editor/plugins/drawing/drawing-source';

/** What the app does for the store. */
export interface DrawingFiles {
  /** Null when nothing is stored under the key. */
  readonly get: (key: string) => Promise<string | null>;
  readonly put: (key: string, value: string) => Promise<unknown>;
  /** Answers once the line is kept. */
  readonly append: (key: string, line: string) => Promise<unknown>;
  readonly lines: (key: string) => Promise<readonly string[]>;
}

export function createDrawingSessionStore(files: DrawingFiles): DrawingStoreBridge {
  /** As the app holds them. A session is replaced here, never changed. */
  const sessions = new Map<string, DrawingJournalSession>();

  return async (request): Promise<DrawingReply> => {
    try {
      validateDrawingRequest(request);
      const folder = await drawingDigest(drawingOwnerKey(request.owner));
      const session = await answer(request, folder);
      const isAsked = request.kind === 'find' || request.kind === 'open' || request.kind === 'read';
      return {
        ok: true,
        seq: session?.seq ?? 0,
        // The whiteboard changes the elements that it is given.
        ...(isAsked && session && { session: structuredClone(session) }),
      };
    } catch (failure) {
      return { ok: false, error: failure instanceof Error ? failure.message : String(failure) };
    }
  };

  async function answer(request: DrawingRequest, folder: string): Promise<DrawingJournalSession | null> {
    if (request.kind === 'find') return findUnfinished(folder, request.source);
    if (request.kind === 'open') {
      return (await findUnfinished(folder, request.target.source)) ?? (await create(request, folder));
    }
    const session = await load(folder, request.id);
    if (drawingOwnerKey(session.owner) !== drawingOwnerKey(request.owner)) throw new Error('drawing_owner_changed');
    const entry = await entryOf(request, session, folder);
    if (entry) return keep(entry, session, folder);
    if (request.kind === 'checkpoint') await files.put(`${folder}/checkpoints/${session.id}`, JSON.stringify(session));
    return session;
  }

  async function findUnfinished(folder: string, source: string | null): Promise<DrawingJournalSession | null> {
    const id = await files.get(await slotOf(folder, source));
    const session = id ? await load(folder, id) : null;
    return session?.queue?.status === 'confirmed' ? null : session;
  }

  async function create(
    { owner, target, scene }: Extract<DrawingRequest, { kind: 'open' }>,
    folder: string,
  ): Promise<DrawingJournalSession> {
    const id = crypto.randomUUID();
    const session = { version: 1, id, owner, target, initial: scene, scene, records: [], seq: 0, queue: null } as const;
    await files.put(`${folder}/sessions/${id}`, JSON.stringify(session));
    await files.put(await slotOf(folder, target.source), id);
    return session;
  }

  async function load(folder: string, id: string): Promise<DrawingJournalSession> {
    const known = sessions.get(`${folder}/${id}`);
    if (known) return known;
    let session = (await readSession(`${folder}/checkpoints/${id}`)) ?? (await readSession(`${folder}/sessions/${id}`));
    if (!session) throw new Error('drawing_state_missing');
    for (const entry of await readJournal(`${folder}/journal/${id}`)) {
      if (entry.seq <= session.seq) continue;
      if (entry.seq !== session.seq + 1) throw new Error('drawing_journal_sequence');
      session = advanceDrawingSession(session, entry);
    }
    sessions.set(`${folder}/${id}`, session);
    return session;
  }

  async function readSession(key: string): Promise<DrawingJournalSession | undefined> {
    return parseRecord((await files.get(key)) ?? '') as DrawingJournalSession | undefined;
  }

  /** Reads the steps of a drawing. Lines that a crash cut off are left out: nobody was told that they are kept. */
  async function readJournal(key: string): Promise<DrawingJournalEntry[]> {
    const entries = (await files.lines(key)).map((line) => parseRecord(line) as DrawingJournalEntry | undefined);
    return entries.filter((entry) => entry !== undefined);
  }

  /** The line that a request adds to the journal; null when it adds none, or has done so before. */
  async function entryOf(
    request: DrawingSessionRequest,
    session: DrawingJournalSession,
    folder: string,
  ): Promise<DrawingJournalEntry | null> {
    if (request.kind === 'queue') {
      const { queue } = request;
      return isSame(queue, session.queue) ? null : { seq: session.seq + 1, queue };
    }
    if (request.kind !== 'append') return null;
    const { seq, patch } = request;
    if (seq <= session.seq) {
      const stored = (await readJournal(`${folder}/journal/${session.id}`)).find((entry) => entry.seq === seq);
      if (stored && 'patch' in stored && isSame(stored.patch, patch)) return null;
      throw new Error('drawing_step_conflict');
    }
    if (seq !== session.seq + 1) throw new Error('drawing_step_missing');
    return { seq, patch };
  }

  async function keep(
    entry: DrawingJournalEntry,
    session: DrawingJournalSession,
    folder: string,
  ): Promise<DrawingJournalSession> {
    const key = `${folder}/${session.id}`;
    // First, because a change that doesn't fit must not come into the journal.
    const next = advanceDrawingSession(session, entry);
    try {
      await files.append(`${folder}/journal/${session.id}`, JSON.stringify(entry));
    } catch (failure) {
      // The line may be kept nevertheless, so the next request reads what is really there.
      sessions.delete(key);
      throw failure;
    }
    sessions.set(key, next);
    return next;
  }
}

/** Where the id of the last session of a picture lies, or of the note's new drawing. */
async function slotOf(folder: string, source: string | null): Promise<string> {
  return `${folder}/owners/${await drawingDigest(source ?? 'new')}`;
}

function isSame(one: unknown, other: unknown): boolean {
  return JSON.stringify(one) === JSON.stringify(other);
}
