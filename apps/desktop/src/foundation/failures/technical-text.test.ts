/*
 * Runs redactSecrets over two tables of lines: each star in the first is filled with a secret that
 * must come back as [hidden], and lines of the second must come back unchanged.
 */
import { expect, test } from 'vitest';
import { redactSecrets } from './technical-text';

test('what grants access is hidden, and the words around it stay', () => {
  const hidden = [
    'GET https://x.org/a.mp3?signature=*&part=1 failed',
    'https://x.org/a?X-Amz-Date=1&X-Amz-Signature=*',
    'body: api_key=*&refresh_token=* (400)',
    'quenvarlis://signed-in#access_token=*&state=2',
    'Authorization: Basic *',
    '{"authorization":"Basic *"}',
    'proxy http://*@x.org:8080/a answered 407',
    '400: {"model":"m","api_key":"*","max":1}',
    "{'accessToken': '*', 'expires': 3}",
    String.raw`{"body":"{\"client_secret\": \"*\", \"grant\":\"x\"}"}`,
    '{"password":"*","name":"Ana"}',
    '{"token":"*',
  ];
  const readable = [
    'Basic settings: monkey=1',
    'See https://x.org/@ana?sort=key and write to ana@x.org',
    '{"key":"Enter","monkey":"brown","token_type":"bearer","tokens":"12"}',
  ];
  for (const line of hidden) {
    // The "@" inside this password proves that the match runs up to the last "@" before the host;
    // the other secret carries "/", "+" and "=", which a pattern for word characters alone would
    // cut short.
    const secret = line.includes('@') ? 'ana:p@ss' : 'YW5hcA/+b==';
    expect(redactSecrets(line.replaceAll('*', secret))).toBe(line.replaceAll('*', '[hidden]'));
  }
  expect(readable.map(redactSecrets)).toEqual(readable);
});
