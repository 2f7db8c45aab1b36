/*
 * Checks what the client puts on the wire and how it reports what goes wrong, against a test cloud
 * that records the requests it gets. A test first orders replies, then makes the calls that use
 * them up, and reads `cloud.requests` to see headers and bodies as they arrived. Since that list
 * grows with each request, its length also proves that a refused call sent nothing.
 */
import { expect, test } from 'vitest';
import { sentForm, signedInClient } from '../../../dev/testing/cloud-client';
import type { RequestHook } from './client';

const USAGE = '/v1/usage';

/**
 * Repeats once after any failure; what the second attempt throws reaches the caller.
 */
const twice: RequestHook = ({ run }) => run().catch(() => run());

test('a repeated attempt reads the token again and keeps its key', async () => {
  let asked = 0;
  const { client, cloud } = await signedInClient({
    requestHook: twice,
    tokenProvider: async () => `token ${++asked}`,
    localeProvider: () => 'es',
    clientProvider: () => 'desktop/linux/1.0',
    adminTokenProvider: () => 'operator',
  });
  cloud.order({ call: USAGE, status: 401 });
  cloud.order({ call: USAGE, status: 200, body: { used: 3 } });
  await expect(client.postJson(USAGE, { text: 'Año' })).resolves.toEqual({ used: 3 });

  const [first, second] = cloud.requests;
  const ours = { 'content-type': 'application/json', 'x-quenvarlis-locale': 'es' };
  expect(first).toMatchObject({ body: '{"text":"Año"}', headers: { ...ours, authorization: 'Bearer token 1' } });
  // Only the token differs. `sendJson` makes the key before the hook runs, so both attempts share
  // it, while `send` asks `tokenProvider` again each time.
  expect(second?.headers).toEqual({ ...first?.headers, authorization: 'Bearer token 2' });
  expect(first?.headers['idempotency-key']).toMatch(/^[\da-f-]{36}$/);
  expect(first?.headers).toHaveProperty('x-quenvarlis-client', 'desktop/linux/1.0');
  expect(first?.headers).not.toHaveProperty('x-quenvarlis-admin-token');

  // Nothing was ordered for this path, so both attempts get 404 and the second failure comes out.
  // The prefix `/v1/admin/` is what adds the operator's token.
  await expect(client.get('/v1/admin/overview')).rejects.toThrow('API error 404: Not Found');
  expect(cloud.requests.at(-1)?.headers).toHaveProperty('x-quenvarlis-admin-token', 'operator');
});

test('each kind of request says how it wants its answer', async () => {
  const { client, cloud } = await signedInClient();
  const answer = (status: number, body?: unknown) => cloud.order({ call: USAGE, status, body });

  answer(206, 'ñandú');
  const blob = await client.getBlobRange(USAGE, { start: 100 });
  expect(await blob.text()).toBe('ñandú');
  expect(cloud.requests.at(-1)?.headers).toHaveProperty('range', 'bytes=100-');

  // `delete` reads text and parses it leniently, so a reply without a body gives undefined;
  // `response.json()` would throw here.
  answer(204);
  await expect(client.delete(USAGE)).resolves.toBeUndefined();
  answer(200, { deleted: true });
  await expect(client.delete(USAGE)).resolves.toEqual({ deleted: true });

  answer(200, {});
  await client.putBlob(USAGE, new TextEncoder().encode('bytes'));
  const raw = { 'content-type': 'application/octet-stream' };
  expect(cloud.requests.at(-1)).toMatchObject({ method: 'PUT', body: 'bytes', headers: raw });

  const form = new FormData();
  form.set('request_id', 'abc');
  answer(200, 'no JSON');
  // The syntax error comes out unwrapped, because `readOrThrow` turns only a TimeoutError or
  // TypeError into a network failure. The request itself had arrived, so its key can still be
  // checked.
  await expect(client.postFormData(USAGE, form)).rejects.toThrow(SyntaxError);
  expect(cloud.requests.at(-1)?.headers).toHaveProperty('idempotency-key', 'abc');
  await expect(sentForm(cloud.requests.at(-1)!)).resolves.toEqual([['request_id', 'abc']]);
});

test('a refusal tells what its body and headers say', async () => {
  const { client, cloud } = await signedInClient();
  const coded = (code: string) => ({ 'x-quenvarlis-error-code': code });
  const lost = { reason: 'taken_over', revokedAt: 12, takenBy: { device: 'phone', app: 'ios' } };
  const lostHeaders = {
    'x-quenvarlis-capture-reason': 'taken_over',
    'x-quenvarlis-capture-revoked-at': '12',
    'x-quenvarlis-capture-taken-by': 'phone/ios',
  };
  // No part is usable: the reason and the device aren't in the known lists, and "12a" isn't all
  // digits. Only then is the body asked.
  const unknownHeaders = {
    'x-quenvarlis-capture-reason': 'bored',
    'x-quenvarlis-capture-revoked-at': '12a',
    'x-quenvarlis-capture-taken-by': 'watch/ios',
  };
  // The fraction is cut off, so 12.7 becomes the 12 that `lost` expects.
  const lostBody = { reason: 'taken_over', revoked_at: 12.7, taken_by: lost.takenBy };
  // With a code in both body and header, the body's wins. The last rows read the same capture from
  // headers and from the body, and show that one wrapped in an array is ignored.
  const cases = [
    [{ body: '<h1>Bad gateway</h1>' }, { message: 'API error 500: <h1>Bad gateway</h1>', code: '', body: undefined }],
    [{ headers: coded('Y') }, { message: 'API error 500: ', code: 'Y', stage: undefined }],
    [{ body: { detail: { field: 'x' } } }, { message: 'API error 500: {"field":"x"}' }],
    [
      { body: { error: { code: 'X' } }, headers: coded('Y') },
      { message: /{"error"/, code: 'X' },
    ],
    [
      { body: { detail: null }, headers: { 'x-quenvarlis-error-stage': 'ocr' } },
      { message: /null/, stage: 'ocr' },
    ],
    [{ headers: lostHeaders }, { capture: lost }],
    [{ body: { capture: lostBody }, headers: unknownHeaders }, { capture: lost }],
    [{ body: { capture: [lostBody] } }, { capture: undefined }],
  ] as const;
  for (const [answer, told] of cases) {
    cloud.order({ call: USAGE, status: 500, ...answer });
    // Rows that name no message fall back to the common prefix. A string is looked for anywhere in
    // the message, not compared whole.
    const { message = /^API error 500: /, ...fields } = { message: undefined, ...told };
    const failure: unknown = await client.get(USAGE).catch((error: unknown) => error);
    expect(failure).toMatchObject({ name: 'ApiError', status: 500, ...fields });
    expect((failure as Error).message).toMatch(message);
  }
});

test('a lost or slow line is a network failure, and a cancelled request is none', async () => {
  const { client, cloud } = await signedInClient();
  const lost = { name: 'ApiNetworkError', method: 'GET', url: expect.stringMatching(/^http:.*\/v1\/usage$/) };
  cloud.order({ call: USAGE, cutAfterBytes: 3 });
  await expect(client.get(USAGE)).rejects.toMatchObject(lost);
  // One silent reply is for the request that times out, the other for the one cancelled below.
  cloud.order({ call: USAGE, silent: true, times: 2 });
  const { signal } = new AbortController();
  // The caller's signal never aborts, so the time limit must still work when both are joined. Its
  // TimeoutError is wrapped as the cause; only an AbortError passes through `fetchOrThrow` as it
  // is.
  await expect(client.get(USAGE, { signal, timeoutMs: 20 })).rejects.toMatchObject({
    ...lost,
    cause: { name: 'TimeoutError' },
  });

  const cancelled = new AbortController();
  const waiting = client.postFormData(USAGE, new FormData(), { signal: cancelled.signal, timeoutMs: 20_000 });
  // Waits until the upload has arrived, after the cut and the timed-out request, so that the abort
  // hits a request under way and not one still being prepared.
  await expect.poll(() => cloud.requests.length).toBe(3);
  cancelled.abort();
  await expect(waiting).rejects.toMatchObject({ name: 'AbortError' });
  await expect(client.get(USAGE, { signal: cancelled.signal })).rejects.toMatchObject({ name: 'AbortError' });
  await expect(client.get('/v1/reader/../usage')).rejects.toThrow('Not a path of the API');
  const noToken = new Error('Another account');
  await expect(client.postJson(USAGE, {}, { beforeSend: () => Promise.reject(noToken) })).rejects.toBe(noToken);
  // Still three: the aborted signal, the dot segment and the failing `beforeSend` each ended their
  // call before anything reached the server.
  expect(cloud.requests).toHaveLength(3);

  // With the server gone, `fetch` itself fails, and the caller sees the same error as for a reply
  // cut short.
  await cloud.close();
  await expect(client.get(USAGE)).rejects.toMatchObject(lost);
});
