/** A grammar check that knows three rules, in place of the one that the cloud has. */
import type { EditorView } from '@milkdown/kit/prose/view';
import { wordsBetween } from '@/editor/document/words-in-place';
import { setGrammarPhase } from '@/editor/plugins/grammar/grammar-check';
import { changeGrammarMarks, type GrammarMark } from '@/editor/plugins/grammar/grammar-marks';

interface Rule extends Pick<GrammarMark, 'kind' | 'replace' | 'note'> {
  readonly pattern: RegExp;
}

const RULES: readonly Rule[] = [
  { pattern: /\balot\b/g, replace: 'a lot', kind: 'grammar', note: 'These are two words' },
  { pattern: /\b(\w+) \1\b/g, replace: '$1', kind: 'grammar', note: 'The same word twice' },
  { pattern: /\bvery unique\b/g, replace: 'unique', kind: 'style', note: 'There is only one of it' },
];

/** Leaves out words that the person wants as they are. */
export function checkGrammar(view: EditorView, ignored: ReadonlySet<string>): void {
  const marks: GrammarMark[] = [];
  view.state.doc.descendants((node, position) => {
    if (!node.isTextblock) return true;
    if (node.type.spec.code) return false;
    const start = position + 1;
    const text = wordsBetween(node, { from: 0, to: node.content.size });
    for (const { pattern, replace, kind, note } of RULES) {
      for (const { 0: find, index } of text.matchAll(pattern)) {
        if (ignored.has(find)) continue;
        const from = start + index;
        marks.push({
          id: `${from}`,
          from,
          to: from + find.length,
          find,
          replace: find.replace(pattern, replace),
          kind,
          note,
        });
      }
    }
    return false;
  });
  changeGrammarMarks(view, { kind: 'set', marks });
  setGrammarPhase('done', marks.length);
}
