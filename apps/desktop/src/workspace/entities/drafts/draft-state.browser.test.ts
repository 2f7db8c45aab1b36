/*
 * Saves memos and one custom field against a test cloud and checks what became of each edit: which
 * requests went out, what the server then holds, what is left in the draft on disk, and which
 * notifications the person gets. Each test starts signed in, with a fresh memo whose id lies in
 * the shared `id`; the helpers read that variable when they are called, so reassigning it
 * redirects them. Faults are ordered from the cloud before the save that should meet them.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { connectToCloud } from '@dev/testing/cloud-page';
import { setAccountSession } from '@/foundation/account/account-session';
import { backendTokenOwner } from '@/foundation/cloud/backend/backend-token';
import { useNotificationsStore } from '@/foundation/failures/notifications';

/**
 * Static imports are evaluated before this line, so the modules below are imported dynamically, to
 * be reached only once the connection stands.
 */
const cloud = await connectToCloud();
const { memos } = await import('@dev/walk/memos');
const { backendMutation } = await import('@/foundation/cloud/backend/backend-client');
const { draftKeyOf } = await import('./draft-key');
const { stageEntityDraft } = await import('./draft-staging');
const { syncEntityDraft } = await import('./draft-sync');
const { readDraftRecord, updateDraftRecord } = await import('./draft-storage');
const { propertiesBackend } = await import('../properties-backend');

const UPDATE = 'memos:update';
const FAILED = 560;
let id = '';

beforeEach(async () => {
  useNotificationsStore.getState().clear();
  await cloud.signIn('ana@example.org');
  id = await newMemo();
});

async function newMemo(): Promise<string> {
  const { _id } = (await backendMutation('memos:create', { title: 'Plans', content: 'Peas' })) as { _id: string };
  await memos.open(_id);
  return _id;
}

/**
 * The filter on the id keeps writes to other memos out of the count.
 */
const updates = async () => (await cloud.requests()).filter(({ call, body }) => call === UPDATE && body.includes(id));
/**
 * A channel is deleted once nothing in it is wanted any more, so `{}` means that nothing is left
 * unsaved.
 */
const draft = async () => (await readDraftRecord(draftKeyOf({ type: 'memo', id }))).channels;

test('what the server finds too large waits until it is changed, and is told once', async () => {
  const errorData = { code: 'ROW_TOO_LARGE' };
  await cloud.order({ call: UPDATE, status: FAILED, body: { status: 'error', errorMessage: 'Too large', errorData } });
  await expect(memos.save(id, { title: 'Long' })).rejects.toThrow('Too large');
  // The channel remembers the refused values. As the same title is wanted again, it isn't
  // sendable, and the error comes from the record without a second request.
  await expect(memos.save(id, { title: 'Long' })).rejects.toThrow('Too large');
  expect(await updates()).toHaveLength(1);
  expect(useNotificationsStore.getState().items).toHaveLength(1);
  // Another title no longer equals the refused one, which makes the channel sendable again.
  await memos.save(id, { title: 'Short' });
  expect(await memos.open(id)).toMatchObject({ title: 'Short' });
  expect(await draft()).toEqual({});
});

test.each([
  ['written', { call: UPDATE, status: FAILED, body: { status: 'error', errorMessage: 'Not now' } }],
  ['read', { call: 'memos:get', status: 503, body: 'Not now' }],
])('the offer to save again what couldn’t be %s ends with the last save that it was for', async (_step, fault) => {
  const offers = () => useNotificationsStore.getState().items.filter(({ actionId, read }) => actionId && !read);
  const other = await newMemo();
  // Both memos are left with an unsent edit, yet they share one offer.
  for (const memo of [id, other]) {
    await cloud.order(fault);
    await expect(memos.save(memo, { title: 'Later' })).rejects.toThrow('Not now');
  }
  expect(offers()).toHaveLength(1);
  await memos.save(other, { title: 'Now' });
  // The look at what is still waiting runs unawaited after the save. Without this pause, the check
  // below would pass before a wrongly ended offer could show.
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(offers()).toHaveLength(1);
  await memos.save(id, { title: 'Now' });
  await expect.poll(offers).toEqual([]);
});

test('a text that was turned down is not sent again in the same sitting', async () => {
  await backendMutation(UPDATE, { id, patch: { content: 'Theirs' } });
  const save = () => memos.save(id, { content: 'Mine' }, { id: 'sitting', basis: 'Peas' }, 'Peas');
  await expect(save()).rejects.toThrow('kept as a version');
  // The direct mutation above is the same call for the same memo, so it is counted too. That is
  // why lengths are compared instead of a fixed number.
  const sent = await updates();
  await expect(save()).rejects.toThrow('kept as a version');
  expect(await updates()).toHaveLength(sent.length);
});

test('a rename is saved although the text beside it is turned down', async () => {
  // The window knows their text already, but the person writes on one that was opened before it.
  await backendMutation(UPDATE, { id, patch: { content: 'Theirs' } });
  await memos.open(id);
  const changes = { title: 'Renamed', content: 'Mine' };
  const save = memos.save(id, changes, { id: 'another sitting', basis: 'Peas' }, 'Peas');
  // The sync collects this failure and throws it only when no channel is sendable any more. By
  // then the title has gone out without the text.
  await expect(save).rejects.toThrow('kept as a version');
  expect(await memos.open(id)).toMatchObject({ title: 'Renamed', content: 'Theirs' });
});

test('a write that an earlier version left half told becomes a question, and the next save answers it', async () => {
  // `submitted` has to be true, or the sync would pass over the channel.
  const channel = {
    base: {},
    desired: { title: 'Mine' },
    revision: 1,
    counter: 1,
    windowId: 'w',
    submitted: true,
    meta: [{}],
  };
  await updateDraftRecord(draftKeyOf({ type: 'memo', id }), ({ channels }) => {
    // With only an id, the write lacks its patch, remote, source and meta, so it can't be
    // repeated. Each wanted field is turned into a conflict instead.
    channels['domain:memo'] = { ...channel, sending: { id: 'half' } as never };
  });
  await expect(syncEntityDraft({ type: 'memo', id })).rejects.toThrow('Saved: "Plans", yours: "Mine"');
  await memos.save(id, { title: 'Decided' });
  expect(await memos.open(id)).toMatchObject({ title: 'Decided' });
});

test('an edit never reaches the account that signs in after it, and is sent when its own is back', async () => {
  // Holds the read back, so that the account can change after the edit is staged and before its
  // write is prepared.
  await cloud.order({ call: 'memos:get', delayMs: 500 });
  // The expectation is attached at once, since the rejection may come while the other sign-in is
  // still awaited.
  const saving = expect(memos.save(id, { title: 'Of Ana' })).rejects.toThrow('Somebody else signed in');
  await vi.waitFor(async () => expect(await draft()).not.toEqual({}));
  await cloud.signIn('ben@example.org');
  await saving;
  expect(await updates()).toEqual([]);
  await cloud.signIn('ana@example.org');
  // Nobody saves again here: the draft left on disk is sent by the retry that follows the sign-in.
  await vi.waitFor(async () => expect(await memos.open(id)).toMatchObject({ title: 'Of Ana' }), 10_000);
});

test('whenever the account changes during a save, nothing of it goes out in the name of the next one', async () => {
  const token = await (await fetch(`${cloud.url}/control/token`, { method: 'POST', body: 'ben@example.org' })).text();
  const ben = backendTokenOwner(token) ?? '';
  // Taken before the spy is set, as the replacement would otherwise call itself.
  const { get } = IDBObjectStore.prototype;
  // Each round changes the account at another read: with 3, two reads finish as Ana and the third
  // brings Ben.
  for (let moment = 1; moment <= 8; moment += 1) {
    await cloud.signIn('ana@example.org');
    id = await newMemo();
    // The first try gets lost, so the second one begins with what is on disk.
    await cloud.order({ call: UPDATE, cutAfterBytes: 0, times: 9 });
    await memos.save(id, { title: 'Secret' }).catch(() => undefined);
    await cloud.calm();
    let reads = 0;
    const spy = vi.spyOn(IDBObjectStore.prototype, 'get').mockImplementation(function (this: IDBObjectStore, key) {
      const request = get.call(this, key);
      reads += 1;
      // This listener is attached before the caller gets the request, so the session has changed
      // before the caller's own handler sees the result.
      if (reads === moment) request.addEventListener('success', () => void setAccountSession({ ownerId: ben, token }));
      return request;
    });
    await memos.save(id, { title: 'Secret' }).catch(() => undefined);
    spy.mockRestore();
  }
  const secrets = (await cloud.requests()).filter(({ body }) => body.includes('Secret'));
  const owners = secrets.map(({ headers }) => backendTokenOwner(headers['authorization']?.slice(7) ?? null));
  // Keeps the next check from passing on an empty list. More than 8 requests in eight rounds also
  // means that some round sent at least twice.
  expect(owners.length).toBeGreaterThan(8);
  expect(owners).not.toContain(ben);
});

test('edits of an earlier version wait for the person, and are never sent unasked', async () => {
  // Listed out of order on purpose: by `order`, "Older" with its tags comes first and "Newer" then
  // replaces only the title, which gives the draft expected below.
  const operations = [
    { id: '2', kind: 'memo:save', args: [{ title: 'Newer' }], order: 2 },
    { id: '1', kind: 'memo:save', args: [{ title: 'Older', tags: ['old'] }], order: 1 },
    { id: '3', kind: 'memo:save', args: [{ content: 'Sent long ago' }], confirmed: true },
  ];
  localStorage.setItem(draftKeyOf({ type: 'memo', id }), JSON.stringify(operations));
  // Saving an unrelated field brings the old edits into the draft, but only the folder reaches the
  // server.
  await memos.save(id, { folderId: 'garden' });
  expect(await memos.open(id)).toMatchObject({ title: 'Plans', folderId: 'garden', tags: [] });
  expect(await draft()).toMatchObject({ 'domain:memo': { desired: { title: 'Newer', tags: ['old'] } } });
  // Naming the same fields is the person's decision, so nothing of the old edits stays behind.
  await memos.save(id, { title: 'Newer', tags: [] });
  expect(await memos.open(id)).toMatchObject({ title: 'Newer' });
  expect(await draft()).toEqual({});
});

test('a custom field that another device changed meanwhile is merged like the rest', async () => {
  const entity = { type: 'memo', id };
  const write = (value: unknown, meta: object) => {
    const edit = {
      patch: { value },
      snapshot: { fields: {}, revision: null },
      meta: [{ entity, removed: false, ...meta }],
    };
    return stageEntityDraft(entity, 'property:people', edit);
  };
  await write(['Ana'], { definition: { key: 'people' } });
  const saved = (await syncEntityDraft(entity)).get('property:people');
  expect(saved).toMatchObject({ status: 'saved', revision: 1, value: ['Ana'] });
  const { fieldId } = saved as { fieldId: string };

  // Stands for the other device: it bypasses the drafts and takes the field from revision 1 to 2.
  const others = { entity, fieldId, value: ['Ana', 'Ben'], removed: false, expectedRevision: 1, operationId: 'other' };
  const changed = vi.fn();
  window.addEventListener('quenvarlis:properties-changed', changed, { once: true });
  await propertiesBackend.write(others);
  expect(changed).toHaveBeenCalled();
  await write(['Ana', 'Ben'], { fieldId });
  // Both sides want the same value, so nothing has to be written and the revision stays 2 instead
  // of becoming 3.
  expect((await syncEntityDraft(entity)).get('property:people')).toMatchObject({ fieldId, revision: 2 });
});
