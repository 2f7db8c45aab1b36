import { openNote } from '@dev/testing/editor';
import { expect, test } from 'vitest';
import { draftSaverOf } from '@/recordings/inline-processing/draft-savers';
import { insertProcessingBlock } from '@/recordings/inline-processing/placement';
import { linkTranscriptionRunnerFor } from '@/recordings/transcription/links/link-runners';
import { takeTranscripts } from './into-editor';

const note = { kind: 'note', id: 'n' } as const;

test('while somebody writes, a text comes once and where its block stood, and no letter is lost', async () => {
  const { view, select, type, text, close } = await openNote('One\n\nTwo');
  const end = takeTranscripts(note, view, async () => {});
  select('One', 'after');
  const block = { processId: 'p', ownerId: note.id, kind: 'transcribe', label: 'Talk.wav' } as const;
  insertProcessingBlock(view, view.state.selection.head, block);
  select('Two', 'after');

  const deliver = () => draftSaverOf(note)?.({ label: 'Talk', blockId: 'tx-1', text: 'zero one', turns: [] }, 'p');
  await Promise.all([type(', three and four'), deliver()]);
  // The window closed before the job knew.
  await deliver();
  const kept = text().replace(/<section[^>]*>/g, '<section>');
  expect(kept).toMatch(/^One\s+<section>\s+zero one\s+<\/section>\s[^]*Two, three and four\s*$/);
  expect(kept.match(/zero/g)).toHaveLength(1);

  const runner = linkTranscriptionRunnerFor(view);
  await expect(runner?.run('https://zoom.us/j/12345678901', { diarization: false })).rejects.toThrow('Zoom');
  end();
  expect([draftSaverOf(note), linkTranscriptionRunnerFor(view)]).toEqual([undefined, null]);
  close();
});
