import { afterEach, expect, test, vi } from 'vitest';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { copyTextWithNotice, registerCopyHistory } from './clipboard-utils';

afterEach(() => {
  vi.restoreAllMocks();
  delete window.quenvarlis;
  useNotificationsStore.getState().clear();
});

const lastNotice = () => {
  const [item] = useNotificationsStore.getState().items;
  return item && [item.tone, item.message];
};

test('the first clipboard that takes the text ends the search', async () => {
  const history: string[] = [];
  registerCopyHistory((text) => history.push(text));
  const browser = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  const host = vi.fn().mockResolvedValue(undefined);
  window.quenvarlis = { writeClipboard: host };
  expect(await copyTextWithNotice('one', 'Title')).toBe(true);
  expect([host.mock.calls, browser.mock.calls, lastNotice()]).toEqual([[['one']], [], ['success', 'Copied: Title']]);

  host.mockRejectedValue(new Error('locked'));
  expect(await copyTextWithNotice('two')).toBe(true);
  expect([browser.mock.calls, lastNotice(), history]).toEqual([
    [['two']],
    ['success', 'Copied to clipboard'],
    ['one', 'two'],
  ]);
  expect(await copyTextWithNotice('')).toBe(false);
  expect(host).toHaveBeenCalledTimes(2);
});

test('when no clipboard takes the text, the person hears of it and the caret stays', async () => {
  const field = document.createElement('input');
  document.body.append(field);
  field.focus();
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('denied'));
  const copy = vi.spyOn(document, 'execCommand').mockReturnValue(false);
  expect(await copyTextWithNotice('text')).toBe(false);
  expect([copy.mock.calls, lastNotice()?.[0], document.activeElement]).toEqual([[['copy']], 'error', field]);
  expect(document.querySelector('textarea')).toBeNull();
  field.remove();
});
