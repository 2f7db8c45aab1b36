/*
 * Checks how a process remembers what it works on: an origin is captured with type, title and
 * path, refreshed against the stores as they are now, and opened again with a word for how that
 * ended. Folders and documents are put into the stores before each test, while tasks come through
 * a lookup that is handed in.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useUiStore } from '@/foundation/screens/ui-store';
import { useFoldersStore } from '../folders/folders-store';
import { documentsBackend } from '../notes/documents-backend';
import { useDocumentsStore } from '../notes/documents-store';
import { toDocumentRow } from '../notes/rows/document-row';
import { captureProcessEntityOrigin, openEntityOrigin, refreshProcessEntityOrigin } from './entity-origin';

const note = (id: string, title: string, folderId: string | null = null) =>
  toDocumentRow({ _id: id, title, content: '', folderId });
const folder = (id: string, name: string, parent_id: string | null) => ({
  id,
  name,
  parent_id,
  user_id: '',
  mirror_flow_id: null,
  is_system_mirror: false,
  created_at: '',
  updated_at: '',
});

beforeEach(() => {
  useFoldersStore.setState({ folders: [folder('beds', 'Beds', 'garden'), folder('garden', 'Garden', null)] });
  // The second title is a Spanish placeholder in capitals, its accent written as a separate
  // combining mark. It still has to be shown as "Untitled".
  useDocumentsStore.setState({
    documents: [note('peas', 'Peas', 'beds'), note('new', 'SIN TI\u0301TULO')],
    archivedDocuments: [note('old', 'Old')],
  });
});
afterEach(() => vi.restoreAllMocks());

const tasks = {
  findTask: (id: string) => (id === 'sow' ? { title: ' Sow ', projectId: null } : undefined),
};

// Folders are named from the outside in, and a task without a project lies in the Inbox. An id
// that is found nowhere counts as a note, with the fallback title as its whole path.
test.each([
  ['peas', 'note', 'Peas', 'Notes / Garden / Beds / Peas'],
  ['new', 'note', 'Untitled', 'Notes / Untitled'],
  ['sow', 'task', 'Sow', 'Tasks / Inbox / Sow'],
  ['gone', 'note', 'Talk', 'Talk'],
])('work on %s belongs to the %s %s', (documentId, entityType, title, path) => {
  const origin = captureProcessEntityOrigin({ documentId, fallbackTitle: 'Talk', lookup: tasks });
  expect(origin).toMatchObject({ entityType, entityId: documentId, title, path });
});

test('a place is shown as it is now, but never as another kind of thing', () => {
  const origin = captureProcessEntityOrigin({ documentId: 'peas', fallbackTitle: '' }) ?? expect.fail();
  useDocumentsStore.setState({ documents: [note('peas', 'Beans')] });
  expect(refreshProcessEntityOrigin(origin).path).toBe('Notes / Beans');
  useDocumentsStore.setState({ documents: [] });
  // This lookup finds a task for whatever id it is asked. The origin is a note's, so the same
  // object has to come back.
  const lookup = { findTask: () => ({ title: 'Sow', projectId: null }) };
  expect(refreshProcessEntityOrigin(origin, lookup)).toBe(origin);
});

test('going back there ends in the place, or in a reason', async () => {
  expect(await openEntityOrigin(' peas ')).toBe('ok');
  expect(useUiStore.getState()).toMatchObject({ pendingOpenDocId: 'peas', pendingPage: 'dictate' });
  expect(await openEntityOrigin({ entityType: 'folder', entityId: 'beds' })).toBe('ok');
  expect(useFoldersStore.getState().selectedFolderId).toBe('beds');
  expect(await openEntityOrigin('old')).toBe('archived');
  expect(await openEntityOrigin(null)).toBe('missing');
  expect(await openEntityOrigin({ entityType: 'lead', entityId: 'card' })).toBe('unavailable');

  // The id below is in none of the stores, so the answer hangs on the backend, and the message of
  // its error decides between the outcomes.
  const get = vi.spyOn(documentsBackend, 'get');
  for (const [message, outcome] of [
    ['Document not found', 'deleted'],
    ['Not authorized', 'forbidden'],
    ['Failed to fetch', 'unavailable'],
  ] as const) {
    get.mockRejectedValueOnce(new Error(message));
    expect(await openEntityOrigin('unknown')).toBe(outcome);
  }
});
