/** The blocks that Markdown has no words for, and how a note's HTML becomes them. What none of them knows stays HTML. */
import { coverSource, htmlValueOf, type SyntaxNode, syntaxTransform, textOf } from '../markdown/syntax/syntax-tree';
import { holdsBlocks, replaceTagPairs } from '../markdown/syntax/tag-pairs';
import { attachmentBlock } from './attachment-block';
import { calloutBlock } from './callout-block';
import { htmlComment } from './html-comment';
import { meetingRecordingBlock } from './meeting-recording-block';
import { processingBlock } from './processing-block';
import type { StoredBlock } from './stored-block';
import { toggleBlock } from './toggle-block';
import { joinSplitSections, transcriptionBlock, transcriptionBody, transcriptTurn } from './transcription';

/** The first that knows a piece of HTML takes it. */
export const STORED_BLOCKS: readonly StoredBlock[] = [
  transcriptionBlock,
  transcriptionBody,
  transcriptTurn,
  calloutBlock,
  toggleBlock,
  attachmentBlock,
  processingBlock,
  meetingRecordingBlock,
  htmlComment,
];

export const storedBlockSchemas = STORED_BLOCKS.flatMap(({ schema }) => schema);

export const storedHtmlReader = [
  joinSplitSections,
  syntaxTransform('qvBlockHtml', (tree) => {
    tree.children = liftHtmlBlocks(tree.children ?? []);
  }),
].flat();

/**
 * Works from the inside out: the children of containers are lifted first and set in place, then
 * tag pairs among the siblings are replaced, then single pieces. The siblings themselves come back
 * as a new list.
 */
export function liftHtmlBlocks(siblings: readonly SyntaxNode[], blocks = STORED_BLOCKS): SyntaxNode[] {
  for (const node of siblings) {
    if (holdsBlocks(node)) node.children = liftHtmlBlocks(node.children, blocks);
  }
  const liftWhole = (node: SyntaxNode) => liftWholeBlock(node, blocks);
  const lifted = replaceTagPairs(siblings, (tag) => {
    const replace = firstAnswer(blocks, ({ readPair }) => readPair?.(tag));
    // What stands between two tags is lifted before the block gets it, so a record is built from
    // finished records and not from raw HTML.
    return replace && ((inner) => replace(inner.flatMap(liftWhole)));
  });
  return lifted.flatMap(liftWhole);
}

/** Blocks that are one piece of HTML, and comments in the midst of a paragraph, which they part. */
function liftWholeBlock(node: SyntaxNode, blocks: readonly StoredBlock[]): SyntaxNode[] {
  const read = (html: string) => firstAnswer(blocks, ({ readWhole }) => readWhole?.(html.trim()));
  const html = htmlValueOf(node);
  const block = html === null ? null : read(html);
  const records = block ? [block] : partAtComments(node, read);
  // Null means that nothing was recognized, and the same node goes back untouched.
  if (!records) return [node];
  coverSource(records, node, node);
  return records;
}

function firstAnswer<Answer>(
  blocks: readonly StoredBlock[],
  ask: (block: StoredBlock) => Answer | null | undefined,
): Answer | null {
  // The order of the list settles a tie: once a block has answered, later ones aren't asked.
  for (const block of blocks) {
    const answer = ask(block);
    if (answer) return answer;
  }
  return null;
}

function partAtComments(paragraph: SyntaxNode, read: (html: string) => SyntaxNode | null): SyntaxNode[] | null {
  if (paragraph.type !== 'paragraph') return null;
  const parts: SyntaxNode[] = [];
  let run: SyntaxNode[] = [];
  const closeRun = () => {
    // Cuts blanks and breaks off both ends: break, text, break gives slice(1, 2), the text alone.
    // With nothing visible both searches give -1, and slice(-1, 0) is empty, so no empty paragraph
    // arises beside a comment.
    const text = run.slice(run.findIndex(isVisible), run.findLastIndex(isVisible) + 1);
    if (text.length > 0) parts.push({ ...paragraph, children: text });
    run = [];
  };
  let isParted = false;
  for (const child of paragraph.children ?? []) {
    // The test for a comment comes first because read knows other blocks too, and those must not
    // part a paragraph. A comment that no block reads stays in the run.
    const comment = child.type === 'html' && textOf(child).startsWith('<!--') ? read(textOf(child)) : null;
    if (comment) {
      closeRun();
      parts.push(comment);
      isParted = true;
    } else {
      run.push(child);
    }
  }
  closeRun();
  // Without a comment the collected parts are thrown away, so an ordinary paragraph keeps the
  // blanks at its ends.
  return isParted ? parts : null;
}

function isVisible(node: SyntaxNode): boolean {
  // Nodes other than text and breaks count as visible, so an image alone keeps its paragraph.
  return node.type === 'text' ? textOf(node).trim() !== '' : node.type !== 'break';
}
