/**
 * A meeting in which two people say a number each second, the lower eight one of them, the others the other. The host has recorded it;
 * its live text lacks a stretch, and knows nobody's name.
 */
import { NUMBER_WORDS } from '@dev/sound/numbers';
import spoken from '@dev/sound/numbers.wav?url';
import { wavOf } from '@dev/sound/wav';
import { formatMsClock } from '@/domain/durations';
import { meetingProvenance } from '@/domain/sound/transcription-provenance';
import type { DesktopBridge } from '@/foundation/host/desktop-bridge';
import type { MeetingAudioMetadata } from '@/text/transcript/meeting-audio';
import { buildTranscriptSectionHtml } from '@/text/transcript/section-markdown';
import { type GivenTurn, transcriptBaseline } from '@/text/transcript/turns';

const RATE = 16_000;
const HEAD_BYTES = 44;
const ROUND_SECONDS = NUMBER_WORDS.length;

/** A round takes 16 seconds. */
export async function numbersSound(rounds: number): Promise<Uint8Array<ArrayBuffer>> {
  const round = new Int16Array((await (await fetch(spoken)).arrayBuffer()).slice(HEAD_BYTES));
  const samples = new Int16Array(rounds * ROUND_SECONDS * RATE);
  for (let at = 0; at < samples.length; at += ROUND_SECONDS * RATE) samples.set(round, at);
  return wavOf([samples], RATE);
}

/** Gives the id of the recorded session. */
export async function recordNumbersMeeting(host: DesktopBridge, rounds: number): Promise<string> {
  const sessionId = crypto.randomUUID();
  await host.streamDictationChunk?.({ sessionId, mimeType: 'audio/wav', bytes: await numbersSound(rounds) });
  return sessionId;
}

/** What is said in these seconds. */
export function numbersSaid(from: number, to: number): string {
  const seconds = Array.from({ length: to - from }, (_, index) => from + index);
  return seconds.map((second) => NUMBER_WORDS[second % ROUND_SECONDS]).join(' ');
}

interface MeetingText extends Partial<Omit<MeetingAudioMetadata, 'sessions'>> {
  readonly sessionId: string;
  readonly blockId: string;
  /** In seconds: what one turn after the other says. */
  readonly turns: readonly (readonly [from: number, to: number])[];
}

const STARTED_AT = Date.UTC(2027, 0, 2, 9);

/** A gap in the session, which is as long as the meeting. */
export function gapBetween(sessionId: string, fileStartMs: number, fileEndMs: number) {
  return { sessionId, fileStartMs, fileEndMs, timelineStartMs: fileStartMs, startedAt: STARTED_AT + fileStartMs };
}

/** As it stands in the text of a note. */
export function numbersMeetingText({ sessionId, blockId, turns, ...audio }: MeetingText): string {
  const spokenTurns = turns.map(([from, to]): GivenTurn => ({
    speakerId: 'sys0',
    name: 'Speaker 1',
    ord: 1,
    audioSource: 'system',
    turnId: `${blockId}-${from}`,
    text: numbersSaid(from, to),
    start: from,
    end: to,
    time: formatMsClock(from * 1000),
  }));
  const section = buildTranscriptSectionHtml({
    label: 'Numbers',
    source: 'system',
    blockId,
    turns: spokenTurns,
    provenance: meetingProvenance({
      capturedAt: new Date(STARTED_AT).toISOString(),
      channel: 'microphone_and_system',
      mode: 'virtual',
    }),
    meetingAudio: { sessions: [sessionId], ...audio },
  });
  return section.replace('<section ', `<section data-baseline="${transcriptBaseline(spokenTurns)}" `);
}
