/**
 * Transcripts as people see them: sections and their turns. How they look is a module of its own, `transcriptLooks.ts`,
 * which a phone reads only with a note that holds one, or else when the note can be edited.
 */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import type { NodeViewConstructor } from '@milkdown/kit/prose/view';
import { $prose } from '@milkdown/kit/utils';
import { destroyNoteReader } from '@/recordings/reading/reader-registry';

type TranscriptLooks = Readonly<Record<'transcription_block' | 'transcript_turn', NodeViewConstructor>>;

let looks: TranscriptLooks | undefined;

/** For `transcriptLooks.ts`. */
export function registerTranscriptLooks(given: TranscriptLooks): void {
  looks = given;
}

export const transcriptViewPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-transcript-view'),
      view: (editor) => ({ destroy: () => destroyNoteReader(editor) }),
      props: {
        nodeViews: { transcription_block: draw('transcription_block'), transcript_turn: draw('transcript_turn') },
      },
    }),
);

function draw(name: keyof TranscriptLooks): NodeViewConstructor {
  return (...given) => {
    if (!looks) throw new Error('A transcript came before the module that draws it');
    return looks[name](...given);
  };
}

/** Whether a note's text may need that module to be shown: an attribute can be written in many ways. */
export function mayHoldTranscript(text: string): boolean {
  return /<(?:section|div)\b/i.test(text) && /transcription|turn|&/i.test(text);
}
