/** The names under which a transcript knows its speakers. */

/** An unnamed speaker in the language of the reader: "Hablante 2", as it may be stored, is "Speaker 2" in English. */
export function parseSpeakerOrdinalLabel(label: string, speakerWord: string): string {
  const ordinal = /^\s*(?:speaker|hablante)\s+([1-9]\d{0,2})\s*$/i.exec(label)?.[1];
  return ordinal ? `${speakerWord} ${ordinal}` : label;
}
