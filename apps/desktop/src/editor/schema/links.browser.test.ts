/*
 * Checks that links keep their addresses through edits, through writing without a source and
 * through reopening. It also checks that text typed at a link's edge stays outside it, and that an
 * unsafe address is kept in the note but not given to the page.
 */
import { expect, test } from 'vitest';
import { openNote } from '@dev/testing/editor';
import { noteMarkdown } from '@dev/testing/markdown';

test('addresses survive an edit beside them', async () => {
  // Without raw, the "\b" in these addresses would be a backspace character and not a backslash
  // and a letter.
  const { raw } = String;
  const cases = [
    ['See https://x.org/a_b?c=1&d=2, www.x.org (https://x.org/a_(b)) and me@x.org'],
    ['one\n**https://x.org** *https://x.org*.'],
    ['<https://x.org>', 'https://x.org'],
    // Bare, it would take in what follows.
    ['https://a.org https://b.org https://c.org <https://x.org>b and <https://x.org>**b**'],
    [raw`[a](https://x.org/a\b) [b](https://x.org/a|b)`],
    [raw`<https://x.org/a\b>`, raw`[https://x.org/a\b](https://x.org/a\b)`],
    [raw`[https://x.org/a\\\_b](https://x.org/a\\_b)`],
    // Escapes that another program wrote into an address are taken out.
    [raw`<https://x.org/a\_b\*>`, '<https://x.org/a_b*>'],
    [raw`https://x.org/a\*b\_`, raw`<https://x.org/a*b>\_`],
    [raw`\[Docs](<https://x.org/a\_b> "T")`, '[Docs](https://x.org/a_b "T")'],
    // In brackets they had been taken out before.
    [
      raw`\[https://x.org/a_b] [https://x.org/a\\+b`,
      raw`\[https://x.org/a_b] \[[https://x.org/a\\+b](https://x.org/a\\+b)`,
    ],
    [raw`!\[Docs](<https://x.org/a\_b>)`, raw`!\[Docs]\(https://x.org/a_b)`],
  ] as const;
  const { parse, write } = await noteMarkdown();
  // A case with one entry must come out as it went in.
  for (const [line, anew = line] of cases) {
    const note = await openNote(`${line} end\n`);
    note.select('end', 'after');
    await note.type('&');
    expect(note.text()).toBe(`${line} end&\n`);
    // Without its source a text is written anew.
    const read = parse(`${line} end\n`);
    // In a\_b\* both backslashes stand before punctuation and are dropped; in a\b the backslash
    // stays, and forces the form with parentheses.
    expect(write(read.type.schema.nodeFromJSON(read.toJSON()))).toBe(`${anew} end\n`);
    const reopened = await note.reopen();
    // The text alone could match while it reads back as something else, so the documents are
    // compared too.
    expect(reopened.view.state.doc.toJSON()).toEqual(note.view.state.doc.toJSON());
    reopened.close();
  }
});

test('what is written at the edge of a link is no part of it', async () => {
  const note = await openNote('[Docs](https://x.org)\n');
  note.select('Docs', 'after');
  await note.type('s');
  await note.compose(' n', ' now');
  note.select('Docs', 'before');
  await note.compose('T', 'The');
  await note.type(' ');
  // Inside the link, typing still belongs to it: "Docs" becomes "Doocs".
  note.select('Do', 'after');
  await note.type('o');
  expect(note.text()).toBe('The [Doocs](https://x.org)s now\n');
  // Marks take up no positions, so the offset is simply the 7 characters before the cursor.
  expect(note.view.state.selection.$from.parentOffset).toBe('The Doo'.length);
  note.close();
});

test('an unsafe address stays in the note and out of the page', async () => {
  const source = '[a](javascript:x "T") [b](qv-vault://c.md)\n';
  const note = await openNote(source);
  // The attribute is read and not the href property, which would be an empty string for a link
  // that has none.
  const drawn = [...note.view.dom.querySelectorAll('a')].map(({ title, dataset, attributes }) => {
    return { title, isUnsafe: dataset['unsafeLink'] === 'true', href: attributes.getNamedItem('href')?.value };
  });
  expect(drawn).toEqual([
    { title: 'T', isUnsafe: true, href: undefined },
    { title: '', isUnsafe: false, href: 'qv-vault://c.md' },
  ]);
  note.select('b', 'after');
  // The data: address fails the mark's parse rule, so "c" arrives as plain text, and the link
  // before it doesn't take it in.
  note.view.pasteHTML('<a href="data:text/html,x">c</a> <a href="https://x.org">d</a>');
  expect(note.text()).toBe(source.replace('\n', 'c [d](https://x.org)\n'));
  note.close();
});
