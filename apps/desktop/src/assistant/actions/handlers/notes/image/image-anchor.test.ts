/*
 * Runs the anchor functions on short note texts and compares the whole text that comes out, so a
 * stray or missing line break fails just as a wrong place does. The table goes through one helper,
 * which resolves the anchor to an offset, inserts the picture there and returns the new text or
 * the code of the refusal. The last test takes the fingerprint of a block from one text and
 * resolves the same anchor with it in later texts, as happens when a note changes between a
 * proposal and its acceptance.
 */
import { expect, test } from 'vitest';
import {
  insertImageAtAnchor,
  noteImageAnchorFingerprint,
  type NoteImageAnchor,
  resolveNoteImageAnchor,
} from './image-anchor';
import { AssistantNoteImageError } from './image-error';

const IMAGE = '![A bean](bean.png)';

/**
 * A refusal comes back as its code, so that places and refusals fit into the same table: "One"
 * with afterBlock 2 gives "blockOutOfRange".
 */
function placed(text: string, anchor: NoteImageAnchor): string {
  try {
    return insertImageAtAnchor(text, resolveNoteImageAnchor(text, anchor).at, IMAGE).next;
  } catch (failure) {
    if (failure instanceof AssistantNoteImageError) return failure.code;
    // Any other error is a real failure and must not pass for an expected code.
    throw failure;
  }
}

/**
 * The passage "We begin" stands two levels deep, yet the picture has to come behind the closing
 * section tag and not into the turn.
 */
const SECTION =
  '<section data-quenvarlis-block="transcription">\n\n<div class="qv-turn">\n\nWe begin.\n\n</div>\n\n</section>';
/**
 * In its row only one line break follows the closing tag, so the insertion has to add the second
 * one for an empty line before "Two".
 */
const FOLD = '<details class="qv-toggle">\n\nSeen\n\nHidden\n\n</details>';

// "@" is where the picture comes to stand.
test.each<[string, NoteImageAnchor, string]>([
  ['One', { position: 'end' }, 'One\n\n@'],
  ['One\n\nTwo', { afterBlock: 1 }, 'One\n\n@\n\nTwo'],
  ['One\ngoes on\nTwo\n\nThree', { afterText: 'goes' }, 'One\ngoes on\nTwo\n\n@\n\nThree'],
  ['# Plan\nOne', { afterBlock: 1 }, '# Plan\n\n@\n\nOne'],
  ['- One\n  - Two\n\n    More\n- Three', { afterBlock: 1 }, '- One\n  - Two\n\n    More\n\n@\n\n- Three'],
  ['- One\n\n  ```\n  code\n  ```\n\nTwo', { afterBlock: 1 }, '- One\n\n  ```\n  code\n  ```\n\n@\n\nTwo'],
  ['| a |\n| - |\n| b |\n| c |\n\nTwo', { afterText: 'b' }, '| a |\n| - |\n| b |\n| c |\n\n@\n\nTwo'],
  [`${SECTION}\n\nTwo`, { afterText: 'We begin' }, `${SECTION}\n\n@\n\nTwo`],
  [`One\n\n${FOLD}\nTwo`, { afterText: 'Hidden' }, `One\n\n${FOLD}\n\n@\n\nTwo`],
  ['<!-- One\n\nTwo -->\nThree', { afterBlock: 1 }, '<!-- One\n\nTwo -->\n\n@\n\nThree'],
  ['---\ntitle: A\n---\nOne', { position: 'start' }, '---\ntitle: A\n---\n\n@\n\nOne'],
  [
    '---\r\ntitle: A\r\n---\r\n<!--qv-text font=serif size=large spacing=normal-->\r\n\r\nOne\r\n\r\nTwo\r\n\r\nThree\r\n',
    { afterBlock: 2 },
    '---\r\ntitle: A\r\n---\r\n<!--qv-text font=serif size=large spacing=normal-->\r\n\r\nOne\r\n\r\nTwo\r\n\r\n@\r\n\r\nThree\r\n',
  ],
  [
    '<!--qv-text font=mono size=normal spacing=normal-->\n\nOne',
    { position: 'start' },
    '<!--qv-text font=mono size=normal spacing=normal-->\n\n@\n\nOne',
  ],
  ['', { position: 'start' }, '@'],
  ['One\n\n     ', { position: 'end' }, 'One\n\n     \n@'],

  ['One', { afterBlock: 2 }, 'blockOutOfRange'],
  ['One', { afterText: 'Two' }, 'anchorNotFound'],
  ['<u class="sea">One</u>', { afterText: 'sea' }, 'anchorNotFound'],
  ['One\n\n```\nOne\n```', { afterText: 'One' }, 'anchorAmbiguous'],
  ['One\n\n```\nTwo\n```', { afterText: 'Two' }, 'anchorInCode'],
  ['One\n\n```\nTwo', { position: 'end' }, 'anchorInCode'],
  ['<section>\n\nOne', { position: 'end' }, 'anchorInContainer'],
  ['<section>\n\nOne', { afterBlock: 2 }, 'anchorInContainer'],
  ['---\ntitle: A\n\nOne', { position: 'end' }, 'anchorInContainer'],
])('%j takes a picture at %j', (text, anchor, expected) => {
  // Only the first "@" is replaced, so a row can mark one place. The codes have none and are
  // compared as they are.
  expect(placed(text, anchor)).toBe(expected.replace('@', IMAGE));
});

test('a numbered block must still have the words that the person saw', () => {
  // Runs of white space shrink to one blank, so the two blanks in "Two  words" become one.
  const fingerprint = noteImageAnchorFingerprint('One\n\nTwo  words', { afterBlock: 2 });
  expect(fingerprint).toBe('Two words');
  // A line break instead of the blanks gives the same fingerprint, so a mere change in wrapping
  // doesn't turn the picture away.
  expect(resolveNoteImageAnchor('One\n\nTwo\nwords\n', { afterBlock: 2 }, fingerprint).label).toBe('afterBlock:2');
  // With "New" on top, block 2 is now "One". That differs from "Two words", so the anchor is
  // refused instead of putting the picture behind the wrong block.
  expect(() => resolveNoteImageAnchor('New\n\nOne\n\nTwo words', { afterBlock: 2 }, fingerprint)).toThrow(
    AssistantNoteImageError,
  );
});
