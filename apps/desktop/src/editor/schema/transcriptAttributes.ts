/**
 * What a transcript and its turns know of themselves: each attribute, its default, and how HTML says it. The stored note
 * and the editor's own HTML say it alike, so the schema reads and writes both with these tables. What the attributes mean
 * is decided where transcripts are made.
 */
import type { AttributeSpec, Attrs } from '@milkdown/kit/prose/model';
import { parseTranscriptionProvenance } from '@/domain/transcription-provenance';
import { parseMeetingAudioMetadata } from '@/text/transcript/meeting-audio';

interface StoredAttribute {
  /** The name in HTML. */
  readonly stored: string;
  readonly fallback: unknown;
  /** Reads what the attribute holds; an absent one is read as empty. */
  read(text: string): unknown;
  /** Null leaves the attribute out. */
  write(value: unknown): string | null;
}

export type StoredAttributes = Readonly<Record<string, StoredAttribute>>;

/** In the order in which they are written. */
export const SECTION_ATTRIBUTES: StoredAttributes = {
  source: text('data-source', 'audio'),
  blockId: optionalText('data-block-id'),
  label: optionalText('data-label'),
  provenance: record('data-provenance', parseTranscriptionProvenance),
  baseline: optionalText('data-baseline', ''),
  linked: flag('data-linked', true),
  unlinkedManual: flag('data-unlinked-manual', false),
  audioDeleted: flag('data-audio-deleted', false),
  audioNoticeClosed: flag('data-audio-notice-closed', false),
  bilingual: flag('data-bilingual', false),
  originalsHidden: flag('data-originals-hidden', false),
  meetingAudio: record('data-meeting-audio', parseMeetingAudioMetadata),
};

/** Times are seconds from the start of the recording. */
export const TURN_ATTRIBUTES: StoredAttributes = {
  speakerId: text('data-speaker', '0'),
  audioSource: optionalText('data-audio-source'),
  speakerConfidence: optionalNumber('data-speaker-confidence'),
  name: text('data-name', ''),
  time: text('data-time', ''),
  ord: number('data-ord', 1),
  me: writtenAlways(flag('data-me', false)),
  start: number('data-start', 0),
  end: optionalNumber('data-end'),
  turnId: optionalText('data-turn-id'),
  sourceLanguage: optionalText('data-source-language'),
  targetLanguage: optionalText('data-target-language'),
  sourceRevision: number('data-source-revision', 1),
  translationEpoch: number('data-translation-epoch', 1),
  translationStatus: text('data-translation-status', 'not_requested'),
  bilingual: writtenAlways(flag('data-bilingual', false)),
};

export function attributeSpecs(attributes: StoredAttributes): Record<string, AttributeSpec> {
  return mapValues(attributes, ({ fallback }) => ({ default: fallback }));
}

/** `get` answers what HTML holds under a name. */
export function readStoredAttributes(
  attributes: StoredAttributes,
  get: (stored: string) => string | null | undefined,
): Attrs {
  return mapValues(attributes, ({ stored, read }) => read(get(stored) ?? ''));
}

export function writeStoredAttributes(attributes: StoredAttributes, values: Attrs): Record<string, string> {
  const written = Object.entries(attributes).map(([name, { stored, write }]) => [stored, write(values[name])]);
  return Object.fromEntries(written.filter(([, value]) => value !== null));
}

function mapValues<From, To>(record: Readonly<Record<string, From>>, change: (value: From) => To): Record<string, To> {
  return Object.fromEntries(Object.entries(record).map(([name, value]) => [name, change(value)]));
}

// Kinds of attributes

function text(stored: string, fallback: string): StoredAttribute {
  return { stored, fallback, read: (value) => value || fallback, write: String };
}

function optionalText(stored: string, fallback: string | null = null): StoredAttribute {
  return {
    stored,
    fallback,
    read: (value) => value || fallback,
    write: (value) => (typeof value === 'string' && value ? value : null),
  };
}

/** Zero counts as the default, too: an ordinal or a revision begins with one. */
function number(stored: string, fallback: number): StoredAttribute {
  return { stored, fallback, read: (value) => numberOf(value) || fallback, write: String };
}

function optionalNumber(stored: string): StoredAttribute {
  return {
    stored,
    fallback: null,
    read: numberOf,
    write: (value) => (typeof value === 'number' ? String(value) : null),
  };
}

function numberOf(value: string): number | null {
  const found = Number(value);
  return value.trim() !== '' && Number.isFinite(found) ? found : null;
}

/** Anything but the opposite word reads as the default, which isn't written. */
function flag(stored: string, fallback: boolean): StoredAttribute {
  const opposite = String(!fallback);
  return {
    stored,
    fallback,
    read: (value) => (value.toLowerCase() === opposite ? !fallback : fallback),
    write: (value) => (value === fallback ? null : opposite),
  };
}

function writtenAlways(attribute: StoredAttribute): StoredAttribute {
  return { ...attribute, write: String };
}

/** A record is stored as JSON text. One that doesn't pass its check counts as none. */
function record(stored: string, parse: (value: unknown) => object | null): StoredAttribute {
  return {
    stored,
    fallback: null,
    read: (value) => (value ? parse(value) : null),
    write: (value) => {
      const checked = parse(value);
      return checked && JSON.stringify(checked);
    },
  };
}
