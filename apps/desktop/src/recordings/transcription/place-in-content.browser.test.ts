/*
 * Checks how a transcript section gets into a note's text and how its recording is named. The
 * calls pass no process, so the section goes to the end of the body; running either function on
 * its own result must change nothing.
 */
import { expect, test } from 'vitest';
import { buildPlainTranscriptSectionHtml } from '@/text/transcript/section-markdown';
import { attachTranscriptAudio, placeTranscriptInContent } from './place-in-content';

/**
 * The quotes in the id make sure that it is escaped alike when written and when searched for.
 */
const section = buildPlainTranscriptSectionHtml({ label: '', blockId: 'tx-"1"', text: 'Hello' });
const local = `quenvarlis-media://${'a1'.repeat(32)}/${'b2'.repeat(32)}`;

test('a transcript comes once to the end of a note, whose head stays', () => {
  const head = '\uFEFF---\ntags: [a]\n---\n';
  const placed = placeTranscriptInContent(`${head}    code\n\n\n`, section, 'tx-"1"');
  expect(placed).toBe(`${head}    code\n\n${section}`);
  expect(placeTranscriptInContent(placed, section, 'tx-"1"')).toBe(placed);
  expect(placeTranscriptInContent(' \n', section, 'tx-"1"')).toBe(section);
  // The front matter is never closed, so there is no body to hold the section.
  expect(() => placeTranscriptInContent('---\ntags: [a]\n\nText', section, 'tx-"1"')).toThrow();
});

test('the recording is named where its note looks for it', () => {
  const named = attachTranscriptAudio(section, 'vault:a', local);
  expect(named.split('\n')[0]).toMatch(
    / data-meeting-audio="\{&quot;sessions&quot;:\[\],&quot;audioUrl&quot;:&quot;quenvarlis-media:.*">$/,
  );
  expect(attachTranscriptAudio(named, 'vault:a', local)).toBe(named);
  // The address stands between angle brackets, so its own become `%3C` and `%3E`.
  expect(attachTranscriptAudio(section, 'vault:a', 'https://a.com/<x>')).toBe(
    `${section}\n\n[Audio](<https://a.com/%3Cx%3E>)`,
  );
  expect(attachTranscriptAudio(section, 'cloud', 'https://a.com/x')).toBe(section);
  expect(attachTranscriptAudio(section, 'vault:a', 'javascript:alert(1)')).toBe(section);
});
