import { settled } from '@dev/testing/editor';
import { $remark } from '@milkdown/kit/utils';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { CrashJournalCompaction } from '../journal/contract';
import { type NoteSessionProps, openNoteSession, type PluginList } from './note-session';
import type { OfficeProjectionBaseline } from './office-baseline';
import { notePlugins } from './plugin-list';
import type { SessionHandle } from './session-handle';

afterEach(() => document.body.replaceChildren());

/** A note as a host opens it that changes what it gives while the journal is still being armed. */
function openSession(given: NoteSessionProps, plugins: PluginList = notePlugins) {
  let props = given;
  const ready = new Promise<SessionHandle>((onEditorReady) => {
    props = { ...given, onEditorReady };
  });
  const root = document.body.appendChild(document.createElement('div'));
  const session = openNoteSession(root, () => props, plugins);
  return {
    ready,
    close: session.close,
    give: (next: Partial<NoteSessionProps>) => {
      props = { ...props, ...next };
      session.update();
    },
  };
}

test('a replay that the host gives anew while the first one is being stored takes back nothing typed since', async () => {
  const step = { stepType: 'replace', from: 1, to: 1, slice: { content: [{ type: 'text', text: 'x' }] } };
  const replay = () => ({
    generation: 'g',
    baseThroughSeq: 0,
    transactions: [{ generation: 'g', txSeq: 1, steps: [step] }],
  });
  const answers: ((isStored: boolean) => void)[] = [];
  const note = openSession({
    content: 'a\n',
    crashJournalReplay: replay(),
    onCrashJournalTransaction: () => true,
    onCrashJournalCompact: () => new Promise((resolve) => answers.push(resolve)),
  });
  await expect.poll(() => answers.length).toBe(1);
  note.give({ crashJournalReplay: replay() });
  await expect.poll(() => answers.length).toBe(2);

  answers[1]?.(true);
  const handle = await note.ready;
  handle.focus();
  await userEvent.keyboard('new ');
  answers[0]?.(true);
  await settled();
  expect(handle.getDocumentMarkdown()).toBe('new xa\n');
  note.close();
});

test('a long note whose text the host changes as soon as its journal is replayed is there as a whole', async () => {
  const text = `${`## Part\n\n${'word '.repeat(100)}end\n\n`.repeat(220)}End\n`;
  const note = openSession({
    content: text,
    crashJournalReplay: { generation: 'g', baseThroughSeq: 0, transactions: [] },
    onCrashJournalCompact: () => true,
    onCrashJournalReplay: () => note.give({ content: `New\n\n${text}` }),
  });
  const handle = await note.ready;
  expect(handle.getDocumentMarkdown()).toBe(`New\n\n${text}`);
  expect(handle.view.editable).toBe(true);
  note.close();
});

test('nothing of the note before goes out as the text of one that can’t be read', async () => {
  const failing = $remark('failing', () => () => (_tree, file) => {
    if (String(file).includes('unreadable')) throw new Error('unreadable');
  });
  const stored: CrashJournalCompaction[] = [];
  const onCrashJournalCompact = (compaction: CrashJournalCompaction) => stored.push(compaction) > 0;
  const note = openSession({ documentId: 'one', content: 'One\n', onCrashJournalCompact }, (own) => [
    ...notePlugins(own),
    ...failing,
  ]);
  const handle = await note.ready;
  stored.length = 0;
  const crashJournalReplay = { generation: 'two', baseThroughSeq: 0, transactions: [] };
  note.give({ documentId: 'two', content: 'unreadable\n', crashJournalReplay });
  await settled();
  expect(stored).toEqual([]);
  expect(handle.getDocumentMarkdown()).toBe('unreadable\n');
  expect(handle.view.editable).toBe(false);

  note.give({ content: 'Two\n' });
  await expect.poll(() => handle.view.editable).toBe(true);
  expect(handle.getDocumentMarkdown()).toBe('Two\n');
  expect(stored.map(({ body }) => body)).toEqual(['Two\n']);
  note.close();
});

test('a note from an office document can be edited once the host has its text, and other notes at once', async () => {
  const text = '<!-- quenvarlis-office:v2 -->\n\n[](quenvarlis-office:p:1)a[](quenvarlis-office:end:1)\n';
  const host = vi
    .fn<(baseline: OfficeProjectionBaseline) => unknown>()
    .mockRejectedValueOnce('down')
    .mockReturnValue(true);
  const given = { documentId: 'a', officeProjectionSourceHash: 'h', onOfficeProjectionBaseline: host };
  const other = openSession({ ...given, content: 'a\n' });
  await other.ready;
  other.close();
  expect(host).not.toHaveBeenCalled();

  const note = openSession({ ...given, content: text, officeProjectionBaselineReady: false });
  await settled();
  expect(host).not.toHaveBeenCalled();
  expect(document.querySelector('.ProseMirror')?.getAttribute('contenteditable')).toBe('false');
  note.give({ officeProjectionBaselineReady: true });
  await note.ready;
  const baseline = { sourceHash: 'h', projectionVersion: 1, editorMarkdown: text };
  expect(host.mock.calls).toEqual([[baseline], [baseline]]);
  note.give({ officeProjectionSourceHash: 'changed' });
  expect(host).toHaveBeenLastCalledWith({ ...baseline, sourceHash: 'changed' });
  note.close();
});
