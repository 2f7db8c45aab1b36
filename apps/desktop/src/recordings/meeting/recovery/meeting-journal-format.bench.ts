/*
 * Measures how long it takes to read back the journal of a long meeting. The journal is built
 * once, before the measuring, from ever longer snapshots given to `followSnapshots`.
 */
import { bench } from 'vitest';
import { followSnapshots, parseMeetingJournal } from './meeting-journal-format';

/** Somebody says a sentence every four seconds, and it is written down in five steps. */
function journalOf(hours: number): string {
  const linesFor = followSnapshots();
  const lines: string[] = [];
  const segments: { readonly id: string; readonly text: string }[] = [];
  const rest = { targetDocumentId: 'note', title: 'Plan', startedAt: 0, renames: {}, source: 'mic' } as const;
  // 900 sentences an hour: four hours give 3600 sentences and, with five steps each, 18,000
  // snapshots.
  for (let at = 0; at < hours * 900; at += 1) {
    for (let words = 1; words <= 5; words += 1) {
      const interims = [{ text: 'and so we went on '.repeat(words), createdAt: '' }];
      lines.push(...linesFor({ ...rest, recoverySessions: [], segments: [...segments], interims }, at));
    }
    segments.push({ id: `s${at}`, text: 'and so we went on '.repeat(5) });
  }
  return lines.join('\n');
}

const journal = journalOf(4);

bench('read the journal of four hours', () => void parseMeetingJournal(journal));
