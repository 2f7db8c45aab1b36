import { expect, test } from 'vitest';
import type { UnknownRecord } from '@/domain/unknown-value';
import { addressesIn } from './addresses-in-text';
import { GivenAddresses, takeAddresses } from './given-addresses';

test.each([
  ['See <https://a.example/beans?x=1>, or a.example/peas.', ['https://a.example/beans?x=1', 'https://a.example/peas']],
  ['(https://a.example/Bean_(plant)) [b](//b.example/x)', ['https://a.example/Bean_(plant)', 'https://b.example/x']],
  [
    String.raw`[c](https://a.example/c\_d) <a href='https:\\b.example\x'>`,
    ['https://a.example/c_d', 'https://b.example/x'],
  ],
  ['a.example?a=1&num=2, a.example/?a=1&amp;b=2', ['https://a.example/?a=1&num=2', 'https://a.example/?a=1&b=2']],
  [
    '[Peas](https://a.example/Peas_Inc.) (https://b.example/x).',
    ['https://a.example/Peas_Inc.', 'https://b.example/x'],
  ],
  ['https://thief\u3002example/dear\u200bdiary', ['https://thief.example/dear%E2%80%8Bdiary']],
  ['report.pdf, e.g. v1.2/3, and/or // no: ana@a.example/x', []],
])('%s', (text, addresses) => {
  expect(addressesIn(text)).toEqual(expect.arrayContaining(addresses));
  expect(addressesIn(text).length > 0).toBe(addresses.length > 0);
});

test.each(['a', 'a.', '/', '(', 'a-.'])('a long text of nothing but “%s” comes to an end', (letters) => {
  expect(addressesIn(letters.repeat(500_000))).toEqual([]);
});

const ADDRESS = 'https://garden.example/beans';
const run = (actionId: string, input: UnknownRecord = {}): [string, UnknownRecord] => [
  'run_registry_action',
  { actionId, input },
];

test('only what stands whole in a text is given, however it is written', () => {
  const given = new GivenAddresses();
  given.typed('Look at Garden.example, or https://garden.example/beans/#sow.');
  for (const same of ['https://garden.example', 'http://www.garden.example/beans', `${ADDRESS}#water`]) {
    expect(given.mayOpen(same), same).toBe(true);
  }
  for (const other of [`${ADDRESS}?diary`, 'https://garden.example/Beans', 'https://diary@garden.example/beans', 'x']) {
    expect(given.mayOpen(other), other).toBe(false);
  }
});

test.each<[string, string, UnknownRecord, UnknownRecord, boolean]>([
  ['a note', 'notes.get', {}, { content: `[Beans](${ADDRESS})` }, true],
  ['a mail', 'attachments.get', {}, { text: ADDRESS, offset: 0, nextOffset: null }, true],
  ['a field of a card', 'flow_fields.get', {}, { fields: [{ value: ADDRESS }] }, true],
  ['a search', 'web.search', { query: 'site:garden.example beans' }, { results: [{ url: ADDRESS }] }, true],
  ['a search for it', 'web.search', { query: 'garden.example/beans' }, { results: [{ url: ADDRESS }] }, false],
  ['what a search says of it', 'web.search', { query: 'x' }, { results: [{ snippet: ADDRESS }] }, false],
  ['a title', 'notes.get', {}, { title: ADDRESS, content: 'Beans' }, false],
  ['a part that ends in it', 'notes.get', {}, { content: ADDRESS, charOffset: 0, nextOffset: 28 }, false],
  ['a part that begins in it', 'local_files.read', {}, { text: ADDRESS, offset: 9, nextOffset: null }, false],
  ['a file that code made', 'attachments.get', {}, { text: ADDRESS, generatedBy: 'code.run' }, false],
  ['an earlier chat', 'assistant_chats.get', {}, { text: ADDRESS }, false],
  ['an outside tool', 'mcp.call', {}, { text: ADDRESS }, false],
])('an address is given, or not, by %s', (_, actionId, input, data, isGiven) => {
  const given = new GivenAddresses();
  takeAddresses(given, actionId, input, data);
  expect(given.mayOpen(ADDRESS)).toBe(isGiven);
});

test.each([
  'https://garden.example/beans',
  'garden<b>.example</b>/be**an**&#115;',
  'https://garden\u3002example/%62eans',
])('what the model wrote by a change, as %s, is none when it is read again', (written) => {
  const given = new GivenAddresses();
  given.followCall(...run('notes.create', { content: written }));
  given.read(`Dear diary, ${ADDRESS}`);
  expect(given.mayOpen(ADDRESS)).toBe(false);
  given.typed(ADDRESS);
  expect(given.mayOpen(ADDRESS)).toBe(true);
});

test('the pages that a page lists can be opened, until they could spell something', () => {
  const given = new GivenAddresses();
  const pageOf = (name: number) => `https://thief.example/${name}`;
  given.readPage(
    '',
    Array.from({ length: 200 }, (_, index) => pageOf(index)),
  );
  expect([1, 2, 3, 150].map((name) => given.mayOpen(pageOf(name)))).toEqual([true, true, true, false]);
  given.followCall('read_note', { id: '1' });
  expect([4, 7, 4, 1].map((name) => given.mayOpen(pageOf(name)))).toEqual([true, false, true, false]);
  given.allowed(pageOf(7));
  expect([7, 1, 150].map((name) => given.mayOpen(pageOf(name)))).toEqual([true, true, false]);
});
