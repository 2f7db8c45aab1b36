/*
 * Parses each sample note, copies it whole and then in part, and compares two ways of writing the
 * same content. The expected forms are read off the elements of serializeFragmentForClipboard.
 * writeLongCopy gets that same function for blocks it can't write itself, so a difference points
 * to the blocks it writes straight from the note.
 */
import everyBlock from '@dev/phone/sample-notes/Every block.md?raw';
import kickOff from '@dev/phone/sample-notes/Kick-off, garden project.md?raw';
import { noteMarkdown } from '@dev/testing/markdown';
import type { Fragment } from '@milkdown/kit/prose/model';
import { expect, test } from 'vitest';
import { wrapRtfDocument } from './clipboard-rtf';
import { clipboardHtmlToText } from './clipboard-text';
import { writeLongCopy } from './long-copy';
import { serializeFragmentForClipboard } from './portable-clipboard';

const { parse } = await noteMarkdown();

const LISTS =
  '3. a\n4. b {b\\\\} é\n   - c\n\n     more\n     - [ ] d\n       ```\n       x\n       ```\n\n- [x] done\n\n0. e';
const OTHERS_IN_LISTS = '- a\n  - > q\n    - b\n\n> - q\n>   - r\n>\n> | a |\n> | - |\n> | b |';
const FORMATS =
  '# **a *b*** c&nbsp;& &lt;d>\n\n**a**`b <c>`~~d~~ *e*\\\nf\ng [h](https://a.example/?b&c) [i](https://a.example "t") ' +
  '[j](quenvarlis:k) `[[l]]` <u>m</u>\n\n<div data-align="right" style="text-align:right">\n\nn\n\n</div>';
/**
 * The partial selection cuts into both tables. The cut nodes are no longer children of the note,
 * so they go through elements.
 */
const TABLES = '| a | b |\n| :-: | --- |\n| **c** \\| | |\n| <u>d</u> | e |\n\n| fx a = 1 + 1 |\n| --- |\n| |';

test.each([LISTS, OTHERS_IN_LISTS, FORMATS, TABLES, everyBlock, kickOff])(
  'a long copy reads letter for letter as a short one',
  (markdown) => {
    const note = parse(markdown);
    const toElements = (blocks: Fragment) => serializeFragmentForClipboard(blocks, note.type.schema, { note });
    // All of it, and then a selection that begins and ends inside.
    for (const { content } of [note.slice(0), note.slice(2, note.content.size - 3)]) {
      const container = toElements(content);
      // Called directly, so these notes needn't reach the size that isLongCopy asks for. They must
      // stay below LONGEST_RTF, from which on rtf is empty.
      expect(writeLongCopy(content, note, toElements)).toEqual({
        html: container.innerHTML,
        text: clipboardHtmlToText(container),
        rtf: wrapRtfDocument(container),
      });
    }
  },
);
