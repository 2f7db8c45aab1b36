/** The list of a live recording, without the store that it belongs to. */
import type { LiveSegmentSink, LiveStatus } from '@/recordings/live/live-segments';
import type { LiveSegment } from '@/text/transcript/turns';

export interface LiveList extends LiveSegmentSink {
  readonly setStatus: (status: LiveStatus) => void;
  /** What a reader sees. */
  readonly texts: () => readonly string[];
  /** What was told of the translation, with the reason where there was one. */
  readonly translation: readonly string[];
}

export function liveList(): LiveList {
  let segments: readonly LiveSegment[] = [];
  let status: LiveStatus = 'recording';
  const translation: string[] = [];
  return {
    getSegments: () => segments,
    getStatus: () => status,
    setStatus: (next) => void (status = next),
    appendSegment: (segment) => void (segments = [...segments, segment]),
    replaceSegments: (all) => void (segments = all),
    updateSegment(key, change) {
      segments = segments.map((segment) => ((segment.turn_id || segment.id) === key ? change(segment) : segment));
    },
    setTranslationStatus: (next, error) => void translation.push(error ? `${next}: ${error}` : next),
    onSegmentAppended: () => undefined,
    texts: () => segments.map(({ text }) => text),
    translation,
  };
}
