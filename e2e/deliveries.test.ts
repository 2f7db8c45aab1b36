/** What the app writes into the open note: once, at its place, beside the person who types, and taken back when asked. */
import {
  command,
  eventsOf,
  lastEvent,
  messagesOf,
  noteText,
  type PhoneInHand,
  phoneWithNote,
  placeOf,
  select,
} from '@dev/testing/phone';
import type { Page } from 'playwright-core';
import { afterEach, expect, test } from 'vitest';

let hand: PhoneInHand;
afterEach(() => hand.close());

async function openNote(text: string): Promise<Page> {
  hand = await phoneWithNote(text);
  return hand.open();
}

test('a text that comes twice stands there once, also when the page was killed before it could answer', async () => {
  let page = await openNote('Start\n');
  const text = { deliveryId: 'a', text: 'Heard' };
  await Promise.all([command(page, 'insert', text), command(page, 'insert', text)]);
  await command(page, 'insert', text);
  expect(await eventsOf(page, 'inserted')).toEqual(Array(3).fill({ type: 'inserted', deliveryId: 'a' }));

  hand.phone.setFaults({ appendsCutOff: true, receiptsMissing: true });
  await page.evaluate(() => void window.__quenvarEditor?.command({ id: 'insert', deliveryId: 'b', text: 'again' }));
  expect(await eventsOf(page, 'inserted')).toHaveLength(3);
  await hand.kill();
  hand.phone.setFaults({});
  page = await hand.open();
  await command(page, 'insert', text);
  await command(page, 'insert', { deliveryId: 'b', text: 'again' });
  expect(await eventsOf(page, 'inserted')).toHaveLength(2);
  expect(await noteText(page)).toBe('Start Heard again\n');
});

test('texts for one remembered place stand in their order, whatever is typed before them', async () => {
  const page = await openNote('xy\n\nEnd\n');
  await select(page, 'x|y');
  await command(page, 'captureContext');
  const { slot } = await lastEvent(page, 'captureContext');
  await command(page, 'insert', { deliveryId: '1', slot, text: 'one' });
  await select(page, '|x');
  await page.keyboard.type('Typed ');
  await command(page, 'insert', { deliveryId: '2', slot, text: 'two\r\nlines\n\nthree' });
  expect(await noteText(page)).toBe('Typed x one two lines\n\nthree y\n\nEnd\n');
  await command(page, 'insert', { deliveryId: '3', slot, text: '- four', markdown: true });
  await command(page, 'insert', { deliveryId: '4', slot, text: '**five**', markdown: true });
  await command(page, 'insert', { deliveryId: '5', slot, text: 'six' });
  expect(await noteText(page)).toBe('Typed x one two lines\n\nthree y\n\n* four\n\n**five**\n\nsix\n\nEnd\n');
});

test('a text lands in a cell, in code and in bold words as if it were typed there', async () => {
  const page = await openNote('**ab**\n\n| a | b |\n| - | - |\n| x | y |\n\n```\ncode\n```\n');
  for (const [words, text] of [
    ['a|b', 'said'],
    ['x|', 'one\n\ntwo'],
    ['|code', 'a\n\n  b\n'],
  ] as const) {
    await select(page, words);
    await command(page, 'captureContext');
    const { slot } = await lastEvent(page, 'captureContext');
    await command(page, 'insert', { deliveryId: words, slot, text });
  }
  expect(await noteText(page)).toMatch(
    /^\*\*a said b\*\*\n\n\|[^]*\| x one<br>two *\| y *\|\n\n```\na\n\n {2}b\ncode\n```\n$/,
  );
});

test('a transcript lands once, behind the block of its place, and a summary above it', async () => {
  const page = await openNote('One\n\nTwo\n');
  await select(page, 'O|ne');
  await command(page, 'captureContext');
  const { slot } = await lastEvent(page, 'captureContext');
  const turns = Array.from({ length: 400 }, (_, start) => ({
    speakerId: '1',
    name: 'Ana',
    text: `Words ${'x'.repeat(300)}`,
    start,
  }));
  const block = { blockId: 'tx-1', label: 'Talk', source: 'mic', turns };
  await Promise.all(['a', 'b'].map((deliveryId) => command(page, 'insert', { deliveryId, slot, block })));
  await command(page, 'insert', { deliveryId: 'c', text: '**Summary**', markdown: true, beforeBlock: 'tx-1' });
  await command(page, 'insert', { deliveryId: 'd', block: { blockId: 'tx-2', label: 'Note', text: 'Said' } });
  await command(page, 'insert', { deliveryId: 'e', block: { blockId: 'tx-3', label: 'Note', text: '' } });
  const answers = await eventsOf(page, 'inserted');
  expect(answers).toHaveLength(5);
  expect(answers.filter(({ error }) => error)).toEqual([{ type: 'inserted', deliveryId: 'e', error: 'insert_failed' }]);
  await hand.kill();
  const text = (await noteText(await hand.open())) ?? '';
  expect(text.replace(/<section[^]*?data-block-id="([^"]*)"[^]*?<\/section>/g, '$1')).toMatch(
    /^One\n\n\*\*Summary\*\*\n\ntx-1\n\n(?:<br \/>\n\n)?Two\n\ntx-2\n/,
  );
  expect(text.match(/class="qv-turn"/g)).toHaveLength(400);
});

test('the app learns where the caret is in the text', async () => {
  const page = await openNote('Start\n');
  for (const marked of [
    '---\ntags: [a]\n---\n\nA **bo§ld** word\n',
    'A **bold§** word\n',
    '§Start\n',
    '| a | b |\n|---|:-:|\n| one | tw§o |\n',
    '|a|b|\n|-|-|\n|one|2§|\n',
    '| a | b |\n| - | - |\n| 1 | § |\n',
    '> [!info] Care§ful\n> with it\n',
    '<aside class="qv-callout"><p>Hel§lo</p></aside>\n\nEnd\n',
    '<aside class="qv-callout"><p>§Hello</p></aside>\n\nEnd\n',
    'See [[quenvarlis:note:a|Plan]]§ today\n',
    'See §[[quenvarlis:note:a|Plan]] today\n',
    'a *§ b\n\nEnd\n',
    'a - §b\n\nEnd\n',
    'See https://example.org/a_b§\n',
    'See <https://exam§ple.org> and __b__ *c*\n',
    'At §www.example.org today\n',
    'a §_b_ c\n',
    'A&nbsp;tea &amp; m§ore\n',
    "So§me [tea](/a 'b')\n",
    'One\n\n§<br />\n\nTwo\n',
    '§',
  ]) {
    const text = marked.replace('§', '');
    await command(page, 'content', { value: marked.replace('§<br />', '§') });
    const caret = await placeOf(page, '§');
    await command(page, 'content', { value: text });
    await command(page, 'restoreView', { from: caret });
    await command(page, 'captureContext');
    const { anchor, body } = await lastEvent(page, 'captureContext');
    expect([body, String(body).slice(0, Number(anchor))]).toEqual([text, marked.split('§')[0]]);
  }
  await page.keyboard.type('Said ');
  await command(page, 'captureContext');
  expect(await lastEvent(page, 'captureContext')).toMatchObject({ anchor: 5, body: 'Said \n' });
});

test('texts are taken back while nobody changed them, and an undo returns them to the note and to the app’s books', async () => {
  const page = await openNote('Start\n');
  for (const [deliveryId, text] of Object.entries({ a: 'one', b: 'two', c: 'three\n\nfour' })) {
    await command(page, 'insert', { deliveryId, text });
  }
  await select(page, 'on|e');
  await page.keyboard.type('!');
  await command(page, 'retract', { ids: ['a'] });
  await command(page, 'retract', { ids: ['c', 'b', 'unknown'] });
  expect(await eventsOf(page, 'retracted')).toEqual([{ type: 'retracted', ids: ['c', 'b'] }]);
  expect(await noteText(page)).toBe('Start on!e\n');

  await command(page, 'AND-053');
  expect(await noteText(page)).toBe('Start on!e two three\n\nfour\n');
  const reported = async () =>
    (await messagesOf(page)).filter(({ kind }) => kind === 'compact').map(({ payload }) => payload['deliveries']);
  await expect.poll(reported).toContainEqual(['b', 'c']);
  await hand.kill();
  const reopened = await hand.open();
  await command(reopened, 'insert', { deliveryId: 'c', text: 'three' });
  expect(await noteText(reopened)).toBe('Start on!e two three\n\nfour\n');
});

test('only the text of a delivery is taken back, as often as it was returned, and words like it beside it stay', async () => {
  const page = await openNote('Start\n');
  for (const deliveryId of ['a', 'b', 'c']) await command(page, 'insert', { deliveryId, text: 'yes' });
  await command(page, 'retract', { ids: ['b', 'b'] });
  expect(await noteText(page)).toBe('Start yes yes\n');
  await command(page, 'AND-053');
  await command(page, 'retract', { ids: ['b'] });
  expect(await eventsOf(page, 'retracted')).toEqual(Array(2).fill({ type: 'retracted', ids: ['b'] }));

  // The words behind it are another delivery, not the one that was taken back.
  await select(page, '|Start');
  await page.keyboard.type('A ');
  await command(page, 'insert', { deliveryId: 'b', text: 'no' });
  expect(await noteText(page)).toBe('A Start yes yes no\n');
});

test('a reviewed version takes the note’s place only while the note is what was reviewed', async () => {
  const page = await openNote('# Plan\n\n* one\n');
  const version = { text: '# Plan\n\n* one\n* two\n', title: 'New plan' };
  await command(page, 'insert', { ...version, deliveryId: 'a', replace: '# Plan\n' });
  expect(await lastEvent(page, 'inserted')).toMatchObject({ error: 'note_changed_review_again' });
  expect(await eventsOf(page, 'titleChanged')).toEqual([]);
  expect(await noteText(page)).toBe('# Plan\n\n* one\n');

  // Written otherwise, but the same note.
  await command(page, 'insert', { ...version, deliveryId: 'a', replace: 'Plan\n====\n\n- one\n' });
  expect(await lastEvent(page, 'inserted')).toEqual({ type: 'inserted', deliveryId: 'a' });
  expect(await lastEvent(page, 'titleChanged')).toMatchObject({ title: 'New plan' });
  expect(await noteText(page)).toBe(version.text);
  expect((await messagesOf(page)).findLast(({ kind }) => kind === 'compact')?.payload['title']).toBe('New plan');
  await command(page, 'AND-053');
  expect(await noteText(page)).toBe('# Plan\n\n* one\n');
});

test('the assistant gets exactly the selected words, in their place', async () => {
  const page = await openNote(
    'A **bold** word\n\n| a | b |\n|---|---|\n| one two | x |\n\nSee https://example.org\n\nme@example.org\n',
  );
  for (const words of ['two', 'bold', 'a', 'See https://example.org', 'me@example.org', 'example.org']) {
    await select(page, words);
    await command(page, 'assistantContext', { action: 'shorten', value: 'Shorter' });
    const context = await lastEvent(page, 'assistantContext');
    expect(context).toMatchObject({ selection: words, prompt: 'Shorter', range: { text: words }, saved: true });
  }
  await command(page, 'assistantContext', { inspector: true });
  expect(await lastEvent(page, 'assistantContext')).toMatchObject({ range: null, saved: false });
});

test('a word that is being composed keeps its letters when a text lands beside it or in its line', async () => {
  const page = await openNote('One\n\nTwo\n');
  const keyboard = await page.context().newCDPSession(page);
  const compose = (text: string) =>
    keyboard.send('Input.imeSetComposition', { text, selectionStart: text.length, selectionEnd: text.length });
  await select(page, 'One|');
  await compose(' w');
  await command(page, 'insert', { deliveryId: 'a', text: 'below' });
  await compose(' wo');
  await command(page, 'captureContext');
  const { slot } = await lastEvent(page, 'captureContext');
  await command(page, 'insert', { deliveryId: 'b', slot, text: 'heard' });
  await compose(' x');
  await keyboard.send('Input.insertText', { text: ' xyz' });
  expect(await noteText(page)).toBe('One wo heard xyz\n\nTwo below\n');
});
