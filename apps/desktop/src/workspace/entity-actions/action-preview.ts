/**
 * The one line that tells a person what an action will do, before they accept it, and whether that line says enough to accept it.
 * It is in Spanish in every language of the interface, as the titles of the actions are.
 */
import type { ActionDefinition } from '@quenvarlis/action-registry';
import { hasRightToLeftText, withoutDirectionMarks } from '@/domain/text-direction';
import { isRecord, nonEmptyTextOr, textOrNull, textsOf, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { wholeCharacters } from '@/domain/whole-characters';

export interface ActionPreview {
  readonly summary: string;
  /** Whether the person may accept the action. */
  readonly sufficient: boolean;
}

/** What people call the things that the input names by their ids, as far as it is known. */
export interface ActionNames {
  readonly entity?: string | null;
  readonly folder?: string | null;
  /** The tag that stays when two become one. */
  readonly into?: string | null;
  readonly sources?: readonly string[];
  /** What changes, one text for each setting. */
  readonly changes?: readonly string[];
}

type Action = Pick<ActionDefinition, 'id' | 'title' | 'domain' | 'verb' | 'risk'>;

export function presentRegistryAction(action: Action, input: UnknownRecord, names: ActionNames = {}): ActionPreview {
  switch (action.id) {
    case 'notes.combine':
      return combination(input, names);
    case 'tags.merge':
      return tagMerge(input, names);
    case 'preferences.set_appearance': {
      const { changes = [] } = names;
      const summary = joined([action.title, changes.join(', ') || 'sin cambios']);
      return { summary, sufficient: changes.length > 0 };
    }
    default:
      return anyAction(action, input, names);
  }
}

const MOST_SOURCES = 30;

function combination(input: UnknownRecord, { folder, sources = [] }: ActionNames): ActionPreview {
  const title = trimmedText(input['title']);
  const rest = sources.length - MOST_SOURCES;
  const order = sources.slice(0, MOST_SOURCES).map((source, index) => `${index + 1}. ${quoted(source, 60)}`);
  return {
    summary: joined([
      `Combinar ${sources.length} notas`,
      title && `en la nota nueva ${quoted(title)}`,
      folder ? `en la carpeta ${quoted(folder)}` : null,
      order.length > 0 && `fuentes en orden: ${order.join(', ')}${rest > 0 ? ` +${rest}` : ''}`,
      'copia literal, las notas fuente no se tocan',
    ]),
    sufficient: sources.length >= 2 && title !== '',
  };
}

function tagMerge({ sourceId, targetId }: UnknownRecord, { entity, into }: ActionNames): ActionPreview {
  const source = entity ? quoted(entity) : plain(nonEmptyTextOr(sourceId, '?'));
  const target = into ? quoted(into) : plain(nonEmptyTextOr(targetId, '?'));
  return {
    summary: joined([
      `Fusionar la etiqueta ${source} en ${target}`,
      'la primera desaparece y sus notas, tareas y tarjetas quedan con la segunda',
    ]),
    sufficient: Boolean(entity && into) && sourceId !== targetId,
  };
}

function anyAction(action: Action, input: UnknownRecord, names: ActionNames): ActionPreview {
  const { title, domain, verb } = action;
  const { entity, folder, sources = [] } = names;
  const { count, isBulk } = listed(action, input);
  const isDestructive =
    action.risk === 'destructive' || ['archive', 'trash', 'remove'].includes(verb) || verb.includes('delete');
  const subject =
    entity && short(entity)
      ? quoted(entity)
      : (firstText(input, SUBJECTS) ?? (isDestructive ? whatIsNamed(input) : null));
  const showsSources = action.id === 'notes.link_notes' && sources.length > 0;
  const told = [entity && 'id', folder && 'folderId', showsSources && 'targetIds'];
  const fields = changedFields(input).filter((field) => !told.includes(field));
  const detail = detailOf(action, input);

  const summary = joined([
    title,
    domain && `módulo ${domain}`,
    count > 0 && (isBulk || subject === null) ? `${count} ${domain}` : subject,
    folder ? `a la carpeta ${quoted(folder)}` : input['folderId'] === null && 'a la raíz',
    fields.length > 0 && `campos: ${fields.join(', ')}`,
    showsSources && `enlaces a ${sources.map((source) => quoted(source, 60)).join(', ')}`,
    lookChange('portada', input['cover']),
    lookChange('icono', input['icon']),
    detail,
    isDestructive && !isBulk && `acción: ${verb}`,
  ]);
  const replacesText = isTextReplaced(action, input);
  const sufficient =
    !(isBulk || replacesText || isDestructive) ||
    (isBulk && count > 0) ||
    (replacesText && (detail !== null || subject !== null)) ||
    (isDestructive && (subject !== null || count > 0));
  return { summary, sufficient };
}

const SUBJECTS = [
  'title',
  'name',
  'word',
  'id',
  'cardId',
  'chatId',
  'document_id',
  'folderId',
  'projectId',
  'flowId',
  'summary',
  'label',
  'url',
  'body',
] as const;

/** For what is gone afterwards: every id in the input, or else how long its lists are. */
function whatIsNamed(input: UnknownRecord): string | null {
  const ids = Object.keys(input).filter((name) => /(?:_id|Id)$/.test(name) && name !== 'request_id');
  const named = ids.map((name) => trimmedText(input[name])).filter(Boolean);
  if (named.length > 0) return named.map((id) => plain(id)).join(', ');
  const lists = Object.entries(input).flatMap(([name, list]) => (Array.isArray(list) ? `${list.length} ${name}` : []));
  return lists.join(', ') || null;
}

const LISTS = ['ids', 'items', 'orderedIds', 'chatIds', 'messages'];

function listed({ id, verb }: Action, input: UnknownRecord): { readonly count: number; readonly isBulk: boolean } {
  const items = Array.isArray(input['items']) ? input['items'].length : 0;
  const [ids = 0, ordered = 0, chats = 0] = [input['ids'], input['orderedIds'], input['chatIds']].map(
    (list) => textsOf(list).filter(Boolean).length,
  );
  const isNamedBulk = verb.includes('bulk') || id.includes('bulk');
  return {
    count: ids || items || ordered || chats,
    isBulk: isNamedBulk || items > 0 || Math.max(ids, ordered, chats) > 1,
  };
}

function isTextReplaced({ id, verb }: Action, input: UnknownRecord): boolean {
  const { content, messages, patch } = input;
  if (verb === 'save' && Array.isArray(messages)) return true;
  if (nonEmptyTextOr(content, '')) return verb === 'update' || verb === 'create' || id.endsWith('.update');
  return isRecord(patch) && ('note' in patch || 'body' in patch);
}

function changedFields({ patch, items, ...input }: UnknownRecord): readonly string[] {
  const named = (records: readonly UnknownRecord[]) =>
    [...new Set(records.flatMap(Object.keys))].filter((name) => name !== 'request_id').slice(0, 6);
  if (isRecord(patch)) return named([patch]);
  if (Array.isArray(items)) {
    return named(items.filter(isRecord).map((item) => (isRecord(item['patch']) ? item['patch'] : item)));
  }
  return named([input]).filter((name) => !LISTS.includes(name));
}

function detailOf({ id }: Action, input: UnknownRecord): string | null {
  const { content, messages } = input;
  if (id === 'notes.insert_image') return imageDetail(input);
  if (id === 'note_transcriptions.rename_speaker') {
    return `${quoted(trimmedText(input['speaker']))} → ${quoted(trimmedText(input['name']))}`;
  }
  const before = firstText(input, ['before', 'previous'], 40);
  const after = firstText(input, ['after', 'next'], 40);
  if (before !== null && after !== null) return `antes=${before} → después=${after}`;
  if (typeof content === 'string' && content !== '') return `reemplazo completo · ${content.length} caracteres`;
  return Array.isArray(messages) ? `reemplazo de hilo · ${messages.length} mensaje(s)` : null;
}

function imageDetail({ source, alt }: UnknownRecord): string | null {
  if (!isRecord(source)) return null;
  const description = trimmedText(alt);
  const image = description ? `imagen ${quoted(description, 60)}` : 'imagen';
  const { kind, url } = source;
  if (kind === 'attachment') return `${image} desde adjunto del chat`;
  const address = textOrNull(url) ?? '';
  return URL.canParse(address) ? `${image} desde ${new URL(address).hostname}` : image;
}

function lookChange(what: string, value: unknown): string | null {
  if (value === null) return `quita ${what}`;
  return typeof value === 'string' ? `${what}: ${plain(value, 60)}` : null;
}

function firstText(input: UnknownRecord, names: readonly string[], most?: number): string | null {
  const text = names.map((name) => trimmedText(input[name])).find(Boolean);
  return (text && plain(text, most)) || null;
}

function joined(parts: readonly (string | false | null | undefined)[]): string {
  return parts.filter(Boolean).join(SEPARATOR);
}

// Names come from anybody, so none of them may look like another part of the line, or turn it around

const SEPARATOR = ' · ';

function quoted(text: string, most?: number): string {
  return `«${short(text, most)}»`;
}

/** Without quotes, unless the text could pass for more than one part. */
function plain(text: string, most?: number): string {
  return text.includes(SEPARATOR.trim()) ? quoted(text, most) : short(text, most);
}

function short(text: string, most = 80): string {
  const line = withoutDirectionMarks(text)
    .replace(/[«»]/g, '')
    .replace(/[\s\p{Cc}]+/gu, ' ')
    .trim();
  const cut = line.length <= most ? line : `${wholeCharacters(line.slice(0, most - 1))}…`;
  // The signs and numbers around it stay where they are.
  return hasRightToLeftText(cut) ? `\u2068${cut}\u2069` : cut;
}
