/*
 * Pastes plain text and HTML as various programs put them on the clipboard, and compares what is
 * saved with the Markdown expected. The first two tables paste into an empty line through
 * `pasted`, which also checks that a single undo restores the note. The third pastes into given
 * surroundings and types on, to show where the caret ends up and which formats it keeps. The last
 * tests look at colours on a dark page and at a folded toggle.
 */
import { openNote, pasteData } from '@dev/testing/editor';
import { expect, onTestFinished, test } from 'vitest';
import '@/ui/kit.css';

/** What is pasted into a line of its own, as it is saved. One undo takes it back. */
async function pasted(data: Readonly<Record<string, string>>): Promise<string> {
  const note = await openNote('Before\n');
  onTestFinished(note.close);
  note.select('Before', 'after');
  await note.press('Enter');
  // Taken after Enter, so it includes the new line. It serves twice: as the text that undo must
  // restore, and as the length to cut off so that only the pasted part is left.
  const before = note.text();
  pasteData(note, data);
  const text = note.text();
  await note.press('Control+z');
  expect(note.text()).toBe(before);
  return text.slice(before.length).trim();
}

/**
 * Mixes both kinds of line ends, and holds signs that Markdown would read as emphasis or a tag.
 * They must be saved escaped, while the address and the double brackets stay as they are.
 */
const ADDRESS = 'Ana Ruiz\r\nCalle 5 *3º*\n\n  28001 Madrid <b>\nhttps://ruiz.example/a_b, [[Ana]]';
const TABLE = '| a | b |\n|---|---|\n| 1 | 2 |';
/**
 * Read as Markdown, the first line would be a heading. The data of the code editor is what makes
 * it a code block.
 */
const CODE = '# no title\nif a:\n    b()';
const editorData = (mode: string) => ({ 'vscode-editor-data': JSON.stringify({ version: 1, mode }) });
const lines = (text: string) => `<div style="color: #000"><div><span>${text}</span></div></div>`;

// The same `# T` has three outcomes here. Alone, or with HTML that merely wraps the line, it is a
// heading. With HTML that has a paragraph and bold words of its own, the HTML counts, and the sign
// is escaped. Line breaks differ as well: those of the address become hard breaks, those of
// wrapped Markdown stay plain ones.
test.each([
  [
    'an address',
    { 'text/plain': ADDRESS },
    'Ana Ruiz\\\nCalle 5 \\*3º\\*\n\n&#x20; 28001 Madrid \\<b>\\\nhttps://ruiz.example/a_b, [[Ana]]',
  ],
  [
    'a mail with a list and a signature',
    { 'text/plain': '- milk\n- eggs\n\nAna\n-- \nAna Ruiz\n\n```\nselect 1\n-- \n```' },
    '* milk\n* eggs\n\nAna\n\n\\--\\\nAna Ruiz\n\n```\nselect 1\n-- \n```',
  ],
  ['wrapped Markdown', { 'text/plain': '# T\n\none\ntwo **three**' }, '# T\n\none\ntwo **three**'],
  ['a table', { 'text/plain': TABLE }, '| a | b |\n| - | - |\n| 1 | 2 |'],
  ['Markdown from a text field', { 'text/plain': '# T', 'text/html': lines('# T') }, '# T'],
  ['text that only looks like it', { 'text/plain': '# T', 'text/html': '<p># <strong>T</strong></p>' }, '\\# **T**'],
  ['code', { 'text/plain': CODE, 'text/html': lines(CODE), ...editorData('python') }, `\`\`\`python\n${CODE}\n\`\`\``],
  ['Markdown from a code editor', { 'text/plain': '* one', ...editorData('markdown') }, '* one'],
])('%s is pasted as it is meant', async (_name, data, expected) => {
  expect(await pasted(data)).toBe(expected);
});

/** As an office program for the desktop, one in the browser, a free one and a web page write them. */
const OFFICE = `<html xmlns:o="urn:schemas-microsoft-com:office:office"><head><style><!--
 p.MsoNormal, p.MsoListParagraph {margin-left:36.0pt; font-size:12.0pt; font-family:"Aptos",sans-serif;} --></style></head><body><!--StartFragment--><h1>Plan<o:p></o:p></h1>
<p class=MsoNormal><span style='font-family:"Georgia",serif;color:#C00000'>Red</span> and <span
style='background:yellow;mso-highlight:yellow'>bright</span><o:p></o:p></p><p class=MsoNormal><o:p>&nbsp;</o:p></p>
${[
  'l0 level1 lfo1|·|Milk',
  'l0 level2\nlfo1|o|whole',
  'l0 level1 lfo1|·|Eggs',
  'l1 level1 lfo2|3.|Third',
  'l1 level1 lfo2|4.|Fourth',
]
  .map((item) => item.split('|'))
  .map(
    ([
      list,
      sign,
      text,
    ]) => `<p class=MsoListParagraph style='text-indent:-18.0pt;mso-list:${list}'><![if !supportLists]><span
style='font-family:Symbol'><span style='mso-list:Ignore'>${sign}<span style='font:7.0pt "Times New Roman"'>&nbsp;&nbsp;
</span></span></span><![endif]>${text}<o:p></o:p></p>`,
  )
  .join('\n')}
<table><tr><td><p class=MsoNormal>a<o:p></o:p></p></td><td><p class=MsoNormal>b<o:p></o:p></p></td></tr></table>
<p class=MsoNormal><img src="file:///C:/Temp/clip_image002.png">end<o:p></o:p></p><!--EndFragment--></body></html>`;
/**
 * The outer `b` has a normal weight, so it must not make everything bold. The inner list stands
 * directly in the outer one instead of in an item, and still has to come out below `one`. The `br`
 * between the blocks is kept as an empty line.
 */
const BROWSER_OFFICE = `<meta charset='utf-8'><b style="font-weight:normal;" id="docs-internal-guid-1a2b"><h2 dir="ltr"><span
style="background-color:transparent;font-weight:400;">Plan</span></h2><p dir="ltr"><span style="font-weight:700;color:#ff0000;">Red</span></p><br
/><ul><li dir="ltr" aria-level="1"><p dir="ltr" role="presentation"><span>one</span></p></li><ul><li dir="ltr"
aria-level="2"><p dir="ltr"><span>inner</span></p></li></ul></ul></b>`;
/**
 * The colour is written as an attribute, and `#c9211e` is saved as `rgb(201, 33, 30)`. The line
 * break within the words becomes a space.
 */
const FREE_OFFICE = `<meta name="generator" content="LibreOffice 7.4"/><p><font color="#c9211e"><font face="Georgia, serif">Red
words</font></font></p>`;
/**
 * The numbered list has to keep its start at 2, and the code its language, which is given only in
 * a class name.
 */
const PAGE = `<meta charset='utf-8'><h2 style="font-weight: 600; text-align: start;">Bread</h2><p style="color: inherit">Take <a
href="https://flour.example/a">flour</a><span> </span>and <em>salt</em></p><ol start="2"><li>Mix<ul><li>slowly</li></ul></li></ol><figure><img
src="https://flour.example/loaf.png"></figure><pre><code class="hl language-sh">bake\n  --hot</code></pre>`;
/** As Chrome 130 copies them: what matters of the style that it writes on every piece. */
const drawn = (look: string) =>
  `style="${look}; font-variant-ligatures: normal; orphans: 2; text-align: start; -webkit-text-stroke-width: 0px"`;
/**
 * The look of the page's ordinary text. None of it may be saved, whereas the red of a single word
 * in the recipe is.
 */
const TEXT = drawn('color: rgb(45, 42, 38); font-family: Georgia, serif; font-size: 17px');
/**
 * Writes a tick in three ways: a checkbox beside its label, one inside the label, and an element
 * that is a checkbox by its role alone. All three have to become tasks. The heading's own font and
 * colour are dropped, and the two spans without a space between them come out as separate words.
 */
const RECIPE = `<h2 ${drawn('font: 700 32px Arial; color: rgb(179, 71, 29)')}>Soup</h2><div ${drawn('display: flex; color: gray')}><span>35
min</span><span>easy</span></div><ul ${TEXT}><li><input type="checkbox" checked=""><label><span style="font-weight: 700;">250 g</span>
lentils</label></li><li><label><input type="checkbox"> 1 onion</label></li><li><div role="checkbox" aria-checked="true"></div>oil</li></ul><p
${TEXT}>Serve <span style="color: rgb(204, 0, 0);">hot</span>, with <a href="https://bread.example/" style="color: blue; text-decoration:
underline;">bread</a>.</p><pre ${TEXT}><code style="font-family: Menlo; font-size: 75%;">boil\n</code></pre>`;
/**
 * The portrait with an empty `alt` goes, while the picture of an emoji turns into the sign in its
 * `alt`. The name becomes a bold paragraph of its own. The two checkboxes at the end are in no
 * list, yet are expected as a task list.
 */
const CHAT = `<div ${TEXT}><img src="https://chat.example/ana.png" alt="" width="32"><div style="font-weight: 600; color: blue;">Ana</div><span>Yes <img
alt="🎉" src="https://chat.example/1f389.png"> <span style="color: blue; background: aliceblue;">@Jo</span></span><time
style="margin-left: 8px;">18:04</time></div><div ${TEXT}><label><input type="checkbox"> Stove</label></div><div
${TEXT}><span><input type="checkbox" checked=""></span><span>Pan</span></div>`;
/**
 * The name of the language and the label of the button stand inside the `pre`, but must not get
 * into the code.
 */
const ANSWER = `<pre><div><div>sh</div><button>Copy code</button><div><code class="language-sh"><span>bake\n</span><span>eat</span>
</code></div></div></pre>`;
/**
 * The tick comes from `aria-checked`, and the picture of the checkbox is left out. Of the two
 * sizes only 20pt is saved; 11pt, the typeface and the black are dropped.
 */
const BROWSER_TASKS = `<meta charset='utf-8'><b style="font-weight:normal;" id="docs-internal-guid-1a2b"><ul><li role="checkbox"
aria-checked="true"><img src="data:image/png;base64,AA==" alt="checked" aria-roledescription="checkbox"><p><span
style="font-size:11pt;font-family:Arial,sans-serif;color:#000000;">Book the </span><span
style="font-size:20pt;font-family:Arial,sans-serif;color:#000000;">hut</span></p></li></ul></b>`;

/** An offer and two answers, one of them folded away. */
const SHOP = `<p ${TEXT}>Now $10, <s>$20</s> <a href="https://shop.example/"><strike>$19</strike></a></p><details open><summary>More</summary>Inside
<b>it</b></details><details><summary>Ship to</summary><ul><li>all</li></ul></details><details><summary>Closed</summary><p></p></details>`;
/**
 * A toggle as it is saved: the first paragraph of `text` is the line that stays visible, the rest
 * is what folds away.
 */
const toggle = (isFolded: boolean, text: string) =>
  `<details class="qv-toggle" data-quenvarlis-block="toggle" data-collapsed="${isFolded}">\n\n${text}\n\n</details>`;

// In the offer, a `details` with `open` becomes an open toggle and one without it a folded one;
// the third has nothing inside and is left as a plain paragraph. In the office text, the level in
// `mso-list` decides the nesting, so `whole` goes below `Milk`. The signs drawn before the items
// are not text, the second list starts at 3, and the picture from a local file is dropped.
test.each([
  [
    SHOP,
    `Now $10, ~~$20~~ [~~$19~~](https://shop.example/)\n\n${toggle(false, 'More\n\nInside **it**')}\n\n` +
      `${toggle(true, 'Ship to\n\n* all')}\n\nClosed`,
  ],
  [
    RECIPE,
    '## Soup\n\n35 min easy\n\n* [x] **250 g** lentils\n* [ ] 1 onion\n* [x] oil\n\n' +
      'Serve <span style="color:rgb(204, 0, 0)">hot</span>, with [bread](https://bread.example/).\n\n```\nboil\n```',
  ],
  [CHAT, '**Ana**\n\nYes 🎉 @Jo 18:04\n\n* [ ] Stove\n* [x] Pan'],
  [ANSWER, '```sh\nbake\neat\n```'],
  [BROWSER_TASKS, '* [x] Book the <span style="font-size:20pt">hut</span>'],
  [
    OFFICE,
    '# Plan\n\n<span style="color:rgb(192, 0, 0)"><span style="font-family:Georgia, serif">Red</span></span> and ' +
      '<mark style="background-color:yellow">bright</mark>\n\n<br />\n\n* Milk\n  * whole\n* Eggs\n\n3. Third\n4. Fourth\n\n' +
      '| a  | b  |\n| :- | :- |\n\nend',
  ],
  [BROWSER_OFFICE, '## Plan\n\n**<span style="color:rgb(255, 0, 0)">Red</span>**\n\n<br />\n\n* one\n  * inner'],
  [FREE_OFFICE, '<span style="color:rgb(201, 33, 30)">Red words</span>'],
  [
    PAGE,
    '## Bread\n\nTake [flour](https://flour.example/a) and *salt*\n\n2. Mix\n   * slowly\n\n' +
      '![](https://flour.example/loaf.png)\n\n```sh\nbake\n  --hot\n```',
  ],
])('what another program wrote looks as it did: %#', async (html, expected) => {
  // The plain text says something else, so a result that was taken from it could not pass.
  expect(await pasted({ 'text/html': html, 'text/plain': 'plain' })).toBe(expected);
});

/**
 * Two paragraphs and no list: only the place they are pasted into can make tasks of them.
 */
const HTML_LINES = '<p>milk</p><p>eggs</p>';
const ADDRESS_ALONE = 'https://a.example/b';

// The columns are the note, the words in it that the paste replaces, the clipboard, and the note
// after one more `!`. `§` is just a mark to select. Pasted tasks come in open, even over an item
// that was ticked. Ticks that only the plain text has are joined with the HTML list. In the last
// case the `!` stays bold, as `**` closes behind it, but does not take on the red.
test.each([
  ['lines into a list', '- one\n- §', '§', { 'text/plain': 'milk\neggs' }, '- one\n- milk\n- eggs!'],
  ['a list below a list', '- one\n\n§', '§', { 'text/plain': '* milk' }, '- one\n- milk!'],
  ['paragraphs among tasks', '- [x] §', '§', { 'text/plain': 'x', 'text/html': HTML_LINES }, '- [ ] milk\n- [ ] eggs!'],
  ['a list among tasks', '- [ ] a\n- [ ] §', '§', { 'text/plain': '- milk' }, '- [ ] a\n- [ ] milk!'],
  [
    'ticks that the text alone has',
    '§',
    '§',
    { 'text/plain': '- [x] milk\n- [ ] **eggs**', 'text/html': '<ul><li>milk</li><li><b>eggs</b></li></ul>' },
    '* [x] milk\n* [ ] **eggs!**',
  ],
  [
    'an address over words',
    'see the site',
    'the site',
    { 'text/plain': ADDRESS_ALONE },
    `see [the site](${ADDRESS_ALONE})!`,
  ],
  [
    'an address over another',
    'https://b.example',
    'https://b.example',
    { 'text/plain': `${ADDRESS_ALONE} ` },
    `${ADDRESS_ALONE} !`,
  ],
  [
    'a style',
    'so §',
    '§',
    { 'text/html': '<b style="color: red">it is</b>' },
    'so **<span style="color:red">it is</span>!**',
  ],
])('%s: what is pasted takes on its place, and typing goes on as before', async (_name, before, over, data, after) => {
  const note = await openNote(before);
  onTestFinished(note.close);
  note.select(over);
  pasteData(note, data);
  // Shows two things at once: where the caret stands after the paste, and which formats go on.
  await note.type('!');
  expect(note.text()).toBe(after);
});

test('black text can be read on a dark page, and is stored as black', async () => {
  const { classList } = document.documentElement;
  classList.add('dark');
  // The class sits on the page and not on the note, so it would stay for the tests that follow,
  // even if this one fails.
  onTestFinished(() => classList.remove('dark'));
  const note = await openNote('');
  onTestFinished(note.close);
  note.view.focus();
  pasteData(note, { 'text/html': '<p style="color: black">ink</p>' });
  const { color } = getComputedStyle(note.view.dom.querySelector('span') ?? note.view.dom);
  // The first number in `oklch` is the lightness, from 0 for black to 1 for white. Above 0.8 the
  // ink is drawn light, although it is stored as black. A colour in another notation gives NaN,
  // which fails the check too.
  expect(Number(/oklch\(([\d.]+)/.exec(color)?.[1])).toBeGreaterThan(0.8);
  expect(note.text()).toBe('<span style="color:black">ink</span>\n');
});

test('what is pasted into the line of a folded toggle stays there, with the caret', async () => {
  // `text` is the visible line of the toggle and `Folded` its hidden content. The same function
  // builds the expected note, so the toggle must still be folded after the paste.
  const toggle = (text: string) =>
    `<details class="qv-toggle" data-quenvarlis-block="toggle" data-collapsed="true">\n\n${text}\n\nFolded\n\n</details>\n`;
  const note = await openNote(toggle('Seen'));
  onTestFinished(note.close);
  note.select('Seen', 'after');
  pasteData(note, { 'text/html': '<b>and</b>' });
  // The letter lands within the bold words of the visible line. Had the caret been moved behind
  // the toggle, it would stand in a paragraph below it.
  await note.type('!');
  expect(note.text()).toBe(toggle('Seen**and!**'));
});
