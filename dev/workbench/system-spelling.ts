/**
 * The system's spellchecker as the pretended host sees it. It knows a few misspelled words, and tells of one that is clicked
 * a moment after the page heard of the click.
 */
import type { RecordingHost } from '../host/recording-host';

const MISSPELLED = new Map([
  ['teh', ['the', 'tea']],
  ['recieve', ['receive', 'relieve']],
  ['wrod', ['word', 'rod']],
]);

const DELAY_MS = 20;

export function answerForSpelling({ answers, report }: RecordingHost): void {
  const learnt = new Set<string>();
  answers.set('addWordToDictionary', (word: string) => void learnt.add(word));
  const tell = ({ clientX, clientY }: MouseEvent) => {
    const word = wordAt(clientX, clientY);
    const suggestions = learnt.has(word) ? undefined : MISSPELLED.get(word);
    const context = suggestions ? { word, suggestions } : { word: '', suggestions: [] };
    setTimeout(() => report('onSpellcheckContext', context), DELAY_MS);
  };
  window.addEventListener('contextmenu', tell, true);
}

function wordAt(x: number, y: number): string {
  const { offsetNode: node, offset = 0 } = document.caretPositionFromPoint(x, y) ?? {};
  const text = node instanceof HTMLInputElement ? node.value : (node?.textContent ?? '');
  const words = Array.from(text.matchAll(/\p{L}+/gu));
  return words.find(({ 0: word, index }) => index <= offset && offset <= index + word.length)?.[0] ?? '';
}
