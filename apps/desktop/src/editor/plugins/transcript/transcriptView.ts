/** Transcripts as people see them: sections and their turns. */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { destroyNoteReader } from '@/recordings/reading/reader-registry';
import { transcriptionBlockView } from './section/transcriptionBlockView';
import { transcriptTurnView } from './turns/transcriptTurnView';
import { turnKeysPlugin } from './turns/turnKeys';

/**
 * Draws sections and turns with their node views, and ends a note's reader together with the
 * plugin's view. What is exported is a list that adds the turn keys, so an editor that takes it
 * gets both.
 */
const viewPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-transcript-view'),
      // ProseMirror also calls `destroy` when the editor gets a state with other plugins, not just
      // when it is closed.
      view: (editor) => ({ destroy: () => destroyNoteReader(editor) }),
      props: { nodeViews: { transcription_block: transcriptionBlockView, transcript_turn: transcriptTurnView } },
    }),
);

export const transcriptViewPlugin = [viewPlugin, turnKeysPlugin];
