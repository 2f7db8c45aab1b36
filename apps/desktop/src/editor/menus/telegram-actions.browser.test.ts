/*
 * Runs the Telegram actions on real notes with a clipboard that is mocked in both directions, and
 * reads the outcome from what was written, from the note's text and from the notices.
 */
import { openNote } from '@dev/testing/editor';
import { afterEach, expect, test, vi } from 'vitest';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { pasteTelegramMarkdown, runTelegramExport } from './telegram-actions';

afterEach(() => vi.restoreAllMocks());

/**
 * New notices stand first, so the item at 0 is the latest one.
 */
const lastNotice = () => useNotificationsStore.getState().items[0]?.message;

test('a note is copied for Telegram, and what is copied there comes back formatted', async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  const read = vi.spyOn(navigator.clipboard, 'readText').mockResolvedValue(' and ~that~');
  const note = await openNote('~~this~~');
  await runTelegramExport('markdown', note.handle);
  expect([write.mock.lastCall, lastNotice()]).toEqual([['~this~'], 'Copied: the note as Markdown for Telegram']);
  await runTelegramExport('entities', note.handle);
  // The tildes are gone from the text, and the entity covers "this": four characters from offset
  // 0.
  expect(JSON.parse(write.mock.lastCall?.[0] ?? '')).toEqual({
    text: 'this',
    entities: [{ type: 'strikethrough', offset: 0, length: 4 }],
  });
  expect(lastNotice()).toContain('strikethrough×1');

  note.select('this', 'after');
  await pasteTelegramMarkdown(note.handle);
  expect(note.text()).toContain('~~that~~');
  read.mockRejectedValue(new Error('denied'));
  await pasteTelegramMarkdown(note.handle);
  expect(lastNotice()).toBe('Telegram paste failed: denied');
  note.close();

  // A divider alone makes a note that has content but no text.
  const empty = await openNote('---');
  // Forgets the two copies from above, so that the empty list of calls proves that nothing was
  // copied now.
  write.mockClear();
  await runTelegramExport('markdown', empty.handle);
  expect([write.mock.calls, lastNotice()]).toEqual([[], 'There is no text in this note to send.']);
  empty.close();
});
