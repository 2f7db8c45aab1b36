/** The recording behind a section: playing it, deleting it, and what becomes of the section when it is gone. */
import { numberFrom } from '@/domain/unknown-value';
import { currentApiTokenOwner } from '@/foundation/cloud/api/session-token';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/foundation/i18n/translate';
import { onServerAudioGone } from '@/recordings/playback/server-audio';
import { applyAsOwnStep, type Change } from '../../../document/changes';
import { TRANSCRIPT_SEEK_EVENT } from '../turns/transcript-turn-view';
import { onTranscriptAudioProvidersChanged, transcriptAudioProviderFor } from './audio-providers';
import { audioUrlOf, blockIdOf, deletableServerAudio, meetingAudioOf, transcriptAudioOwnerId } from './section-audio';
import { dropRecordingAddress, forgetRecording, unlinkTranscript } from './section-changes';
import { sectionPlayer } from './section-player';
import type { SectionPart, ShownSection } from './shown-section';

export interface SectionRecording extends SectionPart {
  /** Takes the section from its recording, which is kept. */
  readonly unlink: () => void;
  /** Deletes the recording where it is kept, and what the note knows of it once that is done. */
  readonly deleteAudio: () => Promise<void>;
  /** Why it can't be deleted now. */
  readonly deleteBlocked: () => string | undefined;
}

/** `redraw` shows the section anew, for what is known of the recording may matter to all parts. */
export function sectionRecording(section: ShownSection, redraw: () => void): SectionRecording {
  const { editor, element, node } = section;
  const change = (make: (position: number) => Change) => {
    const position = section.position();
    if (!section.isGone() && editor.editable && position !== undefined) applyAsOwnStep(editor, make(position));
  };

  const unlink = () => {
    change((position) => (state) => unlinkTranscript(state, position));
    player.close();
  };

  const deleteBlocked = () => transcriptAudioProviderFor(editor)?.deleteBlocked(blockIdOf(node())) ?? undefined;
  let isDeleting = false;
  const deleteAudio = async () => {
    if (isDeleting || section.isGone() || !editor.editable) return;
    const { push } = useNotificationsStore.getState();
    const url = deletableServerAudio(editor, node());
    const blocked = deleteBlocked();
    if (!url || blocked) {
      push(blocked ?? translateNow('borrarAudio.none'), 'info');
      return;
    }
    isDeleting = true;
    try {
      const provider = transcriptAudioProviderFor(editor);
      if (!provider) throw new Error('transcript audio deletion is unavailable in this editor');
      await provider.deleteAudio(blockIdOf(node()), url);
    } catch (failure) {
      const isRunning = failure instanceof Error && failure.message.includes('AUDIO_DELETE_RUNNING');
      const message = translateNow(isRunning ? 'borrarAudio.running' : 'borrarAudio.failed');
      reportError('editor.transcript.delete-audio', failure, { message });
      return;
    } finally {
      isDeleting = false;
    }
    player.close();
    if (node().attrs.audioDeleted !== true) change((position) => (state) => forgetRecording(state, position));
    push(translateNow('borrarAudio.done'), 'success');
  };

  const onAudioGone = (url: string) => {
    if (section.isGone()) return;
    redraw();
    const isPlayed = player.openUrl() === url;
    if (isPlayed || !player.openUrl()) player.close();
    const sessions = meetingAudioOf(node())?.sessions ?? [];
    if (isPlayed && sessions.length > 0) void player.playFrom(0);
    // Only who owns a recording knows that it no longer exists; to others the server doesn't show it.
    const owner = transcriptAudioOwnerId(url);
    if (!owner || owner !== currentApiTokenOwner()) return;
    change((position) => (state) => dropRecordingAddress(state, position));
  };

  const player = sectionPlayer(section, { deleteAudio, onAudioGone });
  const playFromTurn = (event: Event) => void player.playFrom(numberFrom((event as CustomEvent).detail) ?? 0);
  element.addEventListener(TRANSCRIPT_SEEK_EVENT, playFromTurn);
  const subscriptions = [
    onTranscriptAudioProvidersChanged(redraw),
    onServerAudioGone((url) => {
      if (url === audioUrlOf(editor, node()) && node().attrs.audioDeleted !== true) onAudioGone(url);
    }),
  ];
  return {
    elements: player.elements,
    refresh: player.show,
    destroy: () => {
      for (const end of subscriptions) end();
      player.close();
    },
    unlink,
    deleteAudio,
    deleteBlocked,
  };
}
