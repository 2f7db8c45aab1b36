/**
 * What can still be done for a meeting once it is over: its missing words are brought back, and its speakers told apart. The panels
 * show only where the section can be changed and still belongs to its recording.
 */
import { reportError } from '@/foundation/failures/report-error';
import { clearMeetingInterruption } from '@/text/transcript/meeting-audio';
import { countUncertainSpeakerTurns, transcriptTurnStats } from '@/text/transcript/voices/speaker-voices';
import { element } from '../../drawing';
import { isTranscriptBlockLinked } from '../../transcript-link-rule';
import { speakerSeparationTarget } from '../../turns/speaker-operations';
import { blockIdOf, meetingAudioOf } from '../section-audio';
import type { SectionPart, ShownSection } from '../shown-section';
import { registerWindowPart } from '../window-part';
import type { MountedPanels, PanelsProps } from './mount-panels';
import { replaceTranscriptBlockGuarded, withMeetingAudio } from './replace-section';
import { speakerSink } from './speaker-sink';

registerWindowPart(meetingPanels);

function meetingPanels(section: ShownSection): SectionPart {
  const { editor, node, position } = section;
  const host = element('div', 'qv-transcript-meeting');
  host.hidden = true;

  const isLinked = () => {
    const place = position();
    return place !== undefined && isTranscriptBlockLinked(editor.state, place, node());
  };
  const sink = speakerSink(section);
  const dismiss = () =>
    replaceTranscriptBlockGuarded(section, (block) => withMeetingAudio(block, clearMeetingInterruption));
  const coverage = () => transcriptTurnStats(node());

  const panelsNow = (): PanelsProps => {
    const audio = meetingAudioOf(node());
    const blockId = blockIdOf(node());
    const isIncomplete = audio?.interruptedAtMin !== undefined || audio?.missingGaps !== undefined;
    const target = speakerSeparationTarget(editor, node(), position());
    return {
      notice: audio && isIncomplete && editor.editable && isLinked() ? { audio, dismiss, autoKey: blockId } : null,
      speakers:
        target && blockId
          ? { ...target, blockId, uncertainTurns: countUncertainSpeakerTurns(node()), coverage, sink }
          : null,
    };
  };

  let mounted: Promise<MountedPanels> | undefined;
  const mount = async () => {
    try {
      return (await import('./mount-panels')).mountPanels(host, section);
    } catch (failure) {
      // Without a line: the next time it may come.
      mounted = undefined;
      throw failure;
    }
  };
  let seen = '';
  const shape = () => `${node().childCount} ${isLinked()}`;
  const show = async () => {
    if (section.isGone()) return;
    seen = shape();
    if (!mounted) {
      const { notice, speakers } = panelsNow();
      if (!notice && !speakers) return;
    }
    mounted ??= mount();
    const panels = await mounted;
    if (!section.isGone()) panels.show(panelsNow());
  };
  /** Never while the editor draws: it doesn't know then where the section stands. */
  const refresh = () => queueMicrotask(() => show().catch((error: unknown) => reportError('editor.meeting', error)));

  // The framework draws nothing anew when a note is locked or unlocked.
  const lock = new MutationObserver(refresh);
  lock.observe(editor.dom, { attributeFilter: ['contenteditable'] });

  return {
    elements: [host],
    refresh,
    // A letter changes nothing that the panels say, so long notes pay nothing for it.
    followText: () => {
      if (shape() !== seen) refresh();
    },
    destroy: () => {
      lock.disconnect();
      void mounted?.then(({ unmount }) => unmount()).catch(() => undefined);
    },
  };
}
