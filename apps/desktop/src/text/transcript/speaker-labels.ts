/**
 * The labels under which a transcript knows its speakers. Live recording labels a voice by the channel on which it was
 * heard; other labels come from whoever told the speakers apart, and are kept as they are.
 */

export type AudioChannel = 'mic' | 'system';

/** Whether it isn't decided yet who speaks. */
export function isPendingSpeaker(label: string): boolean {
  return /^\s*@@pending(?:\s*$|:)/.test(label);
}

/** The channel on which a speaker was heard, as far as the label tells. */
export function speakerChannel(label: string): AudioChannel | undefined {
  if (/^\s*(?:mic\d+|@@you|@@pending:mic)\s*$/.test(label)) return 'mic';
  return /^\s*(?:sys\d+|@@pending:system)\s*$/.test(label) ? 'system' : undefined;
}

/** Three colours repeat in the order in which the speakers appear. */
export function speakerColorIndex(label: string, ordinal: number | null | undefined): 'pending' | '1' | '2' | '3' {
  if (isPendingSpeaker(label)) return 'pending';
  const index = (Math.max(ordinal || 1, 1) - 1) % 3;
  return COLORS[index] ?? '1';
}

const COLORS = ['1', '2', '3'] as const;

/** An unnamed speaker in the language of the reader: "Hablante 2", as it may be stored, is "Speaker 2" in English. */
export function parseSpeakerOrdinalLabel(label: string, speakerWord: string): string {
  const ordinal = /^\s*(?:speaker|hablante)\s+([1-9]\d{0,2})\s*$/i.exec(label)?.[1];
  return ordinal ? `${speakerWord} ${ordinal}` : label;
}

/** The distinct speakers in the order in which they first speak. Who isn't decided yet isn't among them. */
export function speakerOrder(labels: readonly string[]): string[] {
  return [...new Set(labels)].filter((label) => !isPendingSpeaker(label));
}
