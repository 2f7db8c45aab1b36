/** Which files a person has had transcribed, and where the texts went, so that nobody does it twice by mistake. */
import { normalizeProcessEntityOrigin, type ProcessEntityOrigin } from '@/domain/processes/process-record';
import { fieldsOf, listOf } from '@/domain/unknown-value';
import { accountRecord } from '@/foundation/account/account-record';
import { logErrorOnly } from '@/foundation/failures/report-error';
import type { TranscriptSegment } from '@/text/transcript/turns';
import type { FileIdentity } from './file-identity';

export interface TranscribedFileRecord extends FileIdentity {
  /** The last time, in milliseconds since the epoch. */
  readonly at: number;
  /** How often. */
  readonly times: number;
  readonly place: ProcessEntityOrigin;
  /** The speakers were told apart. */
  readonly speakers: boolean;
  /** How many spoke. */
  readonly voices?: number;
}

const TRANSCRIBED_FILES_LIMIT = 2_000;

const record = accountRecord({
  key: 'quenvarlis.transcribedFiles',
  read: (stored): readonly TranscribedFileRecord[] => listOf(stored).flatMap(readTranscribedFile),
  onFailure: (step, failure) => logErrorOnly(`transcribedFiles.${step}`, failure),
});

/** The latest at the end. */
export const readTranscribedFiles = (): readonly TranscribedFileRecord[] => record.get();

export function findTranscribedFile(file: FileIdentity): TranscribedFileRecord | undefined {
  return readTranscribedFiles().findLast((known) => isSameFile(known, file));
}

interface HeardSpeakers {
  readonly speakers: boolean;
  readonly segments: readonly TranscriptSegment[];
}

export function rememberTranscribedFile(
  { name, size, sample }: FileIdentity,
  place: Partial<ProcessEntityOrigin>,
  { speakers, segments }: HeardSpeakers,
): void {
  const file = { name, size, ...(sample && { sample }) };
  const origin = normalizeProcessEntityOrigin(place);
  if (!origin) return;
  const voices = new Set(segments.map(({ speaker }) => speaker?.trim()).filter(Boolean)).size;
  const times = (findTranscribedFile(file)?.times ?? 0) + 1;
  const entry = { ...file, at: Date.now(), times, place: origin, speakers, ...(speakers && voices > 0 && { voices }) };
  const others = readTranscribedFiles().filter((known) => !isSameFile(known, file));
  record.set([...others, entry].slice(-TRANSCRIBED_FILES_LIMIT));
}

function isSameFile(one: FileIdentity, other: FileIdentity): boolean {
  if (one.sample && other.sample) return one.sample === other.sample;
  return one.name === other.name && one.size === other.size;
}

function readTranscribedFile(value: unknown): TranscribedFileRecord[] {
  const { name, size, at, times, sample, speakers, voices, place } = fieldsOf(value);
  const origin = normalizeProcessEntityOrigin(place);
  if (typeof name !== 'string' || !isFinite(size) || !isFinite(at) || !origin) return [];
  return [
    {
      name,
      size,
      at,
      times: isFinite(times) ? times : 1,
      place: origin,
      speakers: speakers === true,
      ...(typeof sample === 'string' && { sample }),
      ...(isFinite(voices) && { voices }),
    },
  ];
}

const isFinite = (value: unknown): value is number => Number.isFinite(value);
