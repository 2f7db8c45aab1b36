/** The one line that tells a person what an action will do, before they accept it, and whether that line says enough to accept it. */
import type { ActionDefinition } from '@quenvarlis/action-registry';
import { hasRightToLeftText, withoutDirectionMarks, withShownMarks } from '@/domain/text-direction';
import { isRecord, nonEmptyTextOr, textOrNull, textsOf, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { wholeCharacters } from '@/domain/whole-characters';
import { addDictionaryParts } from '@/foundation/i18n/dictionaries';
import { translateNow } from '@/workspace/translate';
import { actionPreviewTexts } from './action-preview-texts';

// Runs once on import, before a preview can be asked for, since the phrases below are looked up by
// keys from these texts.
addDictionaryParts({ actionPreview: actionPreviewTexts });

export interface ActionPreview {
  readonly summary: string;
  /** Whether the person may accept the action. */
  readonly sufficient: boolean;
}

/** What people call the things that the input names by their ids, as far as it is known. */
export interface ActionNames {
  /**
   * When this is null or absent, the line falls back to what the input itself holds, such as a
   * title or an id.
   */
  readonly entity?: string | null;
  readonly folder?: string | null;
  /** The tag that stays when two become one. */
  readonly into?: string | null;
  /**
   * For a combination these are the notes in their new order; for linking notes, the ones that are
   * linked to.
   */
  readonly sources?: readonly string[];
  /** The fields of a flow that are meant, with their new values. */
  readonly fields?: readonly string[];
  /** What changes, one text for each setting. */
  readonly changes?: readonly string[];
}

type Action = Pick<ActionDefinition, 'id' | 'title' | 'domain' | 'verb' | 'risk'>;

/**
 * Three actions have a wording of their own. For the others the line is worked out from the verb,
 * the risk and the fields of the input, so an action nobody has thought of here still gets a
 * preview.
 */
export function presentRegistryAction(action: Action, input: UnknownRecord, names: ActionNames = {}): ActionPreview {
  switch (action.id) {
    case 'notes.combine':
      return combination(input, names);
    case 'tags.merge':
      return tagMerge(input, names);
    case 'preferences.set_appearance': {
      // The changes come from the names and not from the input. Without them the line says that
      // nothing changes, and the action can't be accepted.
      const { changes = [] } = names;
      const summary = joined([actionTitle(action), changes.join(', ') || translateNow('actionPreview.unchanged')]);
      return { summary, sufficient: changes.length > 0 };
    }
    default:
      return anyAction(action, input, names);
  }
}

const MOST_SOURCES = 30;

function combination(input: UnknownRecord, { folder, sources = [] }: ActionNames): ActionPreview {
  const title = trimmedText(input['title']);
  // Zero or less while the list fits. With 32 sources, 30 are written out and “ +2” follows, while
  // the count at the start of the line still says 32.
  const rest = sources.length - MOST_SOURCES;
  const order = sources.slice(0, MOST_SOURCES).map((source, index) => `${index + 1}. ${quoted(source, 60)}`);
  // One note alone is no combination, so two sources and a title that isn't blank are needed. A
  // missing folder doesn't stand in the way.
  return {
    summary: joined([
      translateNow('actionPreview.combine', { count: sources.length }),
      title && translateNow('actionPreview.combine.into', { title: quoted(title) }),
      folder ? translateNow('actionPreview.combine.folder', { folder: quoted(folder) }) : null,
      order.length > 0 &&
        translateNow('actionPreview.combine.order', { sources: order.join(', ') + (rest > 0 ? ` +${rest}` : '') }),
      translateNow('actionPreview.combine.copy'),
    ]),
    sufficient: sources.length >= 2 && title !== '',
  };
}

function tagMerge({ sourceId, targetId }: UnknownRecord, { entity, into }: ActionNames): ActionPreview {
  // A known name stands in quotes, a bare id goes without them, and a question mark stands for
  // neither.
  const source = entity ? quoted(entity) : plain(nonEmptyTextOr(sourceId, '?'));
  const target = into ? quoted(into) : plain(nonEmptyTextOr(targetId, '?'));
  // Falling back to an id is enough to show the line but not to accept it: both names must be
  // known. Two equal ids are refused as well, as a tag can't be merged into itself.
  return {
    summary: joined([
      translateNow('actionPreview.merge', { source, target }),
      translateNow('actionPreview.merge.effect'),
    ]),
    sufficient: Boolean(entity && into) && sourceId !== targetId,
  };
}

function anyAction(action: Action, input: UnknownRecord, names: ActionNames): ActionPreview {
  const { domain, verb } = action;
  const { entity, folder, sources = [] } = names;
  const { count, isBulk } = listed(action, input);
  // The verb counts beside the risk, so an action that archives is held to the stricter rule below
  // even when its risk is rated lower. A verb only has to contain “delete”.
  const isDestructive =
    action.risk === 'destructive' || ['archive', 'trash', 'remove'].includes(verb) || verb.includes('delete');
  // A name made only of signs that `short` removes would leave empty quotes, so it is passed over
  // for the input. The search through all ids and lists is kept for destructive actions, where
  // something must be named.
  const subject =
    entity && short(entity)
      ? quoted(entity)
      : (firstText(input, SUBJECTS) ?? (isDestructive ? whatIsNamed(input) : null));
  const showsSources = action.id === 'notes.link_notes' && sources.length > 0;
  // Fields that another part of the line already tells. The entries that come out false, null or
  // undefined match no field name.
  const told = ['id', 'requestId', ...(entity ? SUBJECT_IDS : []), folder && 'folderId', showsSources && 'targetIds'];
  const changed = changedFields(input).filter((field) => !told.includes(field));
  // Two fields can share one label, and `field` and `fields` both give the same names of a flow,
  // so doubles are dropped after the naming.
  const fields = [...new Set(changed.flatMap((field) => fieldNames(field, names)))];
  const detail = detailOf(action, input);

  // The order here is the order in the line, and `joined` drops the parts that don't apply. In a
  // bulk action the number takes the place of the subject: three `ids` give “3” and the word for
  // the domain, even if the input has a title too.
  const summary = joined([
    actionTitle(action),
    domain && translateNow('actionPreview.domain', { domain: domainName(domain) }),
    count > 0 && (isBulk || subject === null) ? `${count} ${countedName(action)}` : subject,
    folder
      ? translateNow('actionPreview.toFolder', { folder: quoted(folder) })
      : input['folderId'] === null && translateNow('actionPreview.toRoot'),
    fields.length > 0 && translateNow('actionPreview.fields', { fields: fields.join(', ') }),
    showsSources &&
      translateNow('actionPreview.linksTo', { notes: sources.map((source) => quoted(source, 60)).join(', ') }),
    lookChange('cover', input['cover']),
    lookChange('icon', input['icon']),
    detail,
    isDestructive && !isBulk && translateNow('actionPreview.verb', { verb: wordFor(`actionVerb.${verb}`, verb) }),
  ]);
  const replacesText = isTextReplaced(action, input);
  // Ordinary changes pass at once. The other kinds must say what they touch: a bulk action its
  // number, replaced text a detail or subject, a destructive one a subject or number. A delete
  // with an empty input names nothing and is refused; with the id “a1” it passes.
  const sufficient =
    !(isBulk || replacesText || isDestructive) ||
    (isBulk && count > 0) ||
    (replacesText && (detail !== null || subject !== null)) ||
    (isDestructive && (subject !== null || count > 0));
  return { summary, sufficient };
}

// What people call what the catalog has names of its own for

/** The title of an action in the person's language; one that only this page has brings its own. */
export const actionTitle = ({ id, title }: Pick<Action, 'id' | 'title'>) => wordFor(`actionTitle.${id}`, title);

const domainName = (domain: string) => wordFor(`actionDomain.${domain}`, domain);

/** Among the settings only folders are listed. */
const countedName = ({ domain }: Action) => domainName(domain === 'preferences' ? 'folders' : domain);

/**
 * For a flow the names with their new values say more than the word “fields”, so one field name
 * may become several entries.
 */
function fieldNames(field: string, { fields }: ActionNames): readonly string[] {
  const isOfFlow = field === 'field' || field === 'fields';
  return isOfFlow && fields ? fields.map((each) => quoted(each, 60)) : [wordFor(`actionField.${field}`, field)];
}

function wordFor(key: string, otherwise: string): string {
  return isText(key) ? translateNow(key) : otherwise;
}

/**
 * Narrows a key that was put together at run time, so that `wordFor` can hand it to
 * `translateNow`; other keys end in the fallback text.
 */
const isText = (key: string): key is keyof typeof actionPreviewTexts => Object.hasOwn(actionPreviewTexts, key);

/**
 * The order decides, because `firstText` takes the first one that isn't blank: an input with both
 * a title and an id is told by its title.
 */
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

/** Name what an action is about, and never what changes. */
const SUBJECT_IDS = ['cardId', 'documentId', 'document_id', 'tagId', 'task_id'];

/** For what is gone afterwards: every id in the input, or else how long its lists are. */
function whatIsNamed(input: UnknownRecord): string | null {
  // A plain `id` doesn't fit this pattern, and needn't: `anyAction` has already looked for it
  // among `SUBJECTS`.
  const ids = Object.keys(input).filter((name) => /(?:_id|Id)$/.test(name) && name !== 'request_id');
  const named = ids.map((name) => trimmedText(input[name])).filter(Boolean);
  if (named.length > 0) return named.map((id) => plain(id)).join(', ');
  const lists = Object.entries(input).flatMap(([name, list]) =>
    Array.isArray(list) ? `${list.length} ${wordFor(`actionField.${name}`, name)}` : [],
  );
  return lists.join(', ') || null;
}

/**
 * Left out of the field names by `changedFields`, because these are told by number: `listed`
 * counts the first four and `detailOf` the messages.
 */
const LISTS = ['ids', 'items', 'orderedIds', 'chatIds', 'messages'];

function listed({ id, verb }: Action, input: UnknownRecord): { readonly count: number; readonly isBulk: boolean } {
  const items = Array.isArray(input['items']) ? input['items'].length : 0;
  // Blank ids don't count, so a list of empty strings is as good as no list.
  const [ids = 0, ordered = 0, chats = 0] = [input['ids'], input['orderedIds'], input['chatIds']].map(
    (list) => textsOf(list).filter(Boolean).length,
  );
  const isNamedBulk = verb.includes('bulk') || id.includes('bulk');
  // The first list that isn't empty gives the number; they are never added up. One entry in
  // `items` already makes a bulk action, but a single id doesn't: `ids` with one text gives a
  // count of 1 and the action is still told by its subject.
  return {
    count: ids || items || ordered || chats,
    isBulk: isNamedBulk || items > 0 || Math.max(ids, ordered, chats) > 1,
  };
}

function isTextReplaced({ id, verb }: Action, input: UnknownRecord): boolean {
  const { content, messages, patch } = input;
  if (verb === 'save' && Array.isArray(messages)) return true;
  if (nonEmptyTextOr(content, '')) return verb === 'update' || verb === 'create' || id.endsWith('.update');
  // The key alone decides, whatever its value, since a patch that empties the note replaces its
  // text too.
  return isRecord(patch) && ('note' in patch || 'body' in patch);
}

function changedFields({ patch, items, ...input }: UnknownRecord): readonly string[] {
  // Gives up to six different names. Items that change title and icon, and then title again, give
  // just title and icon.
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
  // Only a full pair is shown as before and after. If either is blank, the length of the content
  // or the number of messages is told instead.
  const before = firstText(input, ['before', 'previous'], 40);
  const after = firstText(input, ['after', 'next'], 40);
  if (before !== null && after !== null) return translateNow('actionPreview.beforeAfter', { before, after });
  if (typeof content === 'string' && content !== '') {
    return translateNow('actionPreview.wholeText', { count: content.length });
  }
  return Array.isArray(messages) ? translateNow('actionPreview.wholeChat', { count: messages.length }) : null;
}

function imageDetail({ source, alt }: UnknownRecord): string | null {
  if (!isRecord(source)) return null;
  const description = trimmedText(alt);
  const image = description
    ? translateNow('actionPreview.imageNamed', { name: quoted(description, 60) })
    : translateNow('actionPreview.image');
  const { kind, url } = source;
  if (kind === 'attachment') return translateNow('actionPreview.fromAttachment', { image });
  const address = textOrNull(url) ?? '';
  // `new URL` throws on an address that can't be parsed, so then only the image is told.
  if (!URL.canParse(address)) return image;
  return translateNow('actionPreview.fromHost', { image, host: new URL(address).hostname });
}

function lookChange(what: 'cover' | 'icon', value: unknown): string | null {
  // Null means that the cover or icon is taken away, which must be told; an absent field changes
  // nothing and adds no part.
  if (value === null) return translateNow(what === 'cover' ? 'actionPreview.noCover' : 'actionPreview.noIcon');
  return typeof value === 'string' ? translateNow(`actionPreview.${what}`, { value: plain(value, 60) }) : null;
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
  return translateNow('actionPreview.quoted', { text: short(text, most) });
}

/** A text without quotes, unless it could pass for more than one part. */
function plain(text: string, most?: number): string {
  // Looks for the bare dot without its spaces, so a name like “a·b” is quoted as well.
  return text.includes(SEPARATOR.trim()) ? quoted(text, most) : short(text, most);
}

function short(text: string, most = 80): string {
  // Filling the phrase with nothing leaves the quotation marks of the person's language. They are
  // removed from the text, which could otherwise close its own quotes early.
  const marks = translateNow('actionPreview.quoted', { text: '' });
  const line = withShownMarks(withoutDirectionMarks(text))
    .replace(/./gu, (sign) => (marks.includes(sign) ? '' : sign))
    .replace(/[\s\p{Cc}]+/gu, ' ')
    .trim();
  // The ellipsis counts towards the limit: with 80, a line of 81 keeps at most 79 and gets the
  // sign. The isolating marks for right-to-left text come after the cut, so they can't be cut off
  // and may go beyond the limit.
  const cut = line.length <= most ? line : `${wholeCharacters(line.slice(0, most - 1))}…`;
  // The signs and numbers around it stay where they are.
  return hasRightToLeftText(cut) ? `\u2068${cut}\u2069` : cut;
}
