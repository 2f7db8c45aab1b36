/** Whatever the host refuses, loses or answers late, and whenever the page dies: nothing that was confirmed is lost. */
import { DEFAULT_DOC_TEXT_PREFS } from '@host-shared/document-text';
import { undo } from '@milkdown/kit/prose/history';
import { type EditorState, Plugin, Selection, type Transaction } from '@milkdown/kit/prose/state';
import { canSplit } from '@milkdown/kit/prose/transform';
import { $prose } from '@milkdown/kit/utils';
import fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setReportErrorSink } from '@/foundation/failures/report-error';
import { insertTranscriptTurnsBlock } from '@/text/transcript/insert-block';
import { type NoteSessionProps, openNoteSession } from '../session/note-session';
import { notePlugins } from '../session/plugin-list';
import type { SessionHandle } from '../session/session-handle';
import type {
  CrashJournalCompaction,
  CrashJournalReplay,
  CrashJournalTransaction,
  EditorDocument,
  JournalHost,
} from './contract';
import { messageOf } from './note-journal';

beforeEach(() => vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  setReportErrorSink();
  document.body.replaceChildren();
});

type AppendFault = 'none' | 'refused' | 'cut off' | 'broken';
type CompactionFault = 'none' | 'refused' | 'unanswered' | 'broken' | 'slow';

/** A host as strict as the phone's: a number is taken once, in order, upon a compaction. */
function createStore(text: string) {
  let body = text;
  let base: { generation: string; throughSeq: number; editorDocument: EditorDocument } | null = null;
  let entries: CrashJournalTransaction[] = [];
  return {
    body: () => body,
    replay: (): CrashJournalReplay | undefined =>
      base
        ? {
            generation: base.generation,
            baseThroughSeq: base.throughSeq,
            transactions: entries,
            editorDocument: base.editorDocument,
          }
        : undefined,
    append: (entry: CrashJournalTransaction): boolean => {
      const last = entries.at(-1)?.txSeq ?? base?.throughSeq;
      if (entry.generation !== base?.generation || entry.txSeq !== (last ?? 0) + 1) return false;
      entries.push(entry);
      return true;
    },
    compact: ({ generation, throughSeq, editorDocument, arm, ...given }: CrashJournalCompaction): boolean => {
      const isNext = generation === base?.generation && throughSeq >= base.throughSeq;
      if (!isNext && arm === undefined) return false;
      entries = isNext ? entries.filter(({ txSeq }) => txSeq > throughSeq) : [];
      base = { generation, throughSeq, editorDocument };
      body = given.body;
      return true;
    },
  };
}

type Step =
  | { readonly do: 'type'; readonly at: number; readonly text: string }
  | { readonly do: 'delete'; readonly at: number; readonly size: number }
  | { readonly do: 'split' | 'undo' | 'paste' | 'large'; readonly at: number }
  /** The note was also changed elsewhere, where all is known that the host was told. */
  | { readonly do: 'give'; readonly where: 'above' | 'below' }
  | { readonly do: 'wait'; readonly ms: number }
  | { readonly do: 'appends'; readonly fault: AppendFault }
  | { readonly do: 'compactions'; readonly fault: CompactionFault }
  | { readonly do: 'blur' | 'crash' };

/** In thousandths of the note. */
const place = fc.nat(1_000);
const step: fc.Arbitrary<Step> = fc.oneof(
  { weight: 12, arbitrary: fc.record({ do: fc.constant('type'), at: place, text: fc.constantFrom('a', 'b ', '*') }) },
  { weight: 3, arbitrary: fc.record({ do: fc.constant('delete'), at: place, size: fc.integer({ min: 1, max: 9 }) }) },
  { weight: 5, arbitrary: fc.record({ do: fc.constantFrom('split', 'undo', 'paste', 'large'), at: place }) },
  { weight: 4, arbitrary: fc.record({ do: fc.constant('wait'), ms: fc.constantFrom(5, 50, 250, 1_500, 11_000) }) },
  {
    weight: 2,
    arbitrary: fc.record({
      do: fc.constant('appends'),
      fault: fc.constantFrom('none', 'refused', 'cut off', 'broken'),
    }),
  },
  {
    weight: 2,
    arbitrary: fc.record({
      do: fc.constant('compactions'),
      fault: fc.constantFrom('none', 'refused', 'unanswered', 'broken', 'slow'),
    }),
  },
  { weight: 2, arbitrary: fc.record({ do: fc.constantFrom('blur', 'crash') }) },
  { weight: 1, arbitrary: fc.record({ do: fc.constant('give'), where: fc.constantFrom('above', 'below') }) },
) as fc.Arbitrary<Step>;

test('edits, faults and crashes in any order end with the host holding what is on screen', async () => {
  await fc.assert(
    fc.asyncProperty(fc.array(step, { maxLength: 120, size: 'max' }), async (steps) => {
      const walk = await startWalk('# Title\n\nSome words\n\n* a\n* b\n');
      for (const each of steps) await walk.take(each);
      await walk.end();
    }),
    { numRuns: 60, seed: 5 },
  );
}, 120_000);

test('what was typed while the host answers nothing is sent when the note closes', async () => {
  const bodies: string[] = [];
  const { view, close } = await openWith({
    onCrashJournalTransaction: () => false,
    onCrashJournalCompact: ({ body, arm }) => {
      bodies.push(body);
      return arm ?? new Promise(() => undefined);
    },
  });
  const type = (text: string) => view.dispatch(view.state.tr.insertText(text, 1));
  type('a');
  for (const text of 'bcd') {
    await vi.advanceTimersByTimeAsync(12_000);
    type(text);
  }
  expect(bodies.at(-1)).not.toBe('dcbaText\n');
  close();
  expect(bodies.at(-1)).toBe('dcbaText\n');
});

test('after a large edit that the host refuses while it stores the edits before, no step is sent without it', async () => {
  let answer = (_isStored: boolean) => {};
  const onCrashJournalTransaction = vi.fn(() => false);
  const onCrashJournalCompact = vi.fn<() => boolean | Promise<boolean>>(() => true);
  const { view, close } = await openWith({ onCrashJournalTransaction, onCrashJournalCompact });
  const type = (text: string) => view.dispatch(view.state.tr.insertText(text, 1));
  type('a');
  onCrashJournalCompact.mockReturnValueOnce(new Promise((resolve) => (answer = resolve))).mockReturnValue(false);
  type('b');
  type('large'.repeat(30_000));
  onCrashJournalTransaction.mockClear();
  answer(true);
  await vi.advanceTimersByTimeAsync(0);
  type('c');
  expect(onCrashJournalTransaction).not.toHaveBeenCalled();
  close();
});

test.each<[cause: string, happen: (note: OpenNote) => unknown]>([
  ['its frame is drawn', () => vi.advanceTimersByTimeAsync(20)],
  ['another edit follows', ({ view }) => view.dispatch(view.state.tr.insertText('a', 1))],
  ['the editor loses the focus', ({ view }) => view.dom.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))],
  ['the page hides', hidePage],
  ['the app asks for it', ({ flushCrashJournal }) => void flushCrashJournal()],
  ['the note closes', ({ close }) => close()],
])('a large edit is shown first, and sent once %s', async (_cause, happen) => {
  const bodies: string[] = [];
  const note = await openWith({
    onCrashJournalTransaction: () => true,
    onCrashJournalCompact: ({ body }) => bodies.push(body) > 0,
  });
  note.view.dispatch(insertLarge(note.view.state.tr, 'Large ', 1));
  expect(bodies).toEqual(['Text\n']);
  await happen(note);
  expect(bodies.slice(1)).toEqual([expect.stringContaining('Large Text\n')]);
  note.close();
});

test('a hidden page, which draws no frame, sends a large edit at once', async () => {
  const onCrashJournalCompact = vi.fn(() => true);
  const { view, close } = await openWith({ onCrashJournalCompact });
  hidePage();
  view.dispatch(insertLarge(view.state.tr, 'Large ', 1));
  await Promise.resolve();
  expect(onCrashJournalCompact).toHaveBeenLastCalledWith(expect.objectContaining({ body: 'Large Text\n' }));
  close();
});

test('a long transcript counts as delivered when the host keeps it, and is there once after a crash', async () => {
  const store = createStore('Text\n');
  let isTaken = true;
  const host = (): JournalHost => ({
    crashJournalReplay: store.replay(),
    onCrashJournalTransaction: store.append,
    onCrashJournalCompact: async (compaction) => isTaken && store.compact(compaction),
  });
  const turns = Array.from({ length: 400 }, (_, index) => ({ text: `Turn ${index}`, start: index }));
  const deliver = ({ view }: OpenNote) => {
    const answer = vi.fn<(isKept: boolean) => void>();
    const section = { label: 'Talk', blockId: 'tx-1', turns };
    void insertTranscriptTurnsBlock(view, view.state.doc.content.size, section).then(answer);
    return answer;
  };

  const note = await openWith(host());
  isTaken = false;
  const deliveries = [deliver(note), deliver(note)];
  await vi.advanceTimersByTimeAsync(500);
  expect(deliveries.map((answer) => answer.mock.calls)).toEqual([[], []]);
  isTaken = true;
  await vi.advanceTimersByTimeAsync(2_000);
  expect(deliveries.map((answer) => answer.mock.calls)).toEqual([[[true]], [[true]]]);

  vi.useRealTimers();
  const again = await openWith(host(), store.body());
  const sections = again.view.state.doc.children.filter(({ type }) => type.name === 'transcription_block');
  expect(sections.map(({ childCount }) => childCount)).toEqual([400]);
  again.view.dispatch(again.view.state.tr.delete(0, again.view.state.doc.content.size));
  isTaken = false;
  const late = deliver(again);
  again.close();
  await vi.waitFor(() => expect(late.mock.calls).toEqual([[false]]));
  note.close();
});

test('reading preferences are sent until the host takes them, though no edit tells of them', async () => {
  let [isTaken, stored] = [true, ''];
  const { setDocTextPrefs, close } = await openWith({
    onCrashJournalCompact: ({ body }) => {
      if (isTaken) stored = body;
      return isTaken;
    },
  });
  isTaken = false;
  setDocTextPrefs({ ...DEFAULT_DOC_TEXT_PREFS, font: 'serif' });
  isTaken = true;
  await vi.advanceTimersByTimeAsync(2_000);
  expect(stored).toContain('font=serif');
  close();
});

test.each<[what: string, text: string, edit: (state: EditorState) => Transaction, saved: string]>([
  ['an edited list', '- one\n- two\n', ({ tr }) => tr.insertText('!', 3), '- !one\n- two\n'],
  ['a note that ends in an empty line', 'Text\n\n<br />\n', ({ tr }) => tr.insertText('!', 1), '!Text\n\n<br />\n'],
  [
    'of two lists that look alike the second one',
    '- a\n\nText\n\n* a\n\nEnd\n',
    ({ doc, tr }) => tr.delete(0, doc.child(0).nodeSize).insertText('!', tr.doc.content.size - 1),
    'Text\n\n* a\n\nEnd!\n',
  ],
  [
    'a list that was moved',
    '+ a\n\nText\n\n* b\n\nEnd\n',
    ({ doc, tr }) => tr.delete(0, doc.child(0).nodeSize).insert(tr.doc.child(0).nodeSize, doc.child(0)),
    'Text\n\n+ a\n\n* b\n\nEnd\n',
  ],
  [
    'a note that lost its empty line',
    'Text\n\n<br />\n\n- a\n',
    ({ doc, tr }) => tr.delete(doc.child(0).nodeSize, doc.child(0).nodeSize + 2),
    'Text\n\n- a\n',
  ],
])('%s comes back from the journal as it was written', async (_what, text, edit, saved) => {
  const first: CrashJournalCompaction[] = [];
  const edits: CrashJournalTransaction[] = [];
  const host: JournalHost = {
    onCrashJournalTransaction: (transaction) => edits.push(transaction) > 0,
    onCrashJournalCompact: (compaction) => first.push(compaction) > 0,
  };
  const before = await openWith(host, text);
  before.view.dispatch(edit(before.view.state));
  expect(before.getDocumentMarkdown()).toBe(saved);
  const { generation = '', throughSeq: baseThroughSeq = 0, editorDocument } = first[0] ?? {};
  const crashJournalReplay = { generation, baseThroughSeq, editorDocument, transactions: [...edits] };
  before.close();

  const after = await openWith({ ...host, crashJournalReplay }, text);
  expect(after.getDocumentMarkdown()).toBe(saved);
  after.close();
});

test('blocks that an older editor didn’t know are there after its journal is replayed, edits included', async () => {
  const html = (value: string) => ({ type: 'paragraph', content: [{ type: 'html', attrs: { value } }] });
  const text = (words: string) => ({ type: 'paragraph', content: [{ type: 'text', text: words }] });
  const opening = '<details class="qv-toggle" data-quenvarlis-block="toggle" data-collapsed="false">';
  const content = [html(opening), text('Pack'), text('tent'), html('</details>')];
  const insertion = { stepType: 'replace', from: 4, to: 4, slice: { content: [{ type: 'text', text: 'Re' }] } };
  const stored: CrashJournalCompaction[] = [];
  const { view, getDocumentMarkdown, close } = await openWith({
    crashJournalReplay: {
      generation: 'old',
      baseThroughSeq: 3,
      editorDocument: { version: 1, document: { type: 'doc', content } },
      transactions: [{ generation: 'old', txSeq: 4, steps: [insertion] }],
    },
    onCrashJournalTransaction: () => true,
    onCrashJournalCompact: (compaction) => stored.push(compaction) > 0,
  });
  expect(getDocumentMarkdown()).toBe(`${opening}\n\nRePack\n\ntent\n\n</details>\n`);
  expect(view.state.doc.firstChild?.type.name).toBe('toggle_block');
  expect(stored[0]).toMatchObject({
    generation: 'old',
    throughSeq: 4,
    editorDocument: { document: view.state.doc.toJSON() },
  });
  close();
});

test('a journal that the host doesn’t arm is reported once, and armed as soon as the host agrees', async () => {
  const reports: string[] = [];
  setReportErrorSink(({ context, error }) => void reports.push(`${context} ${messageOf(error)}`));
  const onEditorReady = vi.fn();
  const onCrashJournalCompact = vi.fn<() => boolean>(() => {
    throw new Error('no room');
  });
  let props: NoteSessionProps = { documentId: 'one', content: 'One\n', onCrashJournalCompact, onEditorReady };
  const session = openNoteSession(document.createElement('div'), () => props, notePlugins);
  await vi.waitFor(() => expect(onCrashJournalCompact).toHaveBeenCalledTimes(2));
  expect(reports.splice(0)).toEqual(['editor.crashJournal.compact prearm:no room']);
  expect(onEditorReady).not.toHaveBeenCalled();
  onCrashJournalCompact.mockReturnValue(true);
  await vi.waitFor(() => expect(onEditorReady).toHaveBeenCalled());

  onCrashJournalCompact.mockReset().mockReturnValue(false);
  props = { ...props, documentId: 'two', content: 'Two\n' };
  session.update();
  await vi.waitFor(() => expect(onCrashJournalCompact).toHaveBeenCalledTimes(2));
  expect(reports).toEqual(['editor.crashJournal.compact rearm:compact-returned-false']);
  session.close();
});

test('a quote that was typed as a callout is one when the note comes back from its journal', async () => {
  const quote = (marker: string) => {
    const content = [
      { type: 'text', text: marker, marks: [{ type: 'markdownConvention' }] },
      { type: 'text', text: ' Check this' },
    ];
    return { type: 'blockquote', content: [{ type: 'paragraph', content }] };
  };
  const content = [quote('[!warning]'), quote('==a==')];
  const stored: CrashJournalCompaction[] = [];
  const { view, getDocumentMarkdown, close } = await openWith({
    crashJournalReplay: {
      generation: 'old',
      baseThroughSeq: 3,
      editorDocument: { version: 1, document: { type: 'doc', content } },
      transactions: [],
    },
    onCrashJournalCompact: (compaction) => stored.push(compaction) > 0,
  });
  expect(view.state.doc.children.map(({ type }) => type.name)).toEqual(['callout_block', 'blockquote']);
  expect(getDocumentMarkdown()).toMatch(/^> \[!warning\] Check this\n/);
  expect(stored[0]?.editorDocument.document).toEqual(view.state.doc.toJSON());
  close();
});

function hidePage(): void {
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  document.dispatchEvent(new Event('visibilitychange'));
}

/** An edit with too many steps for a record, of which only a few letters stay. */
function insertLarge(transaction: Transaction, text: string, at: number): Transaction {
  const passing = 'x'.repeat(140_000);
  return transaction.insertText(text + passing, at).delete(at + text.length, at + text.length + passing.length);
}

type OpenNote = SessionHandle & { close(): void };

async function openWith(host: JournalHost, content = 'Text\n'): Promise<OpenNote> {
  const root = document.createElement('div');
  document.body.append(root);
  let close = () => {};
  const handle = await new Promise<SessionHandle>((onEditorReady) => {
    ({ close } = openNoteSession(root, () => ({ ...host, content, onEditorReady }), notePlugins));
  });
  return Object.assign(handle, { close });
}

async function startWalk(text: string) {
  const store = createStore(text);
  let appends: AppendFault = 'none';
  let compactions: CompactionFault = 'none';
  /** Every document that was on screen since the page opened, and the last one that the host has confirmed. */
  let screens: string[] = [];
  let confirmed = 0;
  let isEditing = false;
  let queue = Promise.resolve();
  let page = openPage();

  function openPage() {
    const opened = {
      isAlive: true,
      handle: null as SessionHandle | null,
      close: () => undefined as void,
      give: (_where: 'above' | 'below') => undefined as void,
    };
    let told = store.body();
    let props: NoteSessionProps = {
      content: told,
      crashJournalReplay: store.replay(),
      onChange: (text) => {
        told = text;
      },
      onEditorReady: (handle) => {
        opened.handle = handle;
      },
      onCrashJournalTransaction: (transaction) => {
        if (!opened.isAlive || appends === 'refused') return false;
        if (appends === 'broken') throw new Error('broken');
        const isStored = store.append(transaction);
        if (appends === 'cut off') return false;
        // The document with this edit is the next one to be shown.
        if (isStored && isEditing) confirmed = screens.length;
        return isStored;
      },
      onCrashJournalCompact: async (compaction) => {
        const fault = compactions;
        if (fault === 'broken') throw new Error('broken');
        const shown = screens.lastIndexOf(JSON.stringify(compaction.editorDocument.document));
        // What is sent while the page opens is the first document.
        const index = !opened.handle ? 0 : shown < 0 ? screens.length : shown;
        // One after the other, as messages travel.
        await (queue = queue.then(() => wait(fault === 'slow' ? 12_000 : 5)));
        if (!opened.isAlive || fault === 'refused') return false;
        const isStored = store.compact(compaction);
        if (fault === 'unanswered') {
          await wait(15_000);
          throw new Error('no answer');
        }
        if (isStored) confirmed = Math.max(confirmed, index);
        return isStored;
      },
    };
    const recorder = new Plugin({
      state: { init: () => null, apply: (tr) => (tr.docChanged ? void screens.push(JSON.stringify(tr.doc)) : null) },
    });
    const root = document.createElement('div');
    document.body.append(root);
    const session = openNoteSession(
      root,
      () => props,
      (own) => [...notePlugins(own), $prose(() => recorder)],
    );
    opened.close = session.close;
    opened.give = (where) => {
      told = where === 'above' ? `Given\n\n${told}` : `${told}\n\nGiven\n`;
      props = { ...props, content: told };
      session.update();
    };
    return opened;
  }

  const shownDocument = async () => {
    await vi.waitFor(() => expect(page.handle).not.toBeNull());
    return JSON.stringify(page.handle?.view.state.doc);
  };

  /** The note as it comes back holds all that was confirmed, and nothing that was never there. */
  const reopen = async () => {
    page.isAlive = false;
    page.close();
    page = openPage();
    const doc = await shownDocument();
    expect(screens.slice(confirmed)).toContain(doc);
    screens = [doc];
    confirmed = 0;
  };

  const edit = (next: Exclude<Step, { do: 'wait' | 'appends' | 'compactions' | 'crash' | 'give' }>) => {
    const view = page.handle?.view;
    if (!view?.editable) return;
    const { state } = view;
    const { doc, tr } = state;
    const at = 'at' in next ? Selection.near(doc.resolve(Math.round((next.at / 1_000) * doc.content.size))).from : 0;
    isEditing = true;
    if (next.do === 'type') view.dispatch(tr.insertText(next.text, at));
    if (next.do === 'delete') view.dispatch(tr.delete(at, Math.min(at + next.size, doc.content.size)));
    if (next.do === 'split' && canSplit(doc, at)) view.dispatch(tr.split(at));
    if (next.do === 'paste') view.dispatch(tr.insert(at, doc.slice(0, at).content));
    if (next.do === 'large') view.dispatch(insertLarge(tr, 'L', at));
    if (next.do === 'undo') undo(state, view.dispatch);
    if (next.do === 'blur') view.dom.dispatchEvent(new FocusEvent('focusout', { bubbles: true }));
    isEditing = false;
  };

  screens.push(await shownDocument());
  return {
    take: async (next: Step) => {
      if (next.do === 'wait') await vi.advanceTimersByTimeAsync(next.ms);
      else if (next.do === 'appends') appends = next.fault;
      else if (next.do === 'compactions') compactions = next.fault;
      else if (next.do === 'crash') await reopen();
      else if (next.do === 'give') page.give(next.where);
      else edit(next);
    },
    /** Once the host works again and has answered what was asked before, it has everything within a minute. */
    end: async () => {
      [appends, compactions] = ['none', 'none'];
      const answered = vi.fn();
      void queue.then(answered);
      while (answered.mock.calls.length === 0) await vi.advanceTimersByTimeAsync(1_000);
      await vi.advanceTimersByTimeAsync(60_000);
      expect(store.body()).toBe(page.handle?.getDocumentMarkdown());
      confirmed = screens.length - 1;
      await reopen();
      page.close();
    },
  };
}

function wait(ms: number): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve, ms));
}
