/**
 * What is kept of a drawing while it is drawn, and the rules of every store that keeps it: a session holds the scene at its
 * start and each change since, as a patch. A scene is never changed in place, so scenes share all elements that are the same.
 */

/** An element as the whiteboard makes it; these are the fields that are read here. All others are kept as they come. */
export interface DrawingElement {
  readonly id: string;
  readonly type: string;
  /** Rises with every change. */
  readonly version: number;
  readonly versionNonce: number;
  readonly isDeleted: boolean;
  readonly locked: boolean;
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly strokeColor: string;
  readonly strokeWidth: number;
  /** Of strokes, lines and arrows. */
  readonly points?: readonly DrawingPoint[];
  /** Of strokes. */
  readonly pressures?: readonly number[];
  readonly text?: string;
  readonly fontFamily?: number;
  readonly fileId?: string | null;
  readonly link?: string | null;
}

export type DrawingPoint = readonly [x: number, y: number];

export interface DrawingFile {
  readonly id: string;
  readonly mimeType: string;
  readonly dataURL: string;
  /** Milliseconds since the epoch. */
  readonly created: number;
}

export interface DrawingScene {
  /** In drawing order. Deleted ones keep their place. */
  readonly elements: readonly DrawingElement[];
  /** A CSS colour. */
  readonly background: string;
  /** By their ids; only where the scene holds a picture. */
  readonly files?: Readonly<Record<string, DrawingFile>>;
}

export interface DrawingOwner {
  readonly accountId: string;
  readonly kind: 'document' | 'task' | 'flow_card';
  readonly id: string;
  readonly panelId: string;
}

/** Where the drawing goes in its note, as of the moment in which the whiteboard was opened. */
export interface DrawingTarget {
  readonly pos: number;
  /** The address of the picture that is drawn on; null for a new drawing. */
  readonly source: string | null;
  /** The digest of the note's document. */
  readonly document: string;
  /** What it goes below, with a little of the text around; null at the note's start. Sessions of earlier versions lack it. */
  readonly line?: DrawingLine | null;
}

interface DrawingLine {
  readonly quote: string;
  readonly prefix: string;
  readonly suffix: string;
  /** Where the quote began in the note's text. */
  readonly hint: number;
}

/** One change of a scene. */
export interface DrawingPatch {
  /** New and changed ones. A stroke that only grew comes without its points and pressures. */
  readonly elements: readonly DrawingElement[];
  /** What such strokes grew by, by their ids. */
  readonly segments: Readonly<Record<string, DrawingSegment>>;
  /** The ids of all elements, in drawing order. */
  readonly order: readonly string[];
  readonly background: string;
  /** Whether a step of the person ends here, such as a stroke. */
  readonly boundary: boolean;
  readonly history?: 'undo' | 'redo';
  /** Of the first one: who only looked at the whiteboard before may have done so elsewhere in the note. */
  readonly target?: DrawingTarget;
}

interface DrawingSegment {
  /** How many points the stroke had. */
  readonly from: number;
  readonly points: readonly DrawingPoint[];
  readonly pressures: readonly number[];
}

/** How far the finished drawing has come on its way into the note. */
export interface DrawingQueueEntry {
  /** Part of the file's name and of the picture's title. */
  readonly id: string;
  /** The digest of the scene that the picture shows. */
  readonly sceneHash: string;
  readonly png: readonly number[];
  readonly status: 'prepared' | 'applied' | 'confirmed';
  /** The address of the stored picture, once it is known. */
  readonly source?: string;
}

export interface DrawingJournalSession {
  readonly version: 1;
  readonly id: string;
  readonly owner: DrawingOwner;
  readonly target: DrawingTarget;
  readonly initial: DrawingScene;
  readonly scene: DrawingScene;
  /** All changes since the initial scene. */
  readonly records: readonly DrawingPatch[];
  /** The number of the last line in the journal; 0 for none. */
  readonly seq: number;
  readonly queue: DrawingQueueEntry | null;
}

/** One line of a session's journal. */
export type DrawingJournalEntry = { readonly seq: number } & (
  | { readonly patch: DrawingPatch }
  | { readonly queue: DrawingQueueEntry }
);

export type DrawingRequest =
  | { readonly kind: 'find'; readonly owner: DrawingOwner; readonly source: string | null }
  | {
      readonly kind: 'open';
      readonly owner: DrawingOwner;
      readonly target: DrawingTarget;
      readonly scene: DrawingScene;
    }
  | DrawingSessionRequest;

/** A request about a session that is known. */
export type DrawingSessionRequest = { readonly owner: DrawingOwner; readonly id: string } & (
  | { readonly kind: 'read' | 'checkpoint' }
  | { readonly kind: 'append'; readonly seq: number; readonly patch: DrawingPatch }
  | { readonly kind: 'queue'; readonly queue: DrawingQueueEntry }
);

export type DrawingReply =
  | { readonly ok: true; readonly seq: number; readonly session?: DrawingJournalSession }
  | { readonly ok: false; readonly error: string };

export type DrawingStoreBridge = (request: DrawingRequest) => Promise<DrawingReply>;

const REQUEST_KINDS: readonly unknown[] = ['find', 'open', 'read', 'append', 'checkpoint', 'queue'];
const OWNER_KINDS: readonly unknown[] = ['document', 'task', 'flow_card'];
const MAX_OWNER_TEXT = 2048;
const MAX_REQUEST_LENGTH = 4 * 32 * 1024 * 1024;

/** Throws on a request that no store may take. */
export function validateDrawingRequest(request: unknown): void {
  const { kind, owner, id } = recordOf(request);
  if (!REQUEST_KINDS.includes(kind)) throw new Error('Solicitud de dibujo inválida');
  if (!isOwner(recordOf(owner))) throw new Error('No se pudo comprobar el dueño del dibujo');
  const needsSession = kind !== 'find' && kind !== 'open';
  if (needsSession && !(typeof id === 'string' && /^[a-z\d-]{1,80}$/i.test(id))) {
    throw new Error('Sesión de dibujo inválida');
  }
  if (JSON.stringify(request).length > MAX_REQUEST_LENGTH) {
    throw new Error('El dibujo supera el espacio disponible para conservarlo');
  }
}

function isOwner({ kind, accountId, id, panelId }: Readonly<Record<string, unknown>>): boolean {
  const isName = (name: unknown) => typeof name === 'string' && name !== '' && name.length <= MAX_OWNER_TEXT;
  return OWNER_KINDS.includes(kind) && [accountId, id, panelId].every(isName);
}

function recordOf(value: unknown): Readonly<Record<string, unknown>> {
  return typeof value === 'object' && value !== null ? { ...value } : {};
}

/** Names whose drawing it is, whatever panel shows it. */
export function drawingOwnerKey({ accountId, kind, id }: DrawingOwner): string {
  return JSON.stringify([accountId, kind, id]);
}

/** What changed from one scene to the next, as a copy: the whiteboard may go on changing the next one. */
export function makeDrawingPatch(accepted: DrawingScene, next: DrawingScene, boundary: boolean): DrawingPatch {
  const known = elementsById(accepted);
  const elements: DrawingElement[] = [];
  const segments: [string, DrawingSegment][] = [];
  for (const element of next.elements) {
    const twin = known.get(element.id);
    if (twin && !hasChanged(twin, element)) continue;
    const segment = twin && growthOf(twin, element);
    if (segment) segments.push([element.id, segment]);
    elements.push(segment ? withoutPoints(element) : element);
  }
  return structuredClone({
    elements,
    segments: Object.fromEntries(segments),
    order: next.elements.map(({ id }) => id),
    background: next.background,
    boundary,
  });
}

function elementsById({ elements }: DrawingScene): Map<string, DrawingElement> {
  return new Map(elements.map((element) => [element.id, element]));
}

function hasChanged(twin: DrawingElement, element: DrawingElement): boolean {
  return (
    twin.version !== element.version ||
    twin.isDeleted !== element.isDeleted ||
    twin.points?.length !== element.points?.length
  );
}

/** The points that a stroke has gained; null if its earlier ones differ. */
function growthOf(twin: DrawingElement, { type, points = [], pressures = [] }: DrawingElement): DrawingSegment | null {
  const before = twin.points ?? [];
  if (type !== 'freedraw' || before.length === 0 || points.length <= before.length) return null;
  const isSame = before.every(([x, y], index) => points[index]?.[0] === x && points[index]?.[1] === y);
  if (!isSame) return null;
  const from = before.length;
  return { from, points: points.slice(from), pressures: pressures.slice(twin.pressures?.length ?? 0) };
}

function withoutPoints(element: DrawingElement): DrawingElement {
  const { points: _points, pressures: _pressures, ...rest } = element;
  return rest;
}

/** The scene after a change. It shares every element that the change left alone. */
export function applyDrawingPatch(scene: DrawingScene, patch: DrawingPatch): DrawingScene {
  const known = elementsById(scene);
  for (const element of patch.elements) {
    const segment = Object.hasOwn(patch.segments, element.id) ? patch.segments[element.id] : undefined;
    known.set(element.id, segment ? grown(known.get(element.id), element, segment) : element);
  }
  const elements = patch.order.map((id) => {
    const element = known.get(id);
    if (!element) throw new Error('Falta un objeto del dibujo');
    return element;
  });
  return { elements, background: patch.background, ...(scene.files && { files: scene.files }) };
}

function grown(twin: DrawingElement | undefined, element: DrawingElement, segment: DrawingSegment): DrawingElement {
  const before = twin?.points;
  if (before?.length !== segment.from) throw new Error('El diario de trazos está incompleto');
  return {
    ...element,
    points: [...before, ...segment.points],
    pressures: [...(twin?.pressures ?? []), ...segment.pressures],
  };
}

export function advanceDrawingSession(
  session: DrawingJournalSession,
  entry: DrawingJournalEntry,
): DrawingJournalSession {
  const { seq } = entry;
  if ('queue' in entry) return { ...session, seq, queue: entry.queue };
  const { patch } = entry;
  return { ...session, seq, scene: applyDrawingPatch(session.scene, patch), records: [...session.records, patch] };
}
