/** Draws the block of a meeting that is recorded. A page without this plugin shows its bare element, and loads nothing of the capture. */
import { Plugin, PluginKey } from '@milkdown/kit/prose/state';
import { $prose } from '@milkdown/kit/utils';
import { attributesOf } from '@/text/note-schema/note-types';
import { liveBlockView } from '../processing/live-block-view';

export const meetingRecordingViewPlugin = $prose(
  () =>
    new Plugin({
      key: new PluginKey('qv-meeting-recording-view'),
      props: { nodeViews: { meeting_recording_block: meetingBlockView } },
    }),
);

const meetingBlockView = liveBlockView(async () => {
  const { mountMeetingBlock } = await import('./mount-meeting-block');
  return (dom, node, view) => {
    const recordingId = String(attributesOf(node, 'meeting_recording_block').recordingId);
    return mountMeetingBlock(dom, { recordingId, view });
  };
});
