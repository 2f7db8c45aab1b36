/**
 * Shows notes as the person left them on this device, with what the cloud doesn't have yet. Whoever writes on an older text is in
 * conflict with themselves.
 */
import { isVaultId } from '@host-shared/vault-ids';
import { textOrNull, textsOf } from '@/domain/unknown-value';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { takeLeftEdits } from '../entities/drafts/left-edits';
import {
  onUnsentEdits,
  readUnsentEdits,
  type UnsentEdit,
  unsentEdits,
  withUnsent,
} from '../entities/drafts/unsent-edits';
import { editorsOf, noteTarget } from '../open-editors/open-editors';
import type { DocumentRow } from './rows/document-row';

const type = 'note';

/**
 * Reads a note with its text. `listed` is what the lists show of it: with a whole text that waits here, nobody needs to ask the
 * cloud, which may be out of reach.
 */
export async function openWithUnsent(
  id: string,
  listed: DocumentRow | undefined,
  get: (id: string) => Promise<DocumentRow>,
): Promise<DocumentRow> {
  if (isVaultId(id)) return get(id);
  for (;;) {
    const before = await unsentOf(id);
    const row = listed && unsentText(before) !== null ? listed : await get(id);
    const now = unsentEdits(type).get(id) ?? [];
    // What was sent meanwhile may be missing in the cloud's answer.
    if (before.length === 0 || now.length > 0) return withEdits(row, now);
  }
}

/** None when the drafts can't be read: the note opens all the same. */
async function unsentOf(id: string): Promise<readonly UnsentEdit[]> {
  try {
    await takeLeftEdits();
    return await readUnsentEdits({ type, id });
  } catch (failure) {
    logErrorOnly('documents.unsent', failure);
    return [];
  }
}

function withEdits(row: DocumentRow, edits: readonly UnsentEdit[]): DocumentRow {
  const shown = { ...row, ...withUnsent({}, edits) };
  if (unsentText(edits) === null) return shown;
  const { content_hash: _cloudHash, ...unsent } = shown;
  return { ...unsent, content_state: 'full' };
}

/** True while the cloud lacks a text that was written into the note on this device, and may still take it. */
export function hasUnsentText(id: string): boolean {
  return unsentText(unsentEdits(type).get(id) ?? []) !== null;
}

function unsentText(edits: readonly UnsentEdit[]): string | null {
  return textOrNull(withUnsent({}, edits)['content']);
}

/**
 * Tells of each text that is written in one window, for the note's editors in the others: whoever went on there would write on the
 * text before.
 */
export function followUnsentTexts(show: (id: string, content: string, grownFrom: readonly string[]) => void): void {
  let followed: ReadonlyMap<string, string> = new Map();
  onUnsentEdits(type, () => {
    const before = followed;
    const all = [...unsentEdits(type)].flatMap(([id, edits]) => {
      const text = latestText(edits);
      return text ? [{ id, ...text }] : [];
    });
    followed = new Map(all.map(({ id, content }) => [id, content]));
    for (const { id, content, grownFrom } of all) {
      if (editorsOf(noteTarget(id)).length > 0) show(id, content, [...grownFrom, before.get(id) ?? content]);
    }
  });
}

/** Tells each name that a person gave a note and the cloud doesn't have yet. Gives the function that tells them again. */
export function followUnsentTitles(show: (id: string, title: string) => void): () => void {
  const tell = () => {
    for (const [id, edits] of unsentEdits(type)) {
      const title = textOrNull(withUnsent({}, edits)['title']);
      if (title !== null) show(id, title);
    }
  };
  onUnsentEdits(type, tell);
  return tell;
}

/** Undefined for two that don't know each other: each stays where it was written. */
function latestText(edits: readonly UnsentEdit[]) {
  const texts = edits.flatMap(({ desired, basis }) => {
    const content = textOrNull(desired['content']);
    return content === null ? [] : [{ content, grownFrom: textsOf(basis['content']) }];
  });
  const [latest, ...others] = texts.filter(
    ({ content }) => !texts.some(({ grownFrom }) => grownFrom.includes(content)),
  );
  return others.length === 0 ? latest : undefined;
}
