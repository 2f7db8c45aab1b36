/** What the app says of the sound of transcripts: which second is heard, and that a recording was deleted. */
import { fieldsOf, nonEmptyTextOr, numberFrom } from '@/domain/unknown-value';
import { applyAsOwnStep } from '@/editor/document/changes';
import { forgetRecording } from '@/editor/plugins/transcript/section/section-changes';
import { findTranscriptSection, markPlayingTurn } from '../transcripts';
import type { CommandTable } from './command-table';

export const transcriptSoundCommands: CommandTable = {
  transcriptTime: ({ value }) => markPlayingTurn(numberFrom(value) ?? -1),
  transcriptAudioDeleted: ({ value }, { view }) => {
    const { blockId, pos } = fieldsOf(value);
    const reference = { blockId: nonEmptyTextOr(blockId, ''), pos: numberFrom(pos) ?? -1 };
    const section = findTranscriptSection(view.state, reference);
    applyAsOwnStep(view, (state) => forgetRecording(state, section.pos));
  },
};
