/*
 * Runs the transport against a fake backend whose answers are plain functions, and checks both
 * directions: long texts leave as stored bodies, and ids of bodies in an answer come back as
 * texts. The list of noted calls shows what was really sent and how often a body was read. The
 * faulty bodies must make the whole query fail, not yield a damaged text.
 */
import { expect, test } from 'vitest';
import { sha256Hex } from './digest';
import { createLargeDocumentTransport } from './large-document-transport';

/** A backend that notes its calls and answers each function as given. */
function backendOf(answers: Readonly<Record<string, (args: never) => unknown>>) {
  const calls: [name: string, args: object][] = [];
  const call = async (name: string, args: object) => {
    // Noted before the lookup, so a call to a function the backend lacks is in the list too.
    calls.push([name, args]);
    const answer = answers[name];
    if (!answer) throw new Error(`Could not find public function for '${name}'`);
    return answer(args as never);
  };
  return { calls, backend: createLargeDocumentTransport({ query: call, mutation: call }) };
}

const utf8 = (text: string) => new TextEncoder().encode(text);

test('a text goes along with its call up to 180,000 bytes, and a longer one only when the backend lacks it', async () => {
  const { calls, backend } = backendOf({
    'documentBodies:begin': () => ({ bodyId: 'b1', ready: true }),
    'documents:update': () => ({ contentBodyId: 'b1' }),
  });
  // 90,000 letters of two bytes each are exactly 180,000 bytes, which still go inline. The answer
  // names a body that was never sent here, so the transport tries to read it and fails; only the
  // first call matters, hence the `catch`.
  await backend.mutation('documents:update', { id: 'n1', content: 'é'.repeat(90_000) }).catch(() => undefined);
  expect(calls[0]).toEqual(['documents:update', { id: 'n1', content: 'é'.repeat(90_000), bodyProtocol: 1 }]);
  calls.length = 0;

  // One byte over the limit. The answer's `b1` is then filled from the text just sent, so no page
  // is read.
  const content = `${'é'.repeat(90_000)}a`;
  expect(await backend.mutation('documents:update', { id: 'n1', content })).toEqual({ content });
  // An older backend keeps no listings, which is no reason to lose the text.
  const names = ['documentBodies:begin', 'documents:setBodyListing', 'documents:update'];
  expect(calls.map(([name]) => name)).toEqual(names);
  expect(calls[2]?.[1]).toEqual({ id: 'n1', content: '', contentBodyId: 'b1', bodyProtocol: 1 });
});

const TEXTS = ['Hello ', 'garden ', '🌱'];

test.each([
  ['a part is missing', { partCount: 4 }, 'incomplete or inconsistent'],
  ['there are too many parts', { partCount: 2 }, 'incomplete or inconsistent'],
  ['a page is empty', { texts: [] }, 'incomplete or inconsistent'],
  ['a page is overfull', { texts: ['a', 'b', 'c', 'd', 'e'], partCount: 5 }, 'incomplete or inconsistent'],
  ['a part is no text', { texts: ['a', 'b', 3] }, 'incomplete or inconsistent'],
  ['it is longer than announced', { bytes: 16 }, 'exceeds its declared size'],
  ['it is shorter than announced', { bytes: 18 }, 'integrity check failed'],
  ['one letter is another', { texts: ['Hello ', 'gardon ', '🌱'] }, 'integrity check failed'],
  ['it is no plain text', { encoding: 'json' }, 'encoding is incompatible'],
])('a text is refused when %s', async (_, fault, message) => {
  const text = TEXTS.join('');
  // 6 + 7 + 4 bytes make 17, the emoji taking four. Each fault below changes one or two of these
  // fields and leaves the rest valid.
  const page = { partCount: 3, bytes: 17, texts: TEXTS, sha256: await sha256Hex(utf8(text)), encoding: 'text' };
  const answer = (change: object) =>
    backendOf({
      'documents:get': () => ({ title: 'Plan', contentBodyId: 'b1' }),
      'documentBodies:readPage': ({ offset }: { offset: number }) =>
        offset === 0 ? { ...page, ...change } : { ...page, texts: [] },
    }).backend.query('documents:get', { id: 'n1' });
  // The unchanged page must be accepted first; otherwise the refusals after it would prove nothing
  // about the fault.
  expect(await answer({})).toEqual({ title: 'Plan', content: text });
  await expect(answer(fault)).rejects.toThrow(message);
});

test('a text that changes while it is read is refused, and one that is named twice is read once', async () => {
  const segments = [{ text: 'Hello' }, { text: '🌱' }];
  const json = JSON.stringify(segments);
  const page = { partCount: 2, bytes: utf8(json).length, sha256: await sha256Hex(utf8(json)), encoding: 'json' };
  const cut = [json.slice(0, 5), json.slice(5)];
  // Read anew at every call, so setting it later alters the second page only, while the first
  // still announces the old hash.
  let changed = {};
  const { calls, backend } = backendOf({
    'documents:getVersion': () => ({
      snapshotJson: { transcription: { segmentsBodyId: 'b1' }, transcriptions: [{ segmentsBodyId: 'b1' }], other: 1 },
    }),
    'documentBodies:readPage': ({ offset }: { offset: number }) => ({
      ...page,
      texts: [cut[offset]],
      ...(offset > 0 && changed),
    }),
  });
  const version = () => backend.query('documents:getVersion', {});
  expect(await version()).toEqual({
    snapshotJson: { transcription: { segments }, transcriptions: [{ segments }], other: 1 },
  });
  // One call for the version and one for each of the two pages: the second mention of `b1` costs
  // nothing.
  expect(calls).toHaveLength(3);
  changed = { sha256: 'another' };
  await expect(version()).rejects.toThrow('incomplete or inconsistent');
});
