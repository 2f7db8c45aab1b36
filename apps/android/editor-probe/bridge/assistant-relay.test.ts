import { beforeEach, expect, test, vi } from 'vitest';
import { callAssistantOverBridge, settleAssistantCall } from './assistant-relay';

const sent: Record<string, unknown>[] = [];

beforeEach(() => {
  sent.length = 0;
  const postMessage = (message: string) => void sent.push(JSON.parse(message).payload);
  vi.stubGlobal('window', { QuenvarEditor: { postMessage } });
});

test('the app answers each call once, in any order', async () => {
  const calls = ['/a', '/b', '/c'].map((path) => callAssistantOverBridge(path, { n: 1 }));
  const [a, b, c] = sent.map(({ id }) => id);
  expect(sent[0]).toEqual({ type: 'assistantCall', id: a, path: '/a', body: { n: 1 } });
  settleAssistantCall({ callId: c, ok: false });
  settleAssistantCall({ callId: b, ok: true });
  settleAssistantCall({ callId: a, ok: true, data: { text: 'x' } });
  settleAssistantCall({ callId: a, ok: false, error: 'late' });
  await expect(calls[0]).resolves.toEqual({ text: 'x' });
  await expect(calls[1]).resolves.toEqual({});
  await expect(calls[2]).rejects.toThrow('assistant_unavailable');
});

test('a call that is cancelled is taken back once', async () => {
  const cancelled = { name: 'AbortError', message: 'Aborted' };
  await expect(callAssistantOverBridge('/a', {}, AbortSignal.abort())).rejects.toMatchObject(cancelled);
  expect(sent).toEqual([]);

  const work = new AbortController();
  const call = callAssistantOverBridge('/a', {}, work.signal);
  work.abort();
  await expect(call).rejects.toMatchObject(cancelled);
  const id = sent[0]?.['id'];
  expect(sent.slice(1)).toEqual([{ type: 'assistantCall', id, cancel: true }]);
  settleAssistantCall({ callId: id, ok: true });

  const answered = new AbortController();
  const other = callAssistantOverBridge('/b', {}, answered.signal);
  settleAssistantCall({ callId: sent.at(-1)?.['id'], ok: true });
  await other;
  answered.abort();
  expect(sent).toHaveLength(3);
});
