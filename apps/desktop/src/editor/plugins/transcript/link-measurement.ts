/**
 * Measures whether the text of a transcript still follows its recording: at most two fifths of the words that were delivered
 * may be missing, in order. All of it stops between short steps, because such a text may have 50,000 words.
 */
import type { Fragment } from '@milkdown/kit/prose/model';
import { collectWords, linkDistance } from '@/domain/text-compare/link-distance';
import type { Resumable } from '@/domain/resumable';
import { textOrNull } from '@/domain/unknown-value';
import type { NoteNode } from '@/text/note-schema/note-types';

export type TranscriptSection = NoteNode<'transcription_block'>;

/** What is known of the link of one section. */
export interface SectionLink {
  readonly node: TranscriptSection;
  /** The last verdict; undefined before the first one. */
  readonly within: boolean | undefined;
  /** The latest text that was still linked, as far as one is known. */
  readonly linkedContent: Fragment | null;
  /** Whether the person's own edit made the text what it is. */
  readonly edited: boolean;
  /** The text as it is now has no verdict yet. */
  readonly pending: boolean;
  /** What the section has held since it waits for a verdict, the newest first. */
  readonly seen?: SeenContent;
  /** The words of the baseline, once they have been collected. */
  readonly baseWords?: readonly string[];
}

interface SeenContent {
  readonly content: Fragment;
  readonly older?: SeenContent;
}

export type LinkMeasurement = Pick<SectionLink, 'node' | 'linkedContent'> & {
  readonly within: boolean;
  readonly baseWords: readonly string[];
};

/** `previous` tells what was known of the same section. */
export function* measureTranscriptLink(
  node: TranscriptSection,
  previous: SectionLink | undefined,
): Resumable<LinkMeasurement> {
  const baseWords = previous?.baseWords ?? (yield* baselineWords(node));
  const within = yield* isWithinLinkRule(baseWords, node.content);
  const linkedContent = within ? node.content : yield* latestLinkedContent(node, previous, baseWords);
  return { node, within, linkedContent, baseWords };
}

export function baselineOf({ attrs }: TranscriptSection): string {
  return textOrNull(attrs.baseline) ?? '';
}

/** Whether both are the same section with the same text. */
export function isSameText(a: TranscriptSection, b: TranscriptSection): boolean {
  return a.content === b.content && baselineOf(a) === baselineOf(b);
}

function* baselineWords(node: TranscriptSection): Resumable<string[]> {
  const words: string[] = [];
  yield* collectWords(baselineOf(node), words);
  return words;
}

const LINK_RULE_MAX_MISSING_SHARE = 0.4;

function* isWithinLinkRule(baseWords: readonly string[], { content }: Fragment): Resumable<boolean> {
  const words: string[] = [];
  for (const block of content) yield* collectWords(block.textBetween(0, block.content.size, ' ', ' '), words);
  const limit = Math.floor(LINK_RULE_MAX_MISSING_SHARE * baseWords.length);
  return (yield* linkDistance(baseWords, words, limit)) <= limit;
}

/** Searches what the section held while it waited, as if the text had left the recording only once. */
function* latestLinkedContent(
  node: TranscriptSection,
  previous: SectionLink | undefined,
  baseWords: readonly string[],
): Resumable<Fragment | null> {
  const versions: Fragment[] = [];
  const isCrossed = previous?.within === false;
  for (let seen = isCrossed ? undefined : previous?.seen; seen; seen = seen.older) {
    if (seen.content !== node.content) versions.push(seen.content);
  }
  let linked = versions.length;
  for (let newer = -1; linked - newer > 1;) {
    const middle = Math.floor((newer + linked) / 2);
    const version = versions[middle];
    if (version && (yield* isWithinLinkRule(baseWords, version))) linked = middle;
    else newer = middle;
  }
  return versions[linked] ?? previous?.linkedContent ?? null;
}
