/** Takes that brought no text, though nothing broke. */

export class NoSpeechDetectedError extends Error {
  override readonly name = 'NoSpeechDetectedError';

  constructor(
    /** There was something to hear, but nobody spoke. */
    readonly heardSound: boolean,
    readonly levelDbfs: number | null,
  ) {
    super('No speech detected in the recording.');
  }
}

export class EmptyTranscriptionError extends Error {
  override readonly name = 'EmptyTranscriptionError';

  constructor() {
    super('The transcription came back empty.');
  }
}
