/** Reads what the editor page and the phone's screen send into known shapes. Anything else is a fault of the sender. */
import { HttpError } from './http';
import type { Append, Compaction, DeliveryReports } from './note-store';

/**
 * The entries of `steps` are passed on unchecked; only the list itself is certain here.
 */
export function readAppend(message: string, documentId: string): Append {
  const { payload } = readEnvelope(message, 'append', documentId);
  return {
    generation: readText(payload, 'generation'),
    txSeq: readNumber(payload, 'txSeq'),
    steps: readList(payload, 'steps'),
    ...readReports(payload),
  };
}

/**
 * The number of the request stands in the envelope, beside the payload and not in it. The page's
 * bridge reads it from there too, to name the request in a receipt of failure.
 */
export function readCompaction(message: string, documentId: string): { requestId: number; compaction: Compaction } {
  const { envelope, payload } = readEnvelope(message, 'compact', documentId);
  const compaction = {
    generation: readText(payload, 'generation'),
    throughSeq: readNumber(payload, 'throughSeq'),
    arms: typeof payload['arm'] === 'boolean',
    title: readText(payload, 'title'),
    body: readText(payload, 'body'),
    editorDocumentJson: readText(payload, 'editorDocumentJson'),
    ...readReports(payload),
  };
  // Called only for its failure: a document that is not JSON is refused with 400 before the caller
  // gets anything. The result is dropped, and the compaction keeps the text as it was sent.
  parse(compaction.editorDocumentJson);
  return { requestId: readNumber(envelope, 'requestId'), compaction };
}

/** What the page asks of the app for its drawings. */
export type DrawingCall =
  | { readonly op: 'owner' }
  | { readonly op: 'get' | 'lines'; readonly key: string }
  | { readonly op: 'put'; readonly key: string; readonly value: string }
  | { readonly op: 'append'; readonly key: string; readonly line: string }
  | { readonly op: 'upload'; readonly name: string; readonly data: string };

/**
 * Fields are read only once the operation is known, so each one demands just what it needs, and
 * fields it doesn't know are left out of the result.
 */
export function readDrawingCall(message: string): DrawingCall {
  const fields = readObject(parse(message));
  const text = (name: string) => readText(fields, name);
  const op = text('op');
  switch (op) {
    case 'owner':
      return { op };
    case 'get':
    case 'lines':
      return { op, key: text('key') };
    case 'put':
      return { op, key: text('key'), value: text('value') };
    case 'append':
      return { op, key: text('key'), line: text('line') };
    case 'upload':
      // The drawing files join this name to their folder as it stands, whereas keys are digested
      // first. So neither a slash nor a second dot may pass: `map-1.png` does, `../map.png` does
      // not.
      if (!/^[\w-]+\.png$/.test(text('name'))) throw new HttpError(400, 'This is no name of a picture.');
      return { op, name: text('name'), data: text('data') };
    default:
      throw new HttpError(400, `Drawings know no "${op}".`);
  }
}

/** What can be made to go wrong, from tests and by hand. */
export interface Faults {
  readonly appendsRefused: boolean;
  /** Stored, but the connection breaks before the answer. */
  readonly appendsCutOff: boolean;
  /** Stored, but answered only after so many milliseconds. */
  readonly appendsDelayed: number;
  /** Compactions are stored, but their receipts never arrive. */
  readonly receiptsMissing: boolean;
  /** Compactions are refused with this code, unless it is empty. */
  readonly receiptsRefused: string;
  readonly recoveryMissing: boolean;
  /** Nothing of a drawing is stored. */
  readonly drawingsRefused: boolean;
}

export const NO_FAULTS: Faults = {
  appendsRefused: false,
  appendsCutOff: false,
  appendsDelayed: 0,
  receiptsMissing: false,
  receiptsRefused: '',
  recoveryMissing: false,
  drawingsRefused: false,
};

/**
 * A flag counts only if it is exactly `true`, and may be left out. The delay and the code of
 * refusal have to be there: an empty object is refused with 400.
 */
export function readFaults(message: string): Faults {
  const fields = readObject(parse(message));
  return {
    appendsRefused: fields['appendsRefused'] === true,
    appendsCutOff: fields['appendsCutOff'] === true,
    appendsDelayed: readNumber(fields, 'appendsDelayed'),
    receiptsMissing: fields['receiptsMissing'] === true,
    receiptsRefused: readText(fields, 'receiptsRefused'),
    recoveryMissing: fields['recoveryMissing'] === true,
    drawingsRefused: fields['drawingsRefused'] === true,
  };
}

/**
 * Values stay unknown, so that each has to go through one of the readers below before it gets a
 * type.
 */
type Fields = Readonly<Record<string, unknown>>;

function readEnvelope(message: string, kind: string, documentId: string): { envelope: Fields; payload: Fields } {
  const envelope = readObject(parse(message));
  const expected = { version: 1, kind, documentId };
  // Compared strictly and in this order, so the answer names the first field that differs: a
  // version sent as the text "1" fails before the kind is looked at.
  for (const [name, value] of Object.entries(expected)) {
    if (envelope[name] !== value) throw new HttpError(400, `"${name}" must be ${JSON.stringify(value)}.`);
  }
  return { envelope, payload: readObject(envelope['payload']) };
}

/**
 * Either list may be missing and then counts as empty, but one that is there must be a list, so
 * null is refused. Entries become texts: 7 turns into "7".
 */
function readReports(payload: Fields): DeliveryReports {
  const ids = (name: string) => (name in payload ? readList(payload, name).map(String) : []);
  return { deliveries: ids('deliveries'), undeliveries: ids('undeliveries') };
}

/**
 * Turns the parser's error into a 400, so that a broken message counts as the sender's fault. A
 * bare `null` or number passes here and is left to readObject.
 */
function parse(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch {
    throw new HttpError(400, 'This is not JSON.');
  }
}

function readObject(value: unknown): Fields {
  // Lists are objects too and pass, copied with their positions as names. They fail later, at the
  // first named field that is required.
  if (typeof value === 'object' && value !== null) return { ...value };
  throw new HttpError(400, 'An object is missing.');
}

/**
 * An empty text is accepted; only a missing field or another type is refused.
 */
function readText(fields: Fields, name: string): string {
  const value = fields[name];
  if (typeof value === 'string') return value;
  throw new HttpError(400, `"${name}" must be a text.`);
}

function readNumber(fields: Fields, name: string): number {
  const value = fields[name];
  // Accepts 0 up to 2^53 - 1, beyond which neighbouring whole numbers can no longer be told apart.
  // So 1.5, -1 and the text "3" are all refused.
  if (typeof value === 'number' && Number.isSafeInteger(value) && value >= 0) return value;
  throw new HttpError(400, `"${name}" must be a whole number.`);
}

function readList(fields: Fields, name: string): readonly unknown[] {
  const value = fields[name];
  if (Array.isArray(value)) return value;
  throw new HttpError(400, `"${name}" must be a list.`);
}
