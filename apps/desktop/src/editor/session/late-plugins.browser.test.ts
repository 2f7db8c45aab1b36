import { settled } from '@dev/testing/editor';
import { TextSelection } from '@milkdown/kit/prose/state';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { type NoteSessionProps, openNoteSession } from './note-session';
import { notePlugins } from './plugin-list';
import type { SessionHandle } from './session-handle';

test('what plugins bring late is there for each note that the editor shows', async () => {
  let props: NoteSessionProps = { content: 'One\n', documentId: 'first' };
  const root = document.body.appendChild(document.createElement('div'));
  const ready = new Promise<SessionHandle>((onEditorReady) => {
    props = { ...props, onEditorReady };
  });
  const session = openNoteSession(root, () => props, notePlugins);
  const handle = await ready;
  props = { ...props, documentId: 'second', content: '* Two\n\nThree\n' };
  session.update();
  await settled();
  expect(document.querySelectorAll('.qv-block-handle')).toHaveLength(1);
  const { view } = handle;
  const { doc, tr } = view.state;
  view.focus();
  view.dispatch(tr.setSelection(TextSelection.create(doc, doc.child(0).nodeSize + 1)));
  await userEvent.keyboard('{Backspace}');
  expect(handle.getDocumentMarkdown()).toBe('* TwoThree\n');
  session.close();
  await settled();
  expect(document.querySelector('.qv-block-handle')).toBeNull();
  root.remove();
});
