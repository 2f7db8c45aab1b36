/**
 * A transcript in a note: a section that holds speaker turns and whatever else the person writes there. What the
 * attributes mean is decided where transcripts are made.
 */
import { $nodeSchema } from '@milkdown/kit/utils';
import { parseTranscriptionProvenance } from '@/domain/sound/transcription-provenance';
import { isNode } from '@/text/note-schema/note-types';
import { parseMeetingAudioMetadata } from '@/text/transcript/meeting-audio';
import {
  coverSource,
  htmlValueOf,
  oneLine,
  type SyntaxNode,
  syntaxTransform,
  textOf,
} from '../markdown/syntax/syntax-tree';
import { readTag } from '../markdown/syntax/tag-pairs';
import { flag, number, optionalNumber, optionalText, record, text, writtenAlways } from './stored-attributes';
import { elementBlock, isOfKind, type StoredBlock } from './stored-block';

const SECTION = { tag: 'section', className: 'qv-transcription-block', kind: 'transcription' };

export const transcriptionBlock = elementBlock('transcription_block', {
  ...SECTION,
  record: 'qvTranscriptionBlock',
  attributes: {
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
  },
  content: 'block+',
  mendContent: (blocks, attrs) => (attrs['baseline'] === '' ? dropSpilledAttributeText(blocks) : blocks),
});

/** Times are seconds from the start of the recording. */
export const transcriptTurn = elementBlock('transcript_turn', {
  tag: 'div',
  className: 'qv-turn',
  kind: 'turn',
  record: 'qvTurnBlock',
  attributes: {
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
  },
  content: 'paragraph block*',
});

/** Older transcripts wrapped their turns once more. The wrapper is known from pasted HTML alone and never stored. */
export const transcriptionBody: StoredBlock = {
  schema: $nodeSchema('transcription_body', () => ({
    content: 'block+',
    group: 'block',
    defining: true,
    parseDOM: [{ tag: 'div.qv-transcription-body' }],
    toDOM: () => ['div', { class: 'qv-transcription-body' }, 0],
    parseMarkdown: { match: () => false, runner: () => {} },
    toMarkdown: {
      match: (node) => isNode(node, 'transcription_body'),
      runner: (state, node) => void state.next(node.content),
    },
  })),
};

// Transcripts of older writers, whose attributes held empty lines

/** The parser ends HTML at an empty line, so such a tag arrives in pieces. Here it is one again. */
export const joinSplitSections = syntaxTransform('qvSplitSections', (tree, source) => {
  if (tree.children) tree.children = withWholeSections(tree.children, source);
});

function withWholeSections(blocks: readonly SyntaxNode[], source: string): SyntaxNode[] {
  const joined: SyntaxNode[] = [];
  for (let index = 0; index < blocks.length; index += 1) {
    const node = blocks[index];
    if (!node) continue;
    const tag = splitSectionTag(node, source);
    const end = (node.position?.start.offset ?? 0) + tag.length;
    let last = index;
    while (tag && (blocks[last + 1]?.position?.start.offset ?? end) < end) last += 1;

    const lastPiece = blocks[last];
    const lastEnd = lastPiece?.position?.end.offset ?? 0;
    if (!tag || !lastPiece || lastEnd < end || source.slice(end, lastEnd).trim() !== '') {
      joined.push(node);
      continue;
    }
    const value = tag.replace(/"[^"]*"/g, (quoted) => quoted.replace(/\r/g, '&#13;').replace(/\n/g, '&#10;'));
    const whole: SyntaxNode = { type: 'paragraph', children: [{ type: 'html', value }] };
    coverSource([whole], node, lastPiece);
    joined.push(whole);
    index = last;
  }
  return joined;
}

/** No "<" stands in an attribute, so a tag that never ends is searched no further than the next one. */
const SECTION_TAG = /\s*<section\b(?:[^"<>]*"[^"<]*")*[^"<>]*>/iy;

/** The whole text of a transcript's opening tag of which the node holds only the beginning, or nothing. */
function splitSectionTag(node: SyntaxNode, source: string): string {
  const html = htmlValueOf(node);
  if (!html || !/^\s*<section\b/i.test(html) || readTag(html)) return '';
  SECTION_TAG.lastIndex = node.position?.start.offset ?? source.length;
  const written = SECTION_TAG.exec(source)?.[0] ?? '';
  const tag = readTag(written);
  return tag && isOfKind(tag, SECTION) ? written : '';
}

/** Removes the end of an attribute that older versions left as paragraphs before the turns, if the turns repeat it. */
function dropSpilledAttributeText(blocks: SyntaxNode[]): SyntaxNode[] {
  const firstOther = blocks.findIndex(({ type }) => type !== 'paragraph');
  const leading = blocks.slice(0, firstOther < 0 ? blocks.length : firstOther).map(textInside);
  const last = leading.findIndex((text) => text.endsWith('">'));
  if (last < 0) return blocks;

  const spilled = leading.slice(0, last + 1).map((text, index) => (index === last ? text.slice(0, -2).trim() : text));
  const rest = blocks.slice(last + 1);
  const inOrder = (texts: readonly string[]) => `\n${texts.join('\n')}\n`;
  const isRepeated = !spilled.includes('') && inOrder(rest.map(textInside)).includes(inOrder(spilled));
  return isRepeated ? rest : blocks;
}

function textInside(node: SyntaxNode): string {
  return oneLine(node.children ? node.children.map(textInside).join(' ') : textOf(node));
}
