import { ApiError, ApiNetworkError, abortError } from '@quenvarlis/api-client';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { registerUiLanguage } from '@/foundation/i18n/translate';
import { logRestCall, redactRequestBody, restCallLogLabel } from './call-log';

beforeEach(() => useNotificationsStore.getState().clear());

const entries = () => useNotificationsStore.getState().items.toReversed();

test('a body is told without its pictures, texts, addresses and secrets', () => {
  const long = 'word '.repeat(41);
  expect(
    redactRequestBody({
      text: 'hello world',
      language: 'es',
      url: 'https://ana:pass@example.org:8443/private?token=1',
      sourceUrl: 'no address',
      image_base64: 'iVBORw0KGgo=',
      session_token: 'abc',
      note: long,
      min_confidence: 0.32,
      voice: null,
      parts: [1, 2],
      options: { a: 1 },
    }),
  ).toEqual([
    'text=<redacted chars=11 words=2>',
    'language=es',
    'url=<https://example.org:8443>',
    'sourceUrl=<redacted chars=10>',
    'image_base64=<redacted chars=12>',
    'session_token=<redacted chars=3>',
    'note=<redacted chars=205>',
    'min_confidence=0.32',
    'voice=null',
    'parts=array(2)',
    'options=object(1 keys)',
  ]);
  const form = new FormData();
  form.set('audio', new Blob(['abc'], { type: 'audio/webm' }));
  form.set('prompt', ' ');
  expect(redactRequestBody(form)).toEqual(['audio=Blob(type=audio/webm bytes=3)', 'prompt=<redacted chars=1 words=0>']);
  expect(redactRequestBody(['text'])).toEqual([]);
});

test('only calls that people wait for are logged', () => {
  const label = (method: string, path: string) => restCallLogLabel(method, path)?.context;
  expect(label('POST', '/v1/transcribe/jobs')).toBe('api.transcription');
  expect(label('GET', '/v1/transcribe/jobs/1')).toBeUndefined();
  expect(label('GET', '/v1/tts')).toBe('api.tts');
  expect(label('GET', '/v1/tts/voices')).toBeUndefined();
});

const call = (path: string, attempt: () => Promise<unknown>) =>
  logRestCall({ method: 'POST', path, body: { language: 'es' } }, attempt);

test('a call has one entry for its beginning and one for its end', async () => {
  await expect(call('/v1/translate', async () => 'done')).resolves.toBe('done');
  expect(entries()).toMatchObject([
    { message: 'Translation started', tone: 'info', detail: 'method=POST\npath=/v1/translate\nlanguage=es' },
    { message: 'Translation completed', tone: 'success', detail: expect.stringMatching(/^duration_ms=\d+\nmethod=/) },
  ]);
});

test('people read in their language what failed', async () => {
  registerUiLanguage(() => 'es');
  onTestFinished(() => registerUiLanguage(() => 'en'));
  await expect(call('/v1/dictate', () => Promise.reject(new ApiError(400, 'No')))).rejects.toThrow('No');
  expect(entries()[1]?.message).toBe('No se pudo escribir el dictado.');
});

const refused = new ApiError(401, 'Sign in');

test.each([
  ['/v1/ai-edit', new ApiError(422, `no ${'x'.repeat(900)}`), 'error', 'notification'],
  ['/v1/ai-edit', new ApiError(400, `${'x'.repeat(170)} eyJabc.def.${'g'.repeat(99)}`), 'error', 'notification'],
  ['/v1/transcribe/jobs', new ApiNetworkError('POST', '/', 'offline'), 'warning', 'activity'],
  ['/v1/transcribe/jobs', new ApiError(400, 'No'), 'error', 'notification'],
  ['/v1/tts', new ApiError(500, 'No'), 'warning', 'activity'],
  ['/v1/dictate', new ApiError(503, 'No'), 'warning', 'activity'],
  ['/v1/ocr/screen', refused, 'error', 'notification'],
  ['/v1/ocr/screen', abortError(), 'warning', 'activity'],
])('a failure of %s is logged and thrown as it came (%#)', async (path, failure, tone, channel) => {
  await expect(call(path, () => Promise.reject(failure))).rejects.toBe(failure);
  const [, end] = entries();
  expect(end).toMatchObject({ tone, channel });
  expect(end?.detail).toMatch(/error=(Api|Abort)/);
  expect(end?.detail).not.toContain('eyJ');
  expect(end?.detail?.length).toBeLessThan(300);
});
