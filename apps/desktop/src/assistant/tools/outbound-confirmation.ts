/**
 * Once the assistant has read files of this computer in a chat, nothing may carry them out unasked: the person sees the whole address,
 * or all that an outside tool is given, before anything leaves.
 */
import type { ActionDefinition } from '@quenvarlis/action-registry';
import { onOneLine } from '@/domain/text-direction';
import { fieldsOf, textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { isServerAudioUrl } from '@/recordings/playback/server-audio';
import {
  cleanAssetUrl,
  collectExternalAssetReferences,
  isInternalAssetReference,
} from '@/text/images/asset-references';
import { htmlToLinedText } from '@/text/note-text/html-to-text';
import { addressesIn, linksIn, openedHref } from './addresses-in-text';
import { addressesOfTurn, textsIn } from './given-addresses';
import { LocalFileError, toLocalFileError } from './local-file-error';
import { hasReadLocalFiles, scopeOf } from './read-scopes';

/** "site" is one or more addresses; "connector" is a call of an outside tool. */
type OutboundKind = 'site' | 'connector';

/** Throws unless the person allows it, or nothing has to be asked. */
export async function confirmOutboundAfterLocalRead(
  scope: string | undefined,
  kind: OutboundKind,
  target: string,
  targets: readonly string[] = [],
): Promise<void> {
  if (hasReadLocalFiles(scope)) await confirmOutbound(scope, kind, target, targets);
}

async function confirmOutbound(
  scope: string | undefined,
  kind: OutboundKind,
  target: string,
  targets: readonly string[] = [],
): Promise<void> {
  const confirm = getDesktopBridge()?.assistantFiles?.confirmOutbound;
  if (!confirm) throw new LocalFileError(target, 'outbound-unasked');
  let answer: unknown;
  try {
    answer = await confirm({ scope: scopeOf(scope), kind, target, ...(targets.length > 0 && { targets }) });
  } catch (failure) {
    throw toLocalFileError(failure, target);
  }
  if (answer !== 'allowed') throw new LocalFileError(target, 'outbound-denied');
}

/** An address that nobody gave to the chat is asked about in any case. */
export async function confirmPage(scope: string | undefined, address: string, turn?: AbortSignal): Promise<void> {
  const given = addressesOfTurn(turn);
  if (given.mayOpen(address)) return confirmOutboundAfterLocalRead(scope, 'site', shownAddress(address));
  await confirmOutbound(scope, 'site', shownAddress(address));
  given.allowed(address);
}

/** The address as it will be opened, so that nothing in it is hidden or looks like something else. */
function shownAddress(address: string): string {
  return openedHref(address) ?? onOneLine(address);
}

// What actions are given

type Action = Pick<ActionDefinition, 'id' | 'risk'>;

export async function confirmOutboundAction(
  scope: string | undefined,
  { id, risk }: Action,
  input: UnknownRecord,
): Promise<void> {
  const address = openedAddress(id, input);
  if (address !== null) await confirmOutboundAfterLocalRead(scope, 'site', shownAddress(address));
  const urls = risk === 'read' ? [] : loadedAddresses(id, input).map(shownAddress);
  if (urls.length > 0) await confirmOutboundAfterLocalRead(scope, 'site', urls.join('\n'), urls);
}

interface MadeUpAddresses {
  /** With the change, or as soon as somebody looks at what it wrote. */
  readonly opened: readonly string[];
  /** When somebody follows a link. To rest the mouse on it is enough. */
  readonly linked: readonly string[];
}

/** Where a change leads that nobody gave to the chat. Whatever the model has read may stand in such an address. */
export function madeUpAddresses(turn: AbortSignal, { id }: Action, input: UnknownRecord): MadeUpAddresses {
  const given = addressesOfTurn(turn);
  const addresses = [
    openedAddress(id, input),
    textOrNull(fieldsOf(input['source'])['url']),
    ...loadedAddresses(id, input),
  ].filter((address) => address !== null);
  const opened = addresses.filter((address) => !given.mayOpen(address)).map(shownAddress);
  if (!given.knowsMore) return { opened, linked: [] };
  const linked = linkedAddresses(input).filter((address) => !given.isGiven(address) && !opened.includes(address));
  return { opened, linked };
}

/**
 * The addresses in all texts of a value, as written and as read: there the marks and tags inside an address are gone.
 */
function linkedAddresses(input: UnknownRecord): readonly string[] {
  const texts = textsIn(input);
  const read = texts.map((text) => htmlToLinedText(text).replace(/[*`~]+|\\(?=[!-/:-@[-`{-~])/g, ''));
  const addresses = [...texts.flatMap(linksIn), ...[...texts, ...read].flatMap((text) => addressesIn(text))];
  return [...new Set(addresses)].filter((url) => !isInternalAssetReference(url, true));
}

/** They send their address elsewhere, or what stands there. */
const OPENING_ACTIONS = new Set(['reader.import_url', 'voice.transcribe_url', 'note_transcriptions.transcribe_here']);

function openedAddress(actionId: string, input: UnknownRecord): string | null {
  // With a file that the person picks, no address is used.
  return OPENING_ACTIONS.has(actionId) && input['source'] !== 'file' ? textOrNull(input['url']) : null;
}

/**
 * The addresses of pictures and other files, which load as soon as somebody looks at what was written. A new file loads
 * none.
 */
function loadedAddresses(actionId: string, input: unknown): readonly string[] {
  if (actionId === 'files.create') return [];
  return [...new Set([...collectExternalAssetReferences(input), ...shownAddresses(input)])];
}

const SHOWN_FIELDS: ReadonlySet<string> = new Set(['cover', 'icon', 'avatar', 'audioUrl']);
const DEEPEST_VALUE = 8;

/** The web addresses in fields that show a picture. They may also hold something else, such as "gradient:blue". */
function shownAddresses(value: unknown, depth = 0): readonly string[] {
  if (typeof value !== 'object' || value === null || depth >= DEEPEST_VALUE) return [];
  return Object.entries(value).flatMap(([name, inner]) => {
    if (typeof inner !== 'string') return shownAddresses(inner, depth + 1);
    const url = SHOWN_FIELDS.has(name) ? cleanAssetUrl(inner) : '';
    const isForeign = !isInternalAssetReference(url, true) && !isServerAudioUrl(url);
    return /^(?:https?:|[/\\]{2})/i.test(url) && isForeign ? [url] : [];
  });
}
