/**
 * Brings a finished drawing into the note: its picture is stored and read back, then the note shows it, and the session ends
 * once the note is durable. The journal keeps each step, so whoever tries again after a failure goes on from there.
 */
import type { DrawingQueueEntry, DrawingScene } from '@host-shared/drawing';
import { DrawingError, drawingError } from '@/text/images/drawing-error';
import { embedImageFile } from '@/text/images/embed-image-file';
import { imageStorageOf } from '../images/image-services';
import type { DrawingContext } from './drawing-context';
import { exportDrawingPng } from './drawing-engine';
import type { DrawingJournal } from './drawing-journal';
import { drawingDigest, fetchDrawingSource } from './drawing-source';
import { drawingAnchorOf, imagePositions, insertDrawingImage, setDrawingAnchor } from './drawing-anchor';

type StoredEntry = DrawingQueueEntry & { readonly source: string };

/** Ends once the note with the drawing is durable. `reduce` makes the picture of a large drawing smaller. */
export async function publishDrawing(
  context: DrawingContext,
  journal: DrawingJournal,
  scene: DrawingScene,
  reduce = false,
): Promise<void> {
  const { view } = context;
  /** Waits for the work, and throws if the note or the account is another one by then. */
  const current = async <Result>(work: Promise<Result>): Promise<Result> => {
    const result = await work;
    assertCurrent(context, journal);
    return result;
  };
  const step = async <Entry extends DrawingQueueEntry>(entry: Entry): Promise<Entry> => {
    await current(journal.queue(entry));
    return entry;
  };

  assertCurrent(context, journal);
  await current(journal.checkpoint());
  const prepared = await preparedEntry();
  const anchor = drawingAnchorOf(view.state);
  if (anchor) setDrawingAnchor(view, { ...anchor, pending: true });

  const stored = await storedEntry(prepared);
  await verify(stored);
  if (imagePositions(view, stored.source).length === 0) insertDrawingImage(view, stored.source, stored.id);
  const applied = await step({ ...stored, status: 'applied' });
  const note = await current(context.persist());
  if (!note.includes(applied.source)) throw drawingError('confirmNote');
  await journal.queue({ ...applied, status: 'confirmed' });

  /** The entry of an earlier try, if the drawing is still the same; otherwise a new one. */
  async function preparedEntry(): Promise<DrawingQueueEntry> {
    const before = journal.session.queue;
    const sceneHash = await current(drawingDigest(JSON.stringify(scene)));
    if (before && before.status !== 'confirmed' && before.sceneHash === sceneHash) return before;
    const png = await current(exportDrawingPng(scene, reduce));
    const bytes = new Uint8Array(await current(png.arrayBuffer()));
    if (before?.source) replaceLater(before.source);
    if (!drawingAnchorOf(view.state)) throw drawingError('chooseAnchor', 'choose-anchor');
    return step({ id: crypto.randomUUID(), sceneHash, png: Array.from(bytes), status: 'prepared' });
  }

  async function storedEntry(entry: DrawingQueueEntry): Promise<StoredEntry> {
    if (entry.source) return { ...entry, source: entry.source };
    const file = new File([Uint8Array.from(entry.png)], `dibujo-${entry.id}.png`, { type: 'image/png' });
    return step({ ...entry, source: await current(store(context, file)) });
  }

  /** Throws unless the stored file is the picture. The next try stores it anew then. */
  async function verify(entry: StoredEntry): Promise<void> {
    const fault = await current(faultOfFile(context, entry));
    if (!fault) return;
    replaceLater(entry.source);
    const { source: _source, ...unstored } = entry;
    await journal.queue({ ...unstored, status: 'prepared' });
    throw fault;
  }

  /** A picture that an earlier try brought into the note gives its place to the next one. */
  function replaceLater(source: string): void {
    const [pos, ...copies] = imagePositions(view, source);
    if (pos !== undefined && copies.length === 0) setDrawingAnchor(view, { pos, source, missing: false });
  }
}

function assertCurrent({ isCurrent, view }: DrawingContext, journal: DrawingJournal): void {
  journal.assertOwner();
  if (!isCurrent() || !view.editable) throw drawingError('noteChanged');
}

async function store({ upload, view }: DrawingContext, file: File): Promise<string> {
  if (upload) return upload(file);
  const storage = imageStorageOf(view);
  if (!storage) throw drawingError('storageNotReady');
  return embedImageFile(file, storage, { inlineFallback: false });
}

/** Null for a file that is the picture, byte for byte. Throws when that can't be found out now. */
async function faultOfFile(context: DrawingContext, { source, png }: StoredEntry): Promise<DrawingError | null> {
  try {
    const bytes = await fetchDrawingSource(context, source);
    const isSame = (await drawingDigest(bytes)) === (await drawingDigest(Uint8Array.from(png)));
    return isSame ? null : drawingError('verifyFile');
  } catch (failure) {
    if (failure instanceof DrawingError) return failure;
    throw failure;
  }
}
