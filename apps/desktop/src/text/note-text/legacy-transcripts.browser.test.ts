/*
 * Builds old transcript sections as HTML and follows them through normalizeIncomingBody to the
 * section that the editor stores today. The texts around a section are converted on their own, so
 * the tests also look at what stands before and behind it.
 */
import { noteMarkdown } from '@dev/testing/markdown';
import { expect, test } from 'vitest';
import { normalizeIncomingBody } from './legacy-html';

const { parse } = await noteMarkdown();

/**
 * The h3 has to follow the opening tag directly, because OLD_SECTION knows an old section by what
 * comes first in it.
 */
const oldSection = (title: string, href: string, body: string) =>
  `<section class="qv-transcription-block" data-source="mic" data-block-id="b1"><h3>${title}</h3>` +
  `<p class="qv-transcription-link"><a href="${href}">[Play]</a></p>${body}</section>`;

test('an old transcript becomes one of today, with its player link behind it', () => {
  const body =
    '<div class="qv-transcription-body"><div class="qv-turn" data-name="Ann"><p>Hi <b>you</b></p></div></div>';
  const text = normalizeIncomingBody(
    `<p>Before</p>${oldSection('A "call"', 'a.m4a?x=&lt;1&gt;', `${body}<p>More</p>`)}\n\n*After*`,
  );
  expect(text).toBe(
    [
      'Before',
      '<section class="qv-transcription-block" data-quenvarlis-block="transcription" data-source="mic" data-block-id="b1" data-label="A &quot;call&quot;">',
      '<div class="qv-turn" data-name="Ann">',
      'Hi **you**',
      '</div>',
      'More',
      '</section>',
      '[Play](<a.m4a?x=%3C1%3E>)',
      '*After*',
    ].join('\n\n'),
  );
  // The new section begins with a turn and no longer with an h3, so OLD_SECTION doesn't match it
  // again.
  expect(normalizeIncomingBody(text)).toBe(text);
  expect(parse(text).toString()).toBe(
    'doc(paragraph("Before"), ' +
      'transcription_block(transcript_turn(paragraph("Hi ", strong("you"))), paragraph("More")), ' +
      'paragraph(link("Play")), paragraph(emphasis("After")))',
  );
});

test.each(['javascript:x', ' java\tscript:x', 'data:audio/mp4,x', 'blob:https://a.org/1', ' '])(
  'a default title and the dead link %j are left out',
  (href) => {
    // The browser drops the tab when it parses the address, so link.protocol is "javascript:" even
    // for " java\tscript:x".
    const text = normalizeIncomingBody(oldSection('Mic Transcription', href, '<p>Hi</p>'));
    // With data-block-id as the last attribute there is no data-label, and the end of the pattern
    // rules out a link.
    expect(text).toMatch(/^<section [^<>]* data-block-id="b1">\n\nHi\n\n<\/section>$/);
  },
);

test('a section that never ends stays, and so does everything behind it', () => {
  const first = oldSection('One', 'a.m4a', '<p>Hi</p>');
  const broken = `${first.replace('</section>', '')}<p>End</p>`;
  // Without a closing tag the depth stays at 1 and sectionEnd gives -1, so the loop stops before
  // it takes anything.
  expect(normalizeIncomingBody(broken)).toContain('End');
  expect(normalizeIncomingBody(`${first}\n\n${broken}`)).toContain('data-label="One"');
});
