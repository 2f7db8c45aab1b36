/** What this window knows of the files of a vault, and how a listing of the host or a changed file changes it. */
import { formatExtensionOf, formatSupportLevel } from '@host-shared/document-formats';
import {
  fieldsOf,
  listOf,
  numberFrom,
  textOrNull,
  textsOf,
  trimmedText,
  type UnknownRecord,
} from '@/domain/unknown-value';
import type { PageWidth } from './front-matter/page-width';

export interface VaultEntry {
  readonly relPath: string;
  readonly name: string;
  /** "" at the root. */
  readonly dir: string;
  readonly mtimeMs: number;
  readonly size: number;
  /** The extension of its format. */
  readonly format: string;
  readonly icon: string | null;
  readonly cover: string | null;
  /** Undefined until the file itself was asked. */
  readonly pageWidth?: PageWidth;
}

/** The id of a folder stays while the folder is renamed or moved. */
interface FolderIdentity {
  readonly folderId: string;
  readonly dir: string;
}

export interface VaultCatalog {
  readonly entries: readonly VaultEntry[];
  /** Folders without files, too. */
  readonly directoryPaths: readonly string[];
  readonly folderIdentities: readonly FolderIdentity[];
  /** How the notes of the vault link to each other. */
  readonly graphNodes: readonly UnknownRecord[];
  readonly loading: boolean;
  readonly readOnly: boolean;
  /** The host lists no more files than so many. */
  readonly truncated: boolean;
}

export const NEW_CATALOG: VaultCatalog = {
  entries: [],
  directoryPaths: [],
  folderIdentities: [],
  graphNodes: [],
  loading: false,
  readOnly: false,
  truncated: false,
};

export interface VaultListing extends Pick<VaultCatalog, 'entries' | 'directoryPaths' | 'folderIdentities'> {
  /** False when files are missing, for whatever reason. */
  readonly isWhole: boolean;
  /** Notes that the host found and keeps out of sight. */
  readonly hiddenNotes: readonly string[];
}

/** Formats that are still on trial are left out, unless the person wants them. */
export function parseVaultListing(answer: unknown, withExperimental: boolean): VaultListing {
  const { complete, truncated, entries, directoryPaths, folderIdentities, hiddenNotes } = fieldsOf(answer);
  return {
    isWhole: complete === true && truncated !== true,
    entries: listOf(entries).flatMap((entry) => parseEntry(entry, withExperimental) ?? []),
    directoryPaths: textsOf(directoryPaths),
    folderIdentities: listOf(folderIdentities).flatMap((identity) => {
      const { folderId, dir } = fieldsOf(identity);
      return typeof folderId === 'string' && typeof dir === 'string' ? { folderId, dir } : [];
    }),
    hiddenNotes: textsOf(hiddenNotes),
  };
}

function parseEntry(value: unknown, withExperimental: boolean): VaultEntry | null {
  const fields = fieldsOf(value);
  const relPath = trimmedText(fields['relPath']);
  const format = formatExtensionOf(relPath);
  if (relPath === '' || format === null) return null;
  if (!withExperimental && formatSupportLevel(format) !== 'full') return null;
  return {
    relPath,
    name: textOrNull(fields['name']) ?? relPath,
    dir: dirOf(relPath),
    mtimeMs: numberFrom(fields['mtimeMs']) ?? 0,
    size: numberFrom(fields['size']) ?? 0,
    format,
    icon: textOrNull(fields['icon']),
    cover: textOrNull(fields['cover']),
  };
}

export function dirOf(relPath: string): string {
  return relPath.slice(0, Math.max(0, relPath.lastIndexOf('/')));
}

/** A listing that isn't whole takes nothing away. Such a vault can be read, but not written. */
export function catalogAfterListing(known: VaultCatalog, listing: VaultListing): VaultCatalog {
  const { isWhole, entries, directoryPaths, folderIdentities } = listing;
  const state = { loading: false, readOnly: !isWhole, truncated: !isWhole };
  if (isWhole) return { ...known, ...state, entries, directoryPaths, folderIdentities };
  const listed = new Set(entries.map(({ relPath }) => relPath));
  return {
    ...known,
    ...state,
    entries: [...known.entries.filter(({ relPath }) => !listed.has(relPath)), ...entries],
    directoryPaths: [...new Set([...known.directoryPaths, ...directoryPaths])],
  };
}

type RowChange = Partial<Pick<VaultEntry, 'icon' | 'cover' | 'pageWidth'>> &
  Pick<VaultEntry, 'relPath' | 'name' | 'mtimeMs'>;

/** The same catalog where the file isn't listed. */
export function withRow(catalog: VaultCatalog, previousRelPath: string, change: RowChange): VaultCatalog {
  const isChanged = ({ relPath }: VaultEntry) => relPath === previousRelPath;
  if (!catalog.entries.some(isChanged)) return catalog;
  const moved = { ...change, dir: dirOf(change.relPath) };
  return { ...catalog, entries: catalog.entries.map((entry) => (isChanged(entry) ? { ...entry, ...moved } : entry)) };
}

/** Removes a file from the catalog. Its folder stays, even if it is empty now. */
export function withoutRow(catalog: VaultCatalog, removed: string): VaultCatalog {
  const entries = catalog.entries.filter(({ relPath }) => relPath !== removed);
  if (entries.length === catalog.entries.length) return catalog;
  const dir = dirOf(removed);
  const isNewFolder = dir !== '' && !catalog.directoryPaths.includes(dir);
  return { ...catalog, entries, ...(isNewFolder && { directoryPaths: [...catalog.directoryPaths, dir] }) };
}
