/**
 * What the desktop shell's `vault` does, over real folders. The shell knows more formats; this one reads notes and gives
 * every office file a text of its own, and a password when its name says "locked".
 */
import { isUtf8 } from 'node:buffer';
import { randomUUID } from 'node:crypto';
import { mkdir, readFile, stat, writeFile } from 'node:fs/promises';
import { basename, dirname, extname, join } from 'node:path';
import { splitFrontmatter } from '@host-shared/document-text';
import {
  ensureVaultNoteIdentity,
  newVaultNoteId,
  readVaultNoteId,
  setVaultNoteId,
} from '@host-shared/vault-note-identity';
import type { DesktopBridge } from '@/foundation/host/desktop-bridge';
import { forEachMarkdownAssetReference } from '@/text/images/asset-references';
import { readNoteAppearance } from '@/workspace/vault/front-matter/metadata';
import { isVaultAttachmentRef, parseVaultReference, vaultPathCandidates } from '@/workspace/vault/references';
import {
  contentsOf,
  createFile,
  fileAt,
  hashOf,
  isWithin,
  moveFile,
  OWN_FOLDER,
  readBytes,
  replaceFile,
  type VaultFile,
  whatIsLeft,
} from './folder';

/**
 * Listeners drop out here because their names begin with "on". What remains, less the four that
 * the page handles, is what `calls` must provide: its `satisfies` fails to compile when the bridge
 * gets a member that has no function here.
 */
type VaultMember = Exclude<keyof NonNullable<DesktopBridge['vault']>, `on${string}`>;
/** Those that ask the person stay in the page. */
export type FolderMember = Exclude<VaultMember, 'choose' | 'confirmReconnect' | 'attachmentSourcePath' | 'attachFiles'>;
/**
 * With `never` as input type a function with any parameters fits. Whoever calls one through this
 * type has to cast the input.
 */
export type FolderCall = (...input: never[]) => Promise<unknown>;

interface Place {
  readonly relPath: string;
  /**
   * Left out or null means the active vault.
   */
  readonly vaultId?: string | null;
}

/** The shell lists no more. */
const MOST_FILES = 5_000;
/**
 * 1,024 × 1,024 × 1,024 bytes. A file of exactly this size is still accepted.
 */
const LARGEST_ATTACHMENT = 1_073_741_824;
/**
 * Besides office files, only names with these endings are listed, and only these are searched for
 * an id.
 */
const NOTE = /\.(?:md|markdown|txt|text|log)$/i;
/** An office file with it holds its text as the editor gets it, and can be written. */
const OFFICE_MARKER = '<!-- quenvarlis-office:v2 -->';
const OFFICE = /\.(?:docx|docm|dotx|dotm|odt)$/i;
export const OFFICE_PASSWORD = 'vault';

interface WrittenFile extends Place {
  readonly content: string;
  /**
   * The hash of the text that the caller started from. Without it `write` keeps no copy of what it
   * replaces.
   */
  readonly expectedContentHash?: string;
  /**
   * Needed for whatever isn't a note by its ending: `sourceHash` must match the bytes that are on
   * the disk now.
   */
  readonly officeEditorProjectionBaseline?: { readonly sourceHash: string };
}

/** Vaults may lie anywhere within `base`. `onMounted` hears each change of the vaults in use. */
export function vaultMembers(base: string, onMounted: () => void = () => {}) {
  /** The folders of the vaults that are mounted now, by their ids. */
  const mounted = new Map<string, string>();
  // Stands in wherever a call names no vault, in `rootOf` as well as in `credentialKey`.
  let activeId: string | null = null;
  // In memory only, by vault and path as `credentialKey` joins them.
  const credentials = new Map<string, string>();
  // Uploads between begin and commit or abort, by token. The pieces stay in memory, and nothing is
  // on the disk before the commit.
  const uploads = new Map<string, { readonly vaultId: string | undefined; readonly name: string; bytes: Buffer[] }>();
  // What each copied note brought into its new vault, the note first and then its attachments, so
  // that `discardNoteCopy` can take it all back.
  const copies = new Map<string, readonly Required<Place>[]>();

  // Nearly every call gets its folder here, so a vault has to be mounted before its files can be
  // reached.
  const rootOf = (vaultId?: string | null): string => {
    const root = mounted.get(vaultId ?? activeId ?? '');
    if (root === undefined) throw new Error('Vault not mounted');
    return root;
  };
  // Hands the path back, so that a check can stand right where the path is used. `base` itself
  // passes too.
  const allowed = (path: string): string => {
    if (!isWithin(base, path)) throw new Error(`Not a folder for vaults: ${path}`);
    return path;
  };
  // Puts in the active vault when none is named, so both ways of asking find the same password. In
  // an active vault "work", "a.docx" without a vault gives "work/a.docx".
  const credentialKey = ({ relPath, vaultId }: Place) => `${vaultId ?? activeId}/${relPath}`;

  const read = async (relPath: string, vaultId?: string | null, password?: string) => {
    const root = rootOf(vaultId);
    const [bytes, { mtimeMs, isWritable }] = await Promise.all([readBytes(root, relPath), fileAt(root, relPath)]);
    const isOffice = OFFICE.test(relPath);
    // `modify` follows the same rule as `mustTakeText`: a writable file that is an office file or
    // valid UTF-8. If one of them changes, the page would offer edits that `write` refuses, or the
    // other way round.
    const known = {
      mtimeMs,
      contentHash: hashOf(bytes),
      format: extname(relPath).slice(1).toLowerCase(),
      permissions: { open: true, copy: true, print: true, modify: isWritable && (isOffice || isUtf8(bytes)) },
    };
    if (!isOffice) return { ...known, content: textOf(bytes) };
    // This comes before the question for a password, so a file with the marker opens without one,
    // even when its name says "locked".
    if (bytes.includes(OFFICE_MARKER)) return { ...known, content: bytes.toString('utf8'), engine: 'sidecar' };
    const stored = credentials.get(credentialKey({ relPath, vaultId }));
    // A given password wins over the stored one, even when it is wrong. For "Locked plan.docx"
    // with nothing given and nothing fitting in store the error is "required"; with a wrong one
    // given it is "incorrect".
    if (/locked/i.test(basename(relPath)) && (password ?? stored) !== OFFICE_PASSWORD) {
      throw new Error(password === undefined ? 'document-password-required' : 'document-password-incorrect');
    }
    return {
      ...known,
      content: `# ${basename(relPath)}\n\nThe text of an office file.\n`,
      engine: 'sidecar',
      hasStoredCredential: stored !== undefined,
    };
  };
  // Other files answer null without being read, which spares `scanIds` from loading every
  // attachment.
  const idIn = async (relPath: string, vaultId?: string | null) =>
    NOTE.test(relPath) ? readVaultNoteId((await readBytes(rootOf(vaultId), relPath)).toString('utf8')) : null;
  /** Gives a note an id, by a rule that answers the new text and the id. */
  const identify = async (
    { relPath, vaultId }: Place,
    change: (text: string) => { readonly content: string; readonly id: string },
  ) => {
    const root = rootOf(vaultId);
    // Has to come before the first write: the text is decoded as UTF-8 below, and bytes in an
    // older encoding would be lost when it is written back.
    await mustTakeText(root, relPath);
    let there = await readBytes(root, relPath);
    for (;;) {
      const { content, id } = change(there.toString('utf8'));
      const replaced = await replaceFile(root, relPath, content);
      if (!replaced || replaced.equals(there)) return { relPath, id, mtimeMs: (await fileAt(root, relPath)).mtimeMs };
      there = replaced;
    }
  };
  const trash = async (relPath: string, vaultId?: string | null, expectedContentHash?: string) => {
    const root = rootOf(vaultId);
    // The hash is optional. When it is given, a file that differs from what the caller read stays
    // where it is.
    if (expectedContentHash && hashOf(await readBytes(root, relPath)) !== expectedContentHash) {
      throw new Error(`${relPath} has changed since it was read`);
    }
    // A new folder for each file keeps its name as it was, also when another "Plan.md" is in the
    // trash already. The trash lies inside the vault, under a name with a dot, so listings pass it
    // over.
    return {
      trashedRelPath: await moveFile(root, relPath, `${OWN_FOLDER}/trash/${randomUUID()}/${basename(relPath)}`),
    };
  };
  /** There is no other program here in which it could open. */
  const mustBeThere = async (relPath: string, vaultId?: string | null): Promise<void> => {
    await fileAt(rootOf(vaultId), relPath);
  };
  // Takes the path that was really used, which may have got a number, and looks up the time only
  // once the file is there.
  const created = async (root: string, relPath: string) => {
    const { mtimeMs } = await fileAt(root, relPath);
    return { relPath, mtimeMs };
  };

  // All of these are async, so an error thrown by `rootOf` or `allowed` reaches the caller as a
  // rejected promise.
  const calls = {
    // Sources
    probeSource: async (path: string) => {
      // `allowed` throws before there is a promise to catch, so a path outside `base` is an error,
      // while a folder that is missing answers `exists: false` with null for inode and device.
      const { ino: inode, dev: device } = await stat(allowed(path)).catch(() => ({ ino: null, dev: null }));
      // No marker reads as an empty object, which makes `markerVaultId` null.
      const marker = await readFile(markerOf(path), 'utf8').catch(() => '{}');
      const { vaultId: markerVaultId = null } = JSON.parse(marker) as { vaultId?: string };
      return { path, name: basename(path), exists: inode !== null, approved: true, markerVaultId, device, inode };
    },
    ensureSourceMarker: async ({ path, vaultId }: { readonly path: string; readonly vaultId: string }) => {
      // Creates the vault's folder as well when it isn't there yet, so the `stat` below finds it.
      // A marker from before is overwritten.
      await mkdir(dirname(markerOf(allowed(path))), { recursive: true });
      await writeFile(markerOf(path), JSON.stringify({ vaultId }));
      const { ino: inode, dev: device } = await stat(path);
      return { path, name: basename(path), device, inode };
    },
    setPath: async (path: string | null) => {
      mounted.delete('');
      if (path !== null) mounted.set('', allowed(path));
      onMounted();
    },
    setMounted: async (given: {
      readonly sources: readonly { readonly vaultId: string; readonly path: string }[];
      readonly activeId: string | null;
    }) => {
      // Emptied and filled again in place, because others hold this same map. Nothing is awaited
      // up to `onMounted`, so no other call sees it half filled.
      mounted.clear();
      for (const { vaultId, path } of given.sources) mounted.set(vaultId, allowed(path));
      ({ activeId } = given);
      onMounted();
    },

    // Listings
    list: async (vaultId?: string | null) => {
      const root = rootOf(vaultId);
      const { files, folders } = await contentsOf(root);
      // Attachments are left out of the entries, but their folders still appear in
      // `directoryPaths`, as do empty ones.
      const notes = files.filter(({ relPath }) => NOTE.test(relPath) || OFFICE.test(relPath));
      // With 5,001 notes, the first 5,000 are shown, `complete` is false and `truncated` true.
      // `contentsOf` puts the files of a folder before those of its subfolders, so deeper ones are
      // cut first. A note that vanishes before it is read drops out without changing these two
      // flags.
      return {
        complete: notes.length <= MOST_FILES,
        truncated: notes.length > MOST_FILES,
        entries: await whatIsLeft(notes.slice(0, MOST_FILES).map(async (file) => shownEntryOf(root, file))),
        directoryPaths: folders.map(({ dir }) => dir),
        folderIdentities: folders.map(({ dir, inode }) => ({ folderId: `dir_${inode}`, dir })),
        hiddenNotes: [],
      };
    },
    // The shell keeps it to show a vault that isn't there.
    catalogSave: async () => {},
    // `rootOf` runs inside `perPath`, so a vault that isn't mounted gives an empty record here and
    // in the next two, whereas `list` rejects.
    documentStats: async (paths: readonly string[], vaultId?: string | null) =>
      perPath(paths, async (path) => entryOf(await fileAt(rootOf(vaultId), path))),
    frontmatters: async (paths: readonly string[], vaultId?: string | null) => ({
      frontmatters: await perPath(
        paths,
        async (path) => splitFrontmatter((await readBytes(rootOf(vaultId), path)).toString('utf8')).frontmatter,
      ),
      errors: {},
    }),
    previews: async (paths: readonly string[], vaultId?: string | null) =>
      perPath(paths, async (path) => {
        const { body } = splitFrontmatter((await readBytes(rootOf(vaultId), path)).toString('utf8'));
        return body.trim().slice(0, 200);
      }),
    // Not limited to the number of files that `list` shows. Files that vanish during the scan are
    // skipped; any other failure to read ends it.
    scanIds: async (vaultId?: string | null) => {
      const { files } = await contentsOf(rootOf(vaultId));
      const ids = await whatIsLeft(files.map(async ({ relPath }) => ({ relPath, id: await idIn(relPath, vaultId) })));
      return ids.filter(({ id }) => id !== null);
    },
    readId: idIn,
    ensureId: async (place: Place) => identify(place, (text) => ensureVaultNoteIdentity(text)),
    replaceId: async (place: Place) =>
      identify(place, (text) => {
        const id = newVaultNoteId();
        return { content: setVaultNoteId(text, id), id };
      }),

    // Files
    read,
    write: async (given: WrittenFile) => {
      const { relPath, vaultId, content, expectedContentHash, officeEditorProjectionBaseline: baseline } = given;
      const root = rootOf(vaultId);
      // Runs before anything is written. Without a baseline the left side is undefined and never
      // matches, and a missing file makes the read fail, so this call can't create anything but
      // notes.
      if (!NOTE.test(relPath) && baseline?.sourceHash !== hashOf(await readBytes(root, relPath))) {
        throw new Error('Without the text from before the edit nobody knows what changed in an office file.');
      }
      await mustTakeText(root, relPath);
      // The old bytes are judged only after the swap, because only then is it certain what was
      // replaced.
      const there = await replaceFile(root, relPath, content);
      // Foreign is what neither the caller had read nor is now writing. If the caller read A and
      // writes C, then finding A or C loses nothing, but finding B does, so B is kept in a file
      // beside it.
      const isForeign = there && expectedContentHash && ![expectedContentHash, hashOf(content)].includes(hashOf(there));
      const conflictBackupRelPath = isForeign ? await createFile(root, conflictPath(relPath), there) : undefined;
      const { mtimeMs } = await fileAt(root, relPath);
      return {
        mtimeMs,
        contentHash: hashOf(content),
        portabilityFindings: [],
        saveWarnings: [],
        ...(conflictBackupRelPath && { conflictBackupRelPath }),
      };
    },
    create: async ({ relPath, vaultId, content }: Place & { readonly content: string }) => {
      const root = rootOf(vaultId);
      return created(root, await createFile(root, relPath, content));
    },
    // The new name comes without an extension: "notes/Plan.md" with "Trip" becomes
    // "notes/Trip.md", or "notes/Trip 2.md" when that is taken.
    rename: async ({ relPath, vaultId, newBaseName }: Place & { readonly newBaseName: string }) => {
      const root = rootOf(vaultId);
      return created(root, await moveFile(root, relPath, beside(relPath, newBaseName + extname(relPath))));
    },
    // The file keeps its name unless the target folder has one like it; then it gets a number. A
    // move into its own folder changes nothing.
    move: async ({ relPath, vaultId, targetDir }: Place & { readonly targetDir: string }) => {
      const root = rootOf(vaultId);
      return created(root, await moveFile(root, relPath, join(targetDir, basename(relPath))));
    },
    trash,
    restoreTrash: async (given: Place & { readonly trashedRelPath: string; readonly expectedContentHash?: string }) => {
      const { relPath, vaultId, trashedRelPath, expectedContentHash } = given;
      const root = rootOf(vaultId);
      // Looks at the file in the trash, not at the one that may be at the old path by now. That
      // one stays, and the restored file gets the next free name.
      if (expectedContentHash && hashOf(await readBytes(root, trashedRelPath)) !== expectedContentHash) {
        throw new Error(`${trashedRelPath} isn't the file that was trashed`);
      }
      return created(root, await moveFile(root, trashedRelPath, relPath));
    },
    reveal: mustBeThere,
    copyNoteAcross: async (given: CopyAcross) => {
      // A note in an old encoding is decoded here, so its copy is in UTF-8.
      const text = textOf(await readBytes(rootOf(given.sourceVaultId), given.sourceRelPath));
      // The attachments go first, since the text can name them only once their final paths are
      // known.
      const { content, assets } = await withCopiedAssets(text, given, rootOf);
      // A new id is made only when it is asked for and the note has one. Otherwise the copy keeps
      // the id of the original, or stays without.
      const id = given.freshIdentity && readVaultNoteId(text) !== null ? newVaultNoteId() : null;
      const note = id === null ? content : setVaultNoteId(content, id);
      const relPath = await createFile(rootOf(given.targetVaultId), given.targetRelPath, note);
      const copyToken = randomUUID();
      copies.set(
        copyToken,
        [relPath, ...assets].map((path) => ({ relPath: path, vaultId: given.targetVaultId })),
      );
      return { relPath, copyToken };
    },
    // The files are in place already; this only gives up the chance to discard them.
    commitNoteCopy: async (token: string) => void copies.delete(token),
    // Moves the copies into the trash of the target vault and doesn't delete them. An unknown
    // token, or one that was committed, does nothing.
    discardNoteCopy: async (token: string) => {
      for (const { relPath, vaultId } of copies.get(token) ?? []) await trash(relPath, vaultId);
      copies.delete(token);
    },

    // Attachments
    readBytes: async (relPath: string, vaultId?: string | null) => bytesOf(rootOf(vaultId), relPath),
    readAttachmentBytes: async (relPath: string, vaultId?: string | null, most = Infinity) => {
      const root = rootOf(vaultId);
      // Asks for the size first, so a file that is too large is never loaded. One of exactly
      // `most` bytes passes.
      if ((await fileAt(root, relPath)).size > most) throw new Error('VAULT_ATTACHMENT_TOO_LARGE');
      return bytesOf(root, relPath);
    },
    attachUploadBegin: async ({ vaultId, name, size }: { vaultId?: string; name: string; size: number }) => {
      if (size > LARGEST_ATTACHMENT) throw new Error('VAULT_ATTACHMENT_TOO_LARGE');
      const token = randomUUID();
      // `basename` keeps the file directly in "attachments". The vault is looked up at the commit,
      // so an upload that names none goes to the one that is active then.
      uploads.set(token, { vaultId, name: basename(name), bytes: [] });
      return { token };
    },
    // Pieces are joined in the order in which they arrive, so the caller must send them one after
    // another. A piece for an upload that is over is dropped without an error.
    attachUploadChunk: async (token: string, bytes: Uint8Array) =>
      void uploads.get(token)?.bytes.push(Buffer.from(bytes)),
    attachUploadCommit: async (token: string) => {
      const upload = uploads.get(token);
      if (!upload) throw new Error('This upload is over.');
      // Removed before the file is written, so a second commit fails and can't create the file
      // twice. A failed write ends the upload too.
      uploads.delete(token);
      return {
        relPath: await createFile(rootOf(upload.vaultId), `attachments/${upload.name}`, Buffer.concat(upload.bytes)),
      };
    },
    attachUploadAbort: async (token: string) => void uploads.delete(token),
    openAttachment: mustBeThere,

    // Passwords, for as long as the shell runs
    credentialStatus: async (place: Place) => ({
      encryption: OFFICE.test(place.relPath) ? 'office' : null,
      stored: credentials.has(credentialKey(place)),
    }),
    // Stored without a check. A wrong one shows in `read`, which then asks for a password as if
    // there were none.
    rememberCredential: async (given: Place & { readonly password: string }) =>
      void credentials.set(credentialKey(given), given.password),
    replaceCredential: async (given: Place & { readonly password: string }) =>
      void credentials.set(credentialKey(given), given.password),
    forgetCredential: async (place: Place) => void credentials.delete(credentialKey(place)),
  } satisfies Record<FolderMember, FolderCall>;
  // The live map, not a copy: whoever holds it sees each later mount.
  return { calls, mounted };
}

interface CopyAcross {
  readonly sourceRelPath: string;
  readonly sourceVaultId: string;
  readonly targetRelPath: string;
  readonly targetVaultId: string;
  readonly freshIdentity?: boolean;
}

/** Copies the files that a note shows or links into its new vault. The note names them by their new paths. */
async function withCopiedAssets(
  text: string,
  { sourceRelPath, sourceVaultId, targetRelPath, targetVaultId }: CopyAcross,
  rootOf: (vaultId: string) => string,
): Promise<{ readonly content: string; readonly assets: readonly string[] }> {
  // Each address once, as all its places in the text are replaced together. A second round would
  // copy the same file again.
  const urls = new Set<string>();
  forEachMarkdownAssetReference(text, (url) => urls.add(url));
  let content = text;
  const assets: string[] = [];
  for (const url of urls) {
    const reference = parseVaultReference(url);
    if (!reference || !isVaultAttachmentRef({ kind: 'image' }, reference)) continue;
    // The first candidate that can be read is taken. When none can, the note keeps the address as
    // it is.
    for (const path of vaultPathCandidates(sourceRelPath, reference)) {
      const bytes = await readBytes(rootOf(sourceVaultId), path).catch(() => null);
      if (!bytes) continue;
      const copied = await createFile(rootOf(targetVaultId), `attachments/${basename(path)}`, bytes);
      assets.push(copied);
      // One step up for each folder above the note: for "notes/trips/Plan.md" it is "../../",
      // which leads to "../../attachments/map.png". A number added to the note's name later leaves
      // this right, since the folder stays the same.
      const up = '../'.repeat(targetRelPath.split('/').length - 1);
      content = content.replaceAll(url, encodeURI(up + copied) + reference.suffix);
      break;
    }
  }
  return { content, assets };
}

/** Old files are in the encoding of their time. They can be read, but would be written in another one. */
function textOf(bytes: Uint8Array): string {
  // A lone byte E9 isn't valid UTF-8 and reads as "é" in the older encoding. `ignoreBOM` keeps a
  // byte order mark in the text, so it is still there when the text is written back.
  return new TextDecoder(isUtf8(bytes) ? 'utf-8' : 'windows-1252', { ignoreBOM: true }).decode(bytes);
}

/** One that isn't there yet does, and so does an office file, whose text is only a part of it. */
async function mustTakeText(root: string, relPath: string): Promise<void> {
  // `whatIsLeft` turns a missing file into an empty list; other failures are thrown.
  const [there] = await whatIsLeft([Promise.all([readBytes(root, relPath), fileAt(root, relPath)])]);
  if (!there) return;
  const [bytes, { isWritable }] = there;
  // The mode has to be checked here, because `replaceFile` renames a new file over the old one,
  // and that succeeds even when the old one is read-only.
  if (!isWritable || !(OFFICE.test(relPath) || isUtf8(bytes))) {
    throw new Error(`EACCES: permission denied, open '${relPath}'`);
  }
}

async function bytesOf(root: string, relPath: string) {
  // Goes by the ending alone; the bytes aren't looked at.
  const contentType = IMAGE_TYPES.get(extname(relPath).toLowerCase()) ?? 'application/octet-stream';
  return { bytes: new Uint8Array(await readBytes(root, relPath)), contentType };
}

const IMAGE_TYPES = new Map([
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.gif', 'image/gif'],
  ['.webp', 'image/webp'],
  ['.svg', 'image/svg+xml'],
]);

function markerOf(path: string): string {
  return join(path, OWN_FOLDER, 'vault.json');
}

function entryOf({ relPath, mtimeMs, size }: VaultFile) {
  // "notes/Plan.MD" gives the name "Plan", the folder "notes" and the format "md".
  const extension = extname(relPath);
  const dir = dirname(relPath);
  return {
    relPath,
    name: basename(relPath, extension),
    dir: dir === '.' ? '' : dir,
    mtimeMs,
    size,
    format: extension.slice(1).toLowerCase(),
  };
}

/** With the icon and the cover that the note names. */
async function shownEntryOf(root: string, file: VaultFile) {
  // Narrower than `NOTE`: plain text and logs are listed without being opened.
  const isNote = /\.(?:md|markdown)$/i.test(file.relPath);
  const text = isNote ? (await readBytes(root, file.relPath)).toString('utf8') : '';
  return { ...entryOf(file), ...readNoteAppearance(text) };
}

function beside(relPath: string, name: string): string {
  // `basename` drops any folders in the new name, so a rename can't move a file elsewhere.
  return join(dirname(relPath), basename(name));
}

function conflictPath(relPath: string): string {
  const extension = extname(relPath);
  // "notes/Plan.md" becomes "notes/Plan (other version).md"; `createFile` adds a number when there
  // is one already.
  return beside(relPath, `${basename(relPath, extension)} (other version)${extension}`);
}

/** Files that are gone or can't be read are left out. */
async function perPath<Answer>(
  paths: readonly string[],
  ask: (path: string) => Promise<Answer>,
): Promise<Record<string, Answer>> {
  // Each failure is caught by itself, so one bad path doesn't cost the answers for the others.
  // Undefined marks it, so an `ask` that answers undefined is left out as well, while null stays.
  const answers = await Promise.all(paths.map(async (path) => [path, await ask(path).catch(() => undefined)] as const));
  return Object.fromEntries(answers.filter(([, answer]) => answer !== undefined)) as Record<string, Answer>;
}
