/**
 * Streams of sound that outlive their lines. Who comes back with the same session is told how much of the sound is here, and gets the
 * messages that were lost on the way. A stream ends with a pause, a stop, or when it was forgotten.
 */
import { createHash } from 'node:crypto';
import type { WebSocket } from 'ws';
import { parseRecord } from '../../../apps/desktop/src/domain/unknown-value';
import { channelsOf } from '../../sound/decode';
import type { LiveLine, StreamReport } from './live-line';
import { createScribe, type HeardText, type Scribe } from './scribe';

/**
 * Everything that has to survive a lost line. `line` is the one that is attached now, and is
 * replaced when the client comes back.
 */
interface Stream {
  readonly owner: string;
  readonly sessionId: string;
  readonly scribes: readonly Scribe[];
  readonly hash: ReturnType<typeof createHash>;
  readonly texts: string[];
  /** With their numbers, for who comes back. */
  readonly sent: { readonly seq: number }[];
  /**
   * Samples per channel, not in total; the client learns from it where to go on sending.
   */
  frames: number;
  /**
   * The value of `frames` at the last acknowledgement.
   */
  acknowledged: number;
  isOver: boolean;
  line?: LiveLine;
}

const RATE = 16_000;
const MOST_KEPT_MESSAGES = 1000;

export function createResumableStreams() {
  const streams: Stream[] = [];

  // Finds a stream to go on with: same session, same account, same number of channels, and not
  // over. Failing any of these, `serve` starts a new one, even under a session id that was used
  // before.
  const find = ({ account, query }: LiveLine): Stream | undefined => {
    const sessionId = query.get('session_id');
    const isSame = (stream: Stream) =>
      !stream.isOver && stream.owner === account.id && stream.scribes.length === channelCount(query);
    return streams.find((stream) => stream.sessionId === sessionId && isSame(stream));
  };

  return {
    serve(line: LiveLine): void {
      const { socket, query, account } = line;
      const known = find(line);
      const stream: Stream = known ?? {
        owner: account.id,
        sessionId: query.get('session_id') ?? '',
        scribes: Array.from({ length: channelCount(query) }, () => createScribe(RATE)),
        hash: createHash('sha256'),
        texts: [],
        sent: [],
        frames: 0,
        acknowledged: 0,
        isOver: false,
      };
      if (!known) streams.push(stream);
      // Cuts the former line before the new one takes its place; the other way round this would
      // cut the new one.
      stream.line?.socket.terminate();
      stream.line = line;
      // Comes before the replay, so the client knows first whether its stream goes on and from
      // which sample.
      line.send({ type: 'ready', resume: true, stream_resumed: !!known, received_samples: stream.frames });
      // Without the parameter this is 0, and as numbers begin at 1, everything that is kept is
      // sent again.
      const lastSeq = Number(query.get('resume_seq'));
      if (known) for (const message of stream.sent) if (message.seq > lastSeq) line.send(message);

      socket.on('message', (data, isBinary) => {
        // A replaced line may still deliver messages; its sound mustn't get into the stream a
        // second time.
        if (stream.line !== line || stream.isOver) return;
        if (!isBinary) return control(stream, (data as Buffer).toString());
        if (line.mayBeHeard()) hear(stream, data as Buffer);
      });
    },
    announceHandOver(socket: WebSocket, retryAfterMs: number): void {
      const stream = streams.find(({ line }) => line?.socket === socket);
      stream?.line?.send({ type: 'reconnect', retry_after_ms: retryAfterMs, received_samples: stream.frames });
    },
    // Streams are marked and not removed, so `reports` still tells of them while `find` passes
    // them over.
    forget: () => streams.forEach((stream) => (stream.isOver = true)),
    reports: (): readonly StreamReport[] =>
      streams.map(({ sessionId, frames, hash, texts }) => {
        // A digest ends a hash for good, so it is taken from a copy and the stream can go on.
        return { sessionId, frames, sha256: hash.copy().digest('hex'), texts };
      }),
  };
}

const channelCount = (query: URLSearchParams) => (query.get('channels') === '2' ? 2 : 1);

/**
 * Finishes each channel while the stream is still attached, so the last texts arrive before
 * "paused" or "stopped". After either one, coming back with this session starts a new stream.
 */
function control(stream: Stream, message: string): void {
  const { type } = parseRecord(message) ?? {};
  if (type !== 'pause' && type !== 'stop') return;
  stream.scribes.forEach((scribe, channel) => tell(stream, channel, scribe.finish()));
  stream.isOver = true;
  stream.line?.send({ type: type === 'pause' ? 'paused' : 'stopped' });
}

function hear(stream: Stream, block: Buffer): void {
  // Covers the raw bytes of all channels, as they arrived.
  stream.hash.update(block);
  const channels = channelsOf(block, stream.scribes.length);
  stream.frames += channels[0]?.length ?? 0;
  channels.forEach((samples, channel) => tell(stream, channel, stream.scribes[channel]?.hear(samples) ?? []));
  // Acknowledges after at least a second of new sound. With blocks of 6400 samples that is at
  // 19200, the first total past 16000, and next at 38400.
  if (stream.frames - stream.acknowledged < RATE) return;
  stream.acknowledged = stream.frames;
  stream.line?.send({ type: 'samples_ack', received_samples: stream.frames });
}

/**
 * Numbers each message, keeps it for a replay and sends it if there is a line.
 */
function tell(stream: Stream, index: number, texts: readonly HeardText[]): void {
  const channel = stream.scribes.length > 1 ? { channel: index } : {};
  const send = (message: object) => {
    // Counts on from the last one kept. Dropping old messages takes them from the front, so the
    // count never starts over.
    const numbered = { seq: (stream.sent.at(-1)?.seq ?? 0) + 1, ...message };
    stream.sent.push(numbered);
    if (stream.sent.length > MOST_KEPT_MESSAGES) stream.sent.shift();
    stream.line?.send(numbered);
  };
  for (const { number, text, isFinal, endsUtterance, startMs: start, endMs: end, speaker } of texts) {
    // Keeps the channels apart: with two of them, text 3 is turn 6 on the first and 7 on the
    // second. It stays the same while a text grows, so the client can replace what it shows.
    const turn_order = number * stream.scribes.length + index;
    const segment = { segment_id: `s${turn_order}`, text, start, end };
    const language = stream.line?.query.get('translate_to');
    // Half of the translations come with the text, half a moment later.
    const translated = { translated_text: `[${language}] ${text}`, translation_language: language };
    // Texts 0, 2, 4 bring their translation along; 1, 3, 5 first carry an empty one.
    const isAtOnce = number % 2 === 0;
    send({
      type: 'transcript',
      ...segment,
      ...channel,
      turn_order,
      is_final: isFinal,
      speech_final: isFinal,
      ...(isFinal && language && { ...translated, source_language: 'en', ...(!isAtOnce && { translated_text: '' }) }),
    });
    // A text that still grows ends here; only whole ones are reported and get a speaker.
    if (!isFinal) continue;
    stream.texts.push(text);
    // Who speaks is known afterwards alone.
    send({ type: 'speaker_revision', turn_order, ...channel, segments: [{ ...segment, speaker }] });
    if (language && !isAtOnce) {
      // `send` looks up the line when the time is over, so a translation reaches a client that
      // came back meanwhile, or waits among the kept messages.
      setTimeout(() => send({ type: 'transcript_translation', segment_id: segment.segment_id, ...translated }), 300);
    }
    if (endsUtterance) send({ type: 'utterance_end', ...channel });
  }
}
