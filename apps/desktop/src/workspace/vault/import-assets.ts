/**
 * Takes a note of a vault into the cloud together with what it shows: its files and the images inside its text are
 * uploaded, and the note then points at them. Nothing is uploaded before everything has been found.
 */
import { PersonFacingError } from '@/foundation/failures/person-facing';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '@/workspace/translate';
import { applyTextReplacements, findMarkdownUrlRefs, type UrlReference, withUrl } from '@/text/note-text/url-refs';
import { decodeDataEmbed } from './data-embed';
import {
  isNonPathSource,
  isVaultAttachmentRef,
  parseVaultReference,
  vaultPathCandidates,
  vaultPathCandidatesForUrl,
} from './references';

export interface VaultFile {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly contentType?: string;
}

export interface AssetInput {
  /** Fails for a file that doesn't exist. */
  readonly readBytes: (path: string) => Promise<VaultFile>;
  /** Gives no address when the file wasn't stored. */
  readonly upload: (blob: Blob, contentType: string) => Promise<string | null | undefined>;
  /** Fails when the note would be refused. */
  readonly validateMarkdown?: (markdown: string) => void | Promise<void>;
}

export interface ImportedNote {
  readonly markdown: string;
  readonly importedAssetCount: number;
  /** The bytes behind each uploaded address. */
  readonly mediaSizes?: ReadonlyMap<string, number>;
}

/** As long as any address of the storage, so that the note's final size shows before anything is uploaded. */
const PLACEHOLDER = `https://uploads.invalid/${'x'.repeat(256)}`;

export async function importVaultMarkdownAssets(
  markdown: string,
  notePath: string,
  input: AssetInput,
): Promise<ImportedNote> {
  const references = findMarkdownUrlRefs(markdown);
  if (references.some(({ url }) => isPending(url))) throw refusal('vaultText.assetPending');
  const assets = references.flatMap((reference) => assetOf(reference, notePath) ?? []);
  const withUrls = (urlOf: (asset: Asset) => string) => {
    const replacements = assets.map((asset) => withUrl(asset.reference, urlOf(asset) + asset.suffix));
    return applyTextReplacements(markdown, replacements);
  };
  await input.validateMarkdown?.(withUrls(() => PLACEHOLDER));
  if (assets.length === 0) return { markdown, importedAssetCount: 0 };

  const files = await readAssets(assets, input);
  const urls = new Map<VaultFile, string>();
  const mediaSizes = new Map<string, number>();
  const urlOfAsset = new Map<Asset, string>();
  for (const [asset, file] of files) {
    const url = urls.get(file) ?? (await upload(file, input));
    if (!url) throw asset.isEmbed ? refusal('vaultText.embedNotSaved') : notStored('Vault attachment', asset.name);
    urls.set(file, url);
    urlOfAsset.set(asset, url);
    mediaSizes.set(url, file.bytes.length);
  }
  const imported = withUrls((asset) => urlOfAsset.get(asset) ?? '');
  return { markdown: imported, importedAssetCount: urls.size, mediaSizes };
}

/** A file that the note shows or links to. */
interface Asset {
  readonly reference: UrlReference;
  readonly name: string;
  /** Where it can be: files of the vault, or the data address that holds it. */
  readonly sources: readonly string[];
  readonly isEmbed: boolean;
  /** Goes on behind the new address: the size of an image stands there. */
  readonly suffix: string;
}

function assetOf(reference: UrlReference, notePath: string): Asset | null {
  const { url } = reference;
  if (/^data:/i.test(url)) {
    const [data = ''] = url.split('#', 1);
    return { reference, name: 'data', sources: [data], isEmbed: true, suffix: url.slice(data.length) };
  }
  const vault = parseVaultReference(url);
  if (!vault || !isVaultAttachmentRef(reference, vault)) return null;
  const sources = vaultPathCandidates(notePath, vault);
  return { reference, name: vault.pathname, sources, isEmbed: false, suffix: vault.suffix };
}

/** Reads each file once, however often the note shows it. */
async function readAssets(assets: readonly Asset[], { readBytes }: AssetInput): Promise<ReadonlyMap<Asset, VaultFile>> {
  const read = new Map<string, VaultFile>();
  const files = new Map<Asset, VaultFile>();
  for (const asset of assets) {
    for (const source of asset.sources) {
      const known = read.get(source);
      const file = known ?? (asset.isEmbed ? decodeDataEmbed(source) : await readBytes(source).catch(() => null));
      if (!file) continue;
      read.set(source, file);
      files.set(asset, file);
      break;
    }
    if (!files.has(asset)) throw new Error(`Vault attachment is unavailable: ${asset.name}`);
  }
  return files;
}

/** Takes an icon or a cover along; what is no file stays as it is. */
export async function importVaultImageAsset(
  source: string,
  notePath: string,
  input: AssetInput,
): Promise<string | null> {
  const image = source.trim();
  if (image === '') return null;
  if (/^data:/i.test(image)) {
    const url = await upload(decodeDataEmbed(image), input);
    if (!url) throw refusal('vaultText.imageNotSaved');
    return url;
  }
  if (isPending(image)) throw refusal('vaultText.imagePending');
  if (isNonPathSource(image) || !parseVaultReference(image)) return image;

  let failure: unknown = new Error(`Vault visual asset is unavailable: ${image}`);
  for (const path of vaultPathCandidatesForUrl(notePath, image)) {
    try {
      const url = await upload(await input.readBytes(path), input);
      if (url) return url;
      failure = notStored('Vault visual asset', path);
    } catch (error) {
      failure = error;
    }
  }
  throw failure;
}

function isPending(url: string): boolean {
  return /^(?:blob|file):/i.test(url);
}

function upload({ bytes, contentType = 'application/octet-stream' }: VaultFile, input: AssetInput) {
  return input.upload(new Blob([bytes], { type: contentType }), contentType);
}

function refusal(key: TextKey): PersonFacingError {
  return new PersonFacingError(translateNow(key));
}

function notStored(what: string, name: string): Error {
  return new Error(`${what} could not be stored: ${name}`);
}
