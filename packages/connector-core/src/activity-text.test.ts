import { expect, test } from 'vitest';
import { clipActivityText, redactActivityText, safeUrlForLog } from './activity-text';

test.each([
  [
    'see https://a.example/files/0123456789abcdef0123456789abcdef/x?sig=s3cret#top now',
    'see https://a.example/files/…/x now',
  ],
  ['ftp://ana:s3cret@host/x?token=s3cret', 'ftp://host/x?token=…'],
  ['https://ana:s3cret@host.example/x', 'https://host.example/x'],
  ['open C:\\Users\\Ana Gil\\My plans\\Trip to Rome.pdf.txt today', 'open Trip to Rome.pdf.txt today'],
  ['open C:\\Users\\Ana Gil\\My plans\\Rome.pdf, then a/b', 'open Rome.pdf, then a/b'],
  ['on \\\\server\\share\\Ana\\plans it lies', 'on plans it lies'],
  ['in ~/Ana/plans/ and /home/Ana Gil/Rome.pdf.', 'in plans and Rome.pdf.'],
  ['either /or, and 3/4 of and/or stay', 'either /or, and 3/4 of and/or stay'],
  ['Authorization: Bearer abc.def== and Authorization: Basic abc=', 'Authorization: … and Authorization: …'],
  ['{"password": "two words", "api_key":"k"}', '{"password": …, "api_key":…}'],
  ['password = s3cret; access-token:abc&x=1', 'password = …; access-token:…&x=1'],
  ['a tokenizer: fine', 'a tokenizer: fine'],
])('%s', (text, safe) => {
  expect(redactActivityText(text, 200)).toBe(safe);
});

test('a text is one line of the length that fits', () => {
  expect(clipActivityText(` a\n\n${'b'.repeat(100)}`, 80)).toBe(`a ${'b'.repeat(77)}…`);
  expect([redactActivityText(7, 10), safeUrlForLog('ftp://a/b'), safeUrlForLog(' ')]).toEqual([
    '',
    undefined,
    undefined,
  ]);
});
