/**
 * Once the assistant has read files of this computer in a chat, nothing may carry them out unasked: the person sees the whole address,
 * or all that an outside tool is given, before anything leaves.
 */
import type { UnknownRecord } from '@/domain/unknown-value';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { isServerAudioUrl } from '@/recordings/playback/server-audio';
import {
  cleanAssetUrl,
  collectExternalAssetReferences,
  isInternalAssetReference,
} from '@/text/images/asset-references';
import { isGivenAddress } from './given-addresses';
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
  if (!confirm) throw new LocalFileError(target, 'outbound-denied');
  let answer: unknown;
  try {
    answer = await confirm({ scope: scopeOf(scope), kind, target, ...(targets.length > 0 && { targets }) });
  } catch (failure) {
    throw toLocalFileError(failure, target);
  }
  if (answer !== 'allowed') throw new LocalFileError(target, 'outbound-denied');
}

/** An address that nobody gave to the turn is asked about in every chat. */
export async function confirmPage(scope: string | undefined, address: string, turn?: AbortSignal): Promise<void> {
  if (isGivenAddress(turn, address)) await confirmOutboundAfterLocalRead(scope, 'site', address);
  else await confirmOutbound(scope, 'site', address);
}

// Pictures and other files that are loaded as soon as somebody looks at what was written

export async function confirmOutboundAssets(scope: string | undefined, input: UnknownRecord): Promise<void> {
  const urls = outboundAssetUrls(input);
  if (urls.length > 0) await confirmOutboundAfterLocalRead(scope, 'site', urls.join('\n'), urls);
}

export function outboundAssetUrls(input: unknown): readonly string[] {
  return [...new Set([...collectExternalAssetReferences(input), ...shownAddresses(input)])];
}

const SHOWN_FIELDS: ReadonlySet<string> = new Set(['cover', 'icon', 'avatar', 'audioUrl']);
const DEEPEST_VALUE = 8;

/** These fields hold an address, or no address at all: "gradient:blue". */
function shownAddresses(value: unknown, depth = 0): readonly string[] {
  if (typeof value !== 'object' || value === null || depth >= DEEPEST_VALUE) return [];
  return Object.entries(value).flatMap(([name, inner]) => {
    if (typeof inner !== 'string') return shownAddresses(inner, depth + 1);
    const url = SHOWN_FIELDS.has(name) ? cleanAssetUrl(inner) : '';
    const isForeign = !isInternalAssetReference(url, true) && !isServerAudioUrl(url);
    return /^(?:https?:|[/\\]{2})/i.test(url) && isForeign ? [url] : [];
  });
}
