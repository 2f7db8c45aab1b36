/** What is kept of a desktop block while its note is open on the phone. It is stored with the editor's document. */
import { commonEdges } from '@/domain/text-compare/common-edges';
import { markerOf } from '@/domain/phone-markers';
import { fieldsOf, isRecord } from '@/domain/unknown-value';

export interface ProtectedBlockSource {
  readonly id: string;
  /** The block as it stood in the note. */
  readonly raw: string;
  readonly kind: string;
  /** Shown as a card that can't be edited. */
  readonly protected: boolean;
  /** Text stands in the line right below the block. */
  readonly isFollowed?: boolean;
  /** The text that the editor has for the block while nobody changes it. */
  canonical?: string;
  /** The same as the editor's nodes, in JSON. Known from the first compaction on. */
  signature?: string;
}

/**
 * A source as it is stored. A transcript is as long as a note, and the whole note is stored after each pause in typing, so
 * what `raw` or the document beside it say already is left out.
 */
export interface StoredBlockSource extends ProtectedBlockSource {
  readonly signatureEdit?: SignatureEdit;
}

/** Makes the signature of what the document holds in the block's place: all between its first and last letters is `text`. */
interface SignatureEdit {
  readonly start: number;
  readonly end: number;
  readonly text: string;
}

/** `current` is what the document holds in the block's place. */
export function sourceToStore(source: ProtectedBlockSource, current: string | undefined): StoredBlockSource {
  const { canonical, signature, ...stored } = source;
  return {
    ...stored,
    ...(canonical !== source.raw.trim() && { canonical }),
    ...(signature && current ? { signatureEdit: editOf(current, signature) } : { signature }),
  };
}

function editOf(current: string, signature: string): SignatureEdit {
  const { start, end } = commonEdges(current, signature);
  return { start, end, text: signature.slice(start, signature.length - end) };
}

/** The sources in a stored editor document; nothing when it has no list of them. */
export function storedSources(editorDocument: unknown): ProtectedBlockSource[] | undefined {
  const { androidBlockSources: stored, document } = fieldsOf(editorDocument);
  if (!Array.isArray(stored)) return undefined;
  const signatureOf = regionSignatures(document);
  return stored.filter(isSource).map(({ signatureEdit, ...source }) => {
    if (!signatureEdit) return source;
    const { start, end, text } = signatureEdit;
    const current = signatureOf(source.id) ?? '';
    return { ...source, signature: current.slice(0, start) + text + current.slice(current.length - end) };
  });
}

function isSource(value: unknown): value is StoredBlockSource {
  const isText = (field: unknown) => typeof field === 'string';
  if (!isRecord(value) || typeof value['protected'] !== 'boolean') return false;
  const optional = [value['canonical'], value['signature']].filter((field) => field !== undefined);
  return [value['id'], value['raw'], value['kind'], ...optional].every(isText);
}

/**
 * What a document holds between the markers of a block. The document is JSON with its blocks in `content`; nothing is read of
 * it before the first question.
 */
export function regionSignatures(document: unknown): (id: string) => string | undefined {
  const { content } = fieldsOf(document);
  const nodes: readonly unknown[] = Array.isArray(content) ? content : [];
  let places: Map<unknown, number> | undefined;
  return (id) => {
    places ??= new Map(nodes.map((node, index) => [fieldsOf(fieldsOf(node)['attrs'])['value'], index]));
    const start = places.get(markerOf('source-start', id));
    const end = places.get(markerOf('source-end', id));
    if (start === undefined || end === undefined || end <= start + 1) return undefined;
    return JSON.stringify(nodes.slice(start + 1, end));
  };
}
