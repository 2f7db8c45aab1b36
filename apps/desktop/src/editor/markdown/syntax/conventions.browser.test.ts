/*
 * Edits notes in a real editor and checks the Markdown that comes out of them. The table-driven
 * tests fix single notations, while the two fast-check tests join random pieces and parse the
 * written text again to compare it with what was typed or shown. These two keep one open note for
 * many runs, so each run must first replace the text that the last one left. The last tests follow
 * a tag, a highlight or a composed word through several edits, where the order of the selections
 * matters.
 */
import type { Node } from '@milkdown/kit/prose/model';
import fc from 'fast-check';
import { expect, test } from 'vitest';
import { type OpenNote, openNote } from '@dev/testing/editor';
import { noteMarkdown } from '@dev/testing/markdown';

// Each text closes with `end`, which gives the caret a known place. The typed sign changes the
// paragraph, and since the expected text differs by that sign alone, an escape that is added or
// lost fails the test. `$a$1` is here because a digit after the second dollar keeps it from being
// a formula.
test.each([
  ['\\#tag end'],
  ['On a later line\n\\#tag end'],
  ['==a &lt;b&gt; c== and \\#tag end'],
  ['==a b== ==a \\*b\\* c== \\==a== end'],
  ['$a$1 end'],
  ['$a_1 * b_1 * \\$$ end'],
  ['$$\n  a_1 *b* \\\\\n[c] *d* $e$\n$$ end'],
  ['> $$\n> a *b*\n> $$ end'],
  ['[[quenvarlis:note:1|a [b] *c* `d` c]] end'],
  ['Look\\![[quenvarlis:note:1|a]] end'],
  ['[[Note_x|Alias]] ![[embed *.png]] \\[[Note]] \\![[Note]] end'],
  ['[!todo]- [due:: today] [x]word end'],
  ['<https://example.org/#inbox> end'],
  ['\\#tag x/me@example.org \\[\\[Note]] [[Note]] *&#35;tag* \\==a== end'],
  ['> x/me@example.org\n> \\[\\[Note]]\n> \\#tag end'],
  ['[[a*b]] *c* ![[d*]] [[`e`|f_]] end'],
])('%j stays as written when its paragraph is edited', async (text) => {
  const note = await openNote(`${text}\n`);
  note.select('end', 'after');
  await note.type('!');
  expect(note.text()).toBe(`${text}!\n`);
  note.close();
});

// Inside a table the backslash keeps the bar from ending the cell. It must be absent from the cell
// on screen and yet come back when the edited row is written.
test.each([['==a\\|b=='], ['$a\\|b$'], ['[[Note\\|Alias]]'], ['[[quenvarlis:note:1\\|a\\|b]]']])(
  '%s stays in its table cell, where people see no backslash',
  async (text) => {
    const note = await openNote(`| A   |\n| --- |\n| ${text} end |\n`);
    expect(note.view.dom.querySelector('td')?.textContent).not.toContain('\\');
    note.select('end', 'after');
    await note.type('!');
    expect(note.text()).toContain(`| ${text} end! |`);
    note.close();
  },
);

test.each([
  ['==2 <b> *3*== 4'],
  ['[a:: `b`] [c](d)'],
  ['[!a]: b'],
  ['$a *b* <i>$ 4'],
  ['==a\\*b &lt; c== 4'],
  ['==a|b== #a_b_ #c_d_'],
  ['&#65; &#x41; &copy; \\&#65;'],
])('%s reads back as it was typed', async (text) => {
  const note = await openNote('');
  // Position 1 lies just inside the empty paragraph. The text goes in as one transaction, so it
  // arrives as bare characters, and writing has to escape whatever would otherwise be read as a
  // format.
  note.view.dispatch(note.view.state.tr.insertText(text, 1));
  const again = await note.reopen();
  expect(again.view.state.doc.textContent).toBe(text);
  again.close();
});

test('text reads back as it was typed, also beside and inside of a highlight', async () => {
  const pieces =
    'a b 1 ` $ $$ * ** _ ~~ < > <b> <u> </u> <br> & ; #a #65 &#65; &amp; [ ] [[ ]] ( ) [x] [a](b) :: == \\ ! |';
  const text = fc.array(fc.constantFrom(' ', ...pieces.split(' ')), { maxLength: 5 }).map((found) => found.join(''));
  // The `x` on both sides keeps blanks and equals signs away from the signs of the highlight,
  // where they would undo it: the pieces '', ' ', '$' and '1' give `==x $x==1`.
  const highlight = fc.tuple(text, text, text, text).map(([a, b, c, d]) => `${a}==x${b}${c}x==${d}`);
  const note = await openNote('');
  const { view } = note;
  const { parse } = await noteMarkdown();
  fc.assert(
    fc.property(fc.oneof(text, highlight), (typed) => {
      const paragraph = view.state.schema.node('paragraph');
      // An empty paragraph takes the place of the whole document, so that position 1 is valid
      // again and nothing of the previous run remains.
      view.dispatch(view.state.tr.replaceWith(0, view.state.doc.content.size, paragraph));
      view.dispatch(view.state.tr.insertText(typed, 1));
      const written = note.text();
      // `written` stands on both sides, so it can't fail by itself, but a failure then shows the
      // Markdown beside the letters. Blanks are left out of the comparison.
      expect([written, lettersOf(parse(written))]).toEqual([written, typed.replace(/\s+/g, '')]);
    }),
    { numRuns: 400, seed: 1 },
  );
  note.close();
});

/**
 * A link to a note is a leaf without text, which `textBetween` would skip, so its `source` stands
 * in for it.
 */
function lettersOf(document: Node): string {
  const linkText = ({ attrs }: Node) => String(attrs['source'] ?? '');
  return document.textBetween(0, document.content.size, '', linkText).replace(/\s+/g, '');
}

test('addresses, links to notes and signs typed side by side read back as what was shown', async () => {
  const words =
    'a me@x.org [me_1@x.org] https://x.org/a_b https://www.x.org/a\\_b\\(c) https://x.org?u=https://x.org/\\_ ' +
    '[www.x.org/*\\*] <https://x.org/\\_> [[in*sid*e]] [[_a_b*`c]] [[d_e]] ' +
    '[[f@x.org|$5~]] ![[g*]] \\[\\[h]] \\#i \\*j* k*l*m n_o_p _q_ ~r~ `s` $ #t * [u] <b>';
  const line = fc.array(fc.constantFrom(...words.split(' ')), { minLength: 1, maxLength: 5 });
  const { parse } = await noteMarkdown();
  for (const place of ['§\n', '- §\n', '> # §\n', '| § |\n| --- |\n']) {
    const note = await openNote(place);
    fc.assert(
      fc.property(line, (typed) => {
        const { state } = note.view;
        // Zero means that no text block was found yet: the first one begins at position 0 at the
        // earliest, so `start` is then at least 1. In a list item or a quote it lies deeper.
        let start = 0;
        state.doc.descendants((node, position) => {
          if (node.isTextblock && start === 0) start = position + 1;
        });
        note.view.dispatch(state.tr.insertText(typed.join(' '), start, state.doc.resolve(start).end()));
        const written = note.text();
        // Compares with the document and not with the typed words, so what counts is that reading
        // the Markdown again shows the same as the editor does now.
        expect([written, shownIn(parse(written))]).toEqual([written, shownIn(note.view.state.doc)]);
      }),
      { numRuns: 200, seed: 1 },
    );
    note.close();
  }
});

/**
 * The brackets tell a link from plain text with the same letters, a difference that `lettersOf`
 * would miss. Blanks at the very end don't count.
 */
function shownIn(document: Node): string {
  const link = ({ attrs }: Node) => `⟦${String(attrs['source'] ?? '')}⟧`;
  return document.textBetween(0, document.content.size, '\n', link).trimEnd();
}

// The second letter goes into the middle of the word, giving `#trags`, so the escape has to
// survive a change inside the tag as well as one at its end.
test('an escaped tag stays one when its word changes', async () => {
  const note = await openNote('A \\#tag\n');
  note.select('#tag', 'after');
  await note.type('s');
  note.select('#t', 'after');
  await note.type('r');
  expect(note.text()).toBe('A \\#trags\n');
  note.close();
});

// Typing over `d==` takes the closing signs away. Without their backslashes the stars around `c`
// would then be read as emphasis and vanish from the text.
test('what was escaped inside a highlight stays so when the highlight goes', async () => {
  const note = await openNote('A ==b \\*c\\* d== e\n');
  note.select('d==');
  await note.type('d');
  const again = await note.reopen();
  expect(again.view.state.doc.textContent).toBe('A ==b *c* d e');
  again.close();
});

// `[x]` counts when something other than a blank follows, even bold text, and `#code` is inline
// code. An `a` before `#ta` makes it part of a word, which ends the tag.
test('the mark follows the text', async () => {
  const note = await openNote('[x]word [x] word `#code` [x]**b** end\n');
  note.select('end', 'after');
  await note.type(' #ta');
  expect(marked(note)).toEqual(['[x]', '[x]', '#ta']);
  note.select('#ta', 'before');
  await note.type('a');
  expect(marked(note)).toEqual(['[x]', '[x]']);
  note.close();
});

// Each argument of `compose` is a later state of the same word, so just the last may remain. The
// signs typed afterwards show whether the caret stands behind it.
test('a word composed beside a convention leaves text, marks and caret right', async () => {
  const note = await openNote('Say ==hello== to #ana\n');
  note.select('#ana', 'after');
  await note.compose('s', 'so', 'sof', 'sofí');
  await note.type('-');
  note.select('==hello==', 'after');
  await note.compose('n', 'ni', 'niñ');
  await note.type('o');
  expect(marked(note)).toEqual(['==hello==', '#anasofí-']);
  expect(note.text()).toBe('Say ==hello==niño to #anasofí-\n');
  note.close();
});

function marked(note: OpenNote): (string | null)[] {
  return [...note.view.dom.querySelectorAll('[data-qv-markdown-convention]')].map((element) => element.textContent);
}
