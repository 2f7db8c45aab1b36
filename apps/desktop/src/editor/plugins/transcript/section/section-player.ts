/**
 * Opens the player of a section's recording, and the button that does so. The player stands in the section, or in the slot
 * that a window has for it. It is loaded with its first use, and only one thing is heard in a note at a time.
 */
import type { IconName } from '@quenvarlis/design-tokens';
import { reportError } from '@/foundation/failures/report-error';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '@/foundation/i18n/translate';
import { registerNoteReader, requestNoteReadingFrom, unregisterNoteReader } from '@/recordings/reading/reader-registry';
import { focusedElement } from '@/ui/focus';
import { showIconInText } from '@/ui/Icon';
import { blockButton } from '../../block-button';
import { element, iconElement } from '../drawing';
import type { InlinePlayer } from '../mount-inline-player';
import type { TranscriptAudio } from './audio-providers';
import { keepClearOf } from './keep-clear';
import { playingTurnMark } from './playing-turn';
import { deletableServerAudio, hasTranscriptRecording, resolveBlockAudio } from './section-audio';
import { blockSourceIcon } from './section-source';
import type { ShownSection } from './shown-section';

/**
 * What the player leaves to the recording: both change the note or the server, which this module
 * doesn't do.
 */
interface PlayerPorts {
  readonly deleteAudio: () => Promise<void>;
  readonly onAudioGone: (url: string) => void;
}

/**
 * A mounted player with all that `close` needs to take it down again: where it stands, the audio
 * to release, and the end of `keepClearOf`.
 */
interface OpenPlayer extends InlinePlayer {
  readonly host: HTMLElement;
  readonly audio: TranscriptAudio;
  readonly letGo: () => void;
}

export interface SectionPlayer {
  readonly elements: readonly HTMLElement[];
  readonly show: () => void;
  /** The address that is played, while the player is open. */
  readonly openUrl: () => string | null;
  /**
   * Opens the player first if need be. If it doesn't open, the promise still resolves, and nothing
   * is played.
   */
  readonly playFrom: (seconds: number) => Promise<void>;
  readonly close: () => void;
}

/**
 * Keeps three variables that `show` draws: `player` once mounted, `opening` while it loads,
 * `failure` after an attempt that went wrong. `open` starts a new attempt only while the first two
 * are null, and whoever changes one of them calls `show` afterwards.
 */
export function sectionPlayer(section: ShownSection, { deleteAudio, onAudioGone }: PlayerPorts): SectionPlayer {
  const { editor, element: dom, node } = section;
  const playingTurn = playingTurnMark(editor, () => {
    const pos = section.position();
    return pos === undefined ? null : { node: section.node(), pos };
  });
  let player: OpenPlayer | null = null;
  // The promise is kept so that a second press during loading waits for the same player instead of
  // mounting another. The controller lets `close` call the attempt off.
  let opening: { readonly isOpen: Promise<boolean>; readonly request: AbortController } | null = null;
  let failure: string | null = null;

  const ownHost = element('div', 'qv-transcript-player-host');
  ownHost.dataset['testid'] = 'transcript-player-host';
  ownHost.hidden = true;
  const icon = iconElement();
  const words = document.createElement('span');
  const toggle = blockButton('qv-transcript-player-toggle', () => {
    if (player) close();
    else void playFrom(0);
  });
  toggle.append(icon, words);

  const show = () => {
    const hasRecording = hasTranscriptRecording(editor, node());
    dom.toggleAttribute('data-no-recording', !hasRecording);
    dom.toggleAttribute('data-player-loading', !player && opening !== null);
    dom.toggleAttribute('data-player-failed', failure !== null);
    if (player) dom.dataset['playerOpen'] = 'true';
    else delete dom.dataset['playerOpen'];
    toggle.hidden = !hasRecording || node().attrs.unlinkedManual === true;
    const [glyph, text] = toggleLook();
    showIconInText(icon, glyph);
    words.textContent = text;
  };
  // The order decides: an open player comes before loading, and loading before an earlier failure.
  const toggleLook = (): readonly [IconName, string] => {
    if (player) return ['expand_less', translateNow('editor.transcript.hidePlayer')];
    if (opening) return ['play_circle', translateNow('transcribe.stagePreparing')];
    return failure === null ? ['play_circle', translateNow('editor.transcript.play')] : ['warning', failure];
  };

  const close = () => {
    // The variables are emptied before anything is taken down, so that a call of `close` from
    // within the unmounting finds no player left.
    const closed = player;
    // Has to be read before the unmounting, which takes the focused element out of the page.
    const hadFocus = closed?.host.contains(focusedElement());
    opening?.request.abort();
    player = null;
    opening = null;
    failure = null;
    closed?.letGo();
    closed?.unmount(closed.audio.release);
    unregisterNoteReader(editor, close);
    ownHost.hidden = true;
    playingTurn.clear();
    // The view's `destroy` closes the player too; by then there is nothing left to draw or to
    // focus.
    if (section.isGone()) return;
    show();
    if (hadFocus) toggle.focus({ preventScroll: true });
  };

  /** Answers whether a player is open then. */
  const open = (): Promise<boolean> => {
    if (player) return Promise.resolve(true);
    if (opening) return opening.isOpen;
    if (section.isGone() || node().attrs.unlinkedManual === true) return Promise.resolve(false);
    failure = null;
    const request = new AbortController();
    // `mount` runs at once up to its first await. What follows comes later, when `opening` is
    // already set and can be cleared.
    opening = { request, isOpen: mount(request.signal) };
    show();
    return opening.isOpen;
  };
  const mount = async (signal: AbortSignal): Promise<boolean> => {
    let audio: TranscriptAudio | null = null;
    try {
      audio = await resolveBlockAudio(editor, node());
      if (!audio) throw new Error('TRANSCRIPT_NO_RECORDING');
      const { mountInlinePlayer } = await import('../mount-inline-player');
      // The section may have been closed during either await. No player has taken the audio yet,
      // so it is released here. After this check nothing is awaited, so no press can come in
      // between.
      if (signal.aborted) {
        audio.release?.();
        return false;
      }
      const { audioUrl, title = '' } = audio;
      const host = playerSlot(editor.dom) ?? ownHost;
      // `close` itself is registered, for it is also what `close` hands over to unregister.
      registerNoteReader(editor, close);
      ownHost.hidden = host !== ownHost;
      const mounted = mountInlinePlayer(host, {
        audioUrl,
        title,
        sourceIcon: blockSourceIcon(node()),
        onTimeUpdate: playingTurn.move,
        onClose: close,
        onDeleteAudio: deletableServerAudio(editor, node()) ? askToDelete : undefined,
        // Bound to the address this player was opened with; the node may have another one by the
        // time the sound is found missing.
        onAudioGone: () => onAudioGone(audioUrl),
        // Reading starts at the turn that is playing, else at the section, else at the start of
        // the note.
        onReadAloud: () => requestNoteReadingFrom(editor, playingTurn.position() ?? section.position() ?? 0),
      });
      // In a window's slot the player isn't part of the section, so there is nothing to keep clear
      // of.
      player = { ...mounted, host, audio, letGo: host === ownHost ? keepClearOf(host, editor) : () => undefined };
      opening = null;
      show();
      return true;
    } catch (error) {
      audio?.release?.();
      // `close` has already reset everything, and a newer attempt may be running that a second
      // `close` would abort.
      if (signal.aborted) return false;
      // Clears `failure` as well, so the text is set after it and then drawn.
      close();
      failure = translateNow(playerErrorTextKey(error));
      show();
      reportError('editor.transcript.player', error, { message: failure });
      return false;
    }
  };
  const askToDelete = () => {
    import('./mount-transcript-block-menu')
      .then(({ confirmTranscriptAudioDelete }) => confirmTranscriptAudioDelete(deleteAudio))
      .catch((error: unknown) => reportError('editor.transcript.menu', error));
  };

  const playFrom = async (seconds: number) => {
    // The player may have been closed between its opening and this line.
    if (await open()) player?.seekTo(seconds);
  };
  return { elements: [ownHost, toggle], show, openUrl: () => player?.audio.audioUrl ?? null, playFrom, close };
}

/** A window may show the player of the note above the text. */
function playerSlot(editor: HTMLElement): HTMLElement | null {
  // The slot counts only as a direct child of the canvas around this editor. Without one the
  // player stands in the section.
  const canvas = editor.closest('[data-testid="note-canvas"]');
  return canvas?.querySelector<HTMLElement>(':scope > [data-transcript-player-slot]') ?? null;
}

const FAILURES: readonly (readonly [code: string, text: TextKey])[] = [
  ['MEETING_TAKES_NOT_HERE', 'editor.transcript.takesNotHere'],
  ['MEETING_PLAYBACK_DESKTOP_ONLY', 'editor.transcript.takesDesktopOnly'],
  ['TRANSCRIPT_NO_RECORDING', 'editor.transcript.noAudio'],
];

/**
 * The code may stand anywhere in the message. What isn't an Error, or carries none of the codes,
 * gets the general text.
 */
export function playerErrorTextKey(failure: unknown): TextKey {
  const message = failure instanceof Error ? failure.message : '';
  return FAILURES.find(([code]) => message.includes(code))?.[1] ?? 'editor.transcript.localAudioFailed';
}
