/** For browser tests: an open editor as others see it, which keeps what it was told. */
import { onTestFinished } from 'vitest';
import {
  bindOpenEditor,
  entityKey,
  type EntityTarget,
  type ExternalMutation,
  type ExternalSnapshot,
  unbindOpenEditor,
} from '@/workspace/open-editors/open-editors';

/**
 * Returns the very object that is bound, so a test can set its fields and read what arrived.
 */
export function openEditor(target: EntityTarget) {
  const editor = {
    dirty: false,
    pending: false,
    info: undefined as ExternalMutation | undefined,
    title: '',
    text: '',
    isGone: false,
    // Looks at the field on each call, so a test may change it after binding.
    isDirty: () => editor.dirty,
    // Without info, the one from an earlier call is cleared.
    setExternalMutationPending: (pending: boolean, info?: ExternalMutation) =>
      void Object.assign(editor, { pending, info }),
    applyExternalSnapshot: async ({ title, content: text }: ExternalSnapshot) =>
      void Object.assign(editor, { title, text }),
    applyExternalTitle: (title: string) => void Object.assign(editor, { title }),
    handleExternalRemoval: () => void Object.assign(editor, { isGone: true }),
  };
  bindOpenEditor(entityKey(target), editor);
  // Needs a running test, and keeps the editor from staying bound for the next one.
  onTestFinished(() => unbindOpenEditor(editor));
  return editor;
}
