/** What was said in the meeting so far, and what is being said. A new turn draws its own row, and a word that is still open one line. */
import { memo, useCallback, useMemo } from 'react';
import { useShallow } from 'zustand/react/shallow';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { type Translate, useT } from '@/foundation/i18n/use-t';
import type { LiveState } from '@/recordings/live/live-state';
import { useLiveStore } from '@/recordings/live/live-store';
import { meetingIsClosing } from '@/recordings/meeting/meeting-finish';
import { useMeetingStore } from '@/recordings/meeting/meeting-store';
import { type AudioChannel, speakerColorIndex } from '@/text/transcript/speaker-labels';
import { buildTranscriptTurns, type TranscriptTurn } from '@/text/transcript/turns';
import { Button } from '@/ui/Button';
import { Icon } from '@/ui/Icon';
import { useFollowTail } from './follow-tail';
import { useWrittenText } from './written-text';

/**
 * The frame reads no live state of its own. The three parts inside subscribe for themselves, so
 * that a new segment or a longer open word needn't draw the caption and the button again.
 */
export function LiveTurns() {
  const t = useT();
  const { list, isLeft, goToEnd } = useFollowTail();
  const title = t('editor.meeting.liveTranscript');
  const toEnd = t('scroll.toBottom');
  return (
    <>
      <p className="qv-meeting-caption">
        <Icon name="graphic_eq" />
        <span>
          {title} <span data-testid="meeting-speakers-hint">· {t('meeting.speakers.liveHint')}</span>
        </span>
      </p>
      <div className="qv-meeting-said">
        <div
          ref={list}
          className="qv-meeting-turns"
          data-testid="meeting-turns"
          role="group"
          aria-label={title}
          tabIndex={0}
        >
          <div>
            <Turns />
            <Reconnecting />
            <Listening />
          </div>
        </div>
        {isLeft && (
          <Button
            variant="outline"
            size="icon"
            leftIcon="keyboard_arrow_down"
            className="qv-meeting-to-end"
            title={toEnd}
            data-testid="meeting-follow-tail"
            onClick={goToEnd}
          />
        )}
      </div>
    </>
  );
}

function Turns() {
  const t = useT();
  const segments = useLiveStore((live) => live.segments);
  const { renames, startedAt } = useMeetingStore();
  // The meeting store is read whole, so other changes in it run this component too. The memo then
  // hands back the same turns, and builds them anew only when one of these four values changes.
  const turns = useMemo(
    () => buildTranscriptTurns(segments, { renames, startedAt, speaker: t('editor.meeting.speaker') }),
    [segments, renames, startedAt, t],
  );
  // 120 turns make three groups: 0 to 49, 50 to 99, and the 20 that are left. No turns make no
  // group.
  const groups = Array.from({ length: Math.ceil(turns.length / GROUP) }, (_, at) =>
    turns.slice(at * GROUP, (at + 1) * GROUP),
  );
  // Turns that are added at the end leave the groups before them at their index, so these keep
  // their rows on the page.
  return groups.map((group, index) => <TurnGroup key={index} turns={group} />);
}

/** The browser lays out those groups alone that can be seen: a key in the note would wait for thousands of rows. */
const GROUP = 50;

/**
 * Each group is a new array whenever Turns runs, so memo's usual comparison would draw them all.
 * This one looks into the turns: when turn 121 comes, the third group grows from 20 to 21 and is
 * drawn again, while the first two stay if their turns look the same.
 */
const TurnGroup = memo(
  function TurnGroup({ turns }: { readonly turns: readonly TranscriptTurn[] }) {
    // Taken from the hook and not from Turns, as the comparison below looks at nothing but the
    // turns and would miss a new `t`.
    const t = useT();
    return (
      <div className="qv-meeting-turn-group">
        {turns.map((turn, index) => (
          <LiveTurn key={index} turn={turn} t={t} />
        ))}
      </div>
    );
  },
  ({ turns }, { turns: next }) => turns.length === next.length && turns.every((turn, at) => looksAlike(turn, next[at])),
);

/**
 * A field that LiveTurn begins to show must also join SHOWN, or a change in it alone leaves the
 * old row standing.
 */
function looksAlike(turn: TranscriptTurn, next: TranscriptTurn | undefined): boolean {
  return SHOWN.every((field) => turn[field] === next?.[field]);
}

/**
 * The row has no memo of its own: one changed turn runs all rows of its group, at most 50.
 */
function LiveTurn({ turn, t }: { readonly turn: TranscriptTurn; readonly t: Translate }) {
  const { speakerId, ord, name, time, audioSource, sourceText, translationText, translationStatus: status } = turn;
  // This matters only until there is a translation. Once its text is there, it stands above the
  // original whatever the status says.
  const isPending = status === 'translating' || status === 'delayed';
  return (
    <div className="qv-meeting-turn">
      <div className="qv-meeting-speaker">
        {audioSource && <HeardBy source={audioSource} />}
        {name && (
          <span className="qv-turn-name" data-spk={speakerColorIndex(speakerId, ord)}>
            {name}
          </span>
        )}
        <span>{time}</span>
      </div>
      {translationText ? (
        <div data-bilingual="true">
          <div dir="auto">{translationText}</div>
          <div className="qv-meeting-original" dir="auto" role="group" aria-label={t('editor.transcript.original')}>
            {sourceText}
          </div>
        </div>
      ) : (
        <div dir="auto">
          {sourceText}
          {isPending && (
            <span className="qv-meeting-pending">
              {t(status === 'translating' ? 'editor.meeting.translating' : 'editor.meeting.translationDelayedShort')}
            </span>
          )}
        </div>
      )}
    </div>
  );
}

function HeardBy({ source }: { readonly source: AudioChannel }) {
  const t = useT();
  const heardBy = t(source === 'mic' ? 'editor.meeting.sourceMic' : 'editor.meeting.sourceSystem');
  return (
    <span role="img" data-source={source} aria-label={heardBy} title={heardBy}>
      <Icon name={source === 'mic' ? 'mic' : 'volume_up'} />
    </span>
  );
}

/** All of a turn that its row shows. Each new segment makes new turns of all. */
const SHOWN = [
  'speakerId',
  'ord',
  'name',
  'time',
  'audioSource',
  'sourceText',
  'translationText',
  'translationStatus',
] as const satisfies (keyof TranscriptTurn)[];

function Reconnecting() {
  const t = useT();
  const isClosing = useMeetingStore(meetingIsClosing);
  // The selector answers with a key or null, so a longer open word doesn't draw the notice again;
  // only another key does.
  const key = useLiveStore((live) => reconnectingKey(live, isClosing));
  return (
    key && (
      <p className="qv-meeting-reconnecting" data-testid="meeting-reconnecting">
        {t(key)}
      </p>
    )
  );
}

/** Null while text comes. `isClosing`: what the line didn't bring is made now, and nothing is recorded any more. */
function reconnectingKey({ status, recoveringGaps, textDeferred }: LiveState, isClosing = false): TextKey | null {
  // Asked before the status, so that the notice also stands while gaps are filled on a line that
  // is connected again.
  if (recoveringGaps) return 'liveOffline.recovering';
  if (status !== 'reconnecting') return null;
  // Comes before `textDeferred`, which no longer counts once the meeting is closing.
  if (isClosing) return 'liveOffline.recovering';
  return textDeferred ? 'liveOffline.deferred' : 'liveOffline.reconnecting';
}

/** The words that aren't said to their end yet, each side in a row of its own. */
function Listening() {
  // The selector makes a new array each time, and useShallow compares what is in it: the list is
  // drawn again when a channel comes or goes, not when its words grow. `isClosing` can be left
  // out, since it changes which key is given but never whether there is one.
  const channels = useLiveStore(
    useShallow((live) => (reconnectingKey(live) ? [] : live.interims.map(({ channel }) => channel))),
  );
  // The channel is the key, so one side keeps its row when the other falls silent. Words without a
  // channel share the key "all".
  return channels.map((channel) => <OpenWords key={channel ?? 'all'} channel={channel} />);
}

function OpenWords({ channel }: { readonly channel: number | undefined }) {
  const t = useT();
  // The function stays the same one as long as the channel does. It makes one space of each run of
  // white space, so "so  we\ngo" becomes "so we go", and gives an empty text once the channel has
  // no open words.
  const textOf = useCallback(
    ({ interims }: LiveState) => interims.find((one) => one.channel === channel)?.text.replace(/\s+/g, ' ') ?? '',
    [channel],
  );
  // The words don't pass through JSX: the hook gets the selector, and its ref goes to the div
  // below, which is drawn without children.
  const words = useWrittenText(textOf);
  // Channel 0 is shown as the microphone and every other number as the system's sound. Without a
  // channel there is no icon.
  return (
    <div className="qv-meeting-turn qv-meeting-listening">
      <div className="qv-meeting-speaker">
        {channel !== undefined && <HeardBy source={channel === 0 ? 'mic' : 'system'} />}
        {t('editor.meeting.listening')}
      </div>
      <div ref={words} dir="auto" />
    </div>
  );
}
