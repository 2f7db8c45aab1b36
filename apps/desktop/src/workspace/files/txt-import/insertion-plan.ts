/** Decides how a text comes into a note: as it is, in parts that somebody could make notes of, or as a file beside the note. */
import { utf8Bytes } from '@quenvarlis/api-client';
import { translateNow } from '@/workspace/translate';
import { TXT_NOTE_MAX_BYTES, TxtImportError } from './artifact';

export interface TxtInsertionPlan {
  readonly mode: 'inline' | 'split' | 'compact';
  readonly noteText: string;
  readonly parts: readonly string[];
  /** For people. */
  readonly warning: string | null;
}

export function planTxtInsertion(text: string, attachmentHtml: string): TxtInsertionPlan {
  const budget = TXT_NOTE_MAX_BYTES - utf8Bytes(attachmentHtml) - 2;
  if (budget <= 0) throw new TxtImportError('TXT_NOTE_TOO_LARGE', 'txtImport.referenceTooLarge');
  if (utf8Bytes(text) <= budget) return { mode: 'inline', noteText: text, parts: [text], warning: null };
  const parts = splitTextByBytes(text, budget);
  if (parts.length < 2 || parts.some((part) => utf8Bytes(part) > budget)) return compactPlan();
  const reason = translateNow('txtImport.wouldSplit', { count: parts.length });
  return { mode: 'split', noteText: '', parts, warning: `${reason} ${translateNow('txtImport.compactInserted')}` };
}

export function compactPlan(): TxtInsertionPlan {
  const warning = `${translateNow('txtImport.cannotSplit')} ${translateNow('txtImport.compactInserted')}`;
  return { mode: 'compact', noteText: '', parts: [], warning };
}

/** Cuts between paragraphs where that leaves parts of a fair size, else between lines, and never in a letter. */
export function splitTextByBytes(text: string, budget: number): string[] {
  if (budget <= 0) return [];
  const parts: string[] = [];
  let rest = text;
  while (utf8Bytes(rest) > budget) {
    const candidate = firstBytes(rest, budget);
    if (candidate === '') return [...parts, rest];
    const part = candidate.slice(0, cutIn(candidate));
    parts.push(part);
    rest = rest.slice(part.length);
  }
  return rest === '' ? parts : [...parts, rest];
}

function firstBytes(text: string, budget: number): string {
  const { read } = new TextEncoder().encodeInto(text, new Uint8Array(budget));
  return text.slice(0, read);
}

function cutIn(candidate: string): number {
  const least = candidate.length * 0.4;
  const paragraph = candidate.lastIndexOf('\n\n');
  if (paragraph >= least) return paragraph + 2;
  const line = candidate.lastIndexOf('\n');
  return line >= least ? line + 1 : candidate.length;
}
