/** What a person chooses before a recording becomes text, and how many speakers can be expected in it. */

export interface TranscriptionOptions {
  /** "auto" finds out by itself. */
  readonly language: string;
  /** Tells the speakers apart. */
  readonly diarization: boolean;
  /** As typed, so it may be no possible number. */
  readonly expectedSpeakers?: number | null;
  /** Leaves out what was transcribed before. */
  readonly skipRepeats?: boolean;
}

export const MAX_EXPECTED_SPEAKERS = 20;

type SpeakerOptions = Pick<TranscriptionOptions, 'diarization' | 'expectedSpeakers'>;

/** The number to work with; nothing where it doesn't matter, or can't be right. */
export function expectedSpeakersOption({ diarization, expectedSpeakers }: SpeakerOptions): number | undefined {
  const count = expectedSpeakers ?? 0;
  const isPossible = Number.isInteger(count) && count >= 1 && count <= MAX_EXPECTED_SPEAKERS;
  return diarization && isPossible ? count : undefined;
}

/** Whether the person has typed a number that can't be right, and it matters. */
export function expectedSpeakersInvalid(options: SpeakerOptions): boolean {
  const { diarization, expectedSpeakers } = options;
  return diarization && expectedSpeakers != null && expectedSpeakersOption(options) === undefined;
}
