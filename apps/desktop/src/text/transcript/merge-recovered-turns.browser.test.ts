/*
 * Checks that recovered turns get their place by time in a real section, and that its baseline and
 * audio record change with them. The sections are built with the production builder on the schema
 * of the note editor, then merged and read back through their children and attributes.
 */
import { noteMarkdown } from '@dev/testing/markdown';
import { expect, test } from 'vitest';
import { mergeRecoveredTurns } from './merge-recovered-turns';
import { buildTranscriptBlockNode } from './section-nodes';
import type { GivenTurn } from './turns';

const { parse } = await noteMarkdown();
const { schema } = parse('').type;

const turn = (start: number): GivenTurn => ({ text: `at ${start}`, start });
const GAP = { sessionId: 's', fileStartMs: 0, fileEndMs: 90_000, startedAt: 0 };

/**
 * The gap is there in each section, so even a call without turns gets a section and not null.
 */
function sectionOf(...turns: GivenTurn[]) {
  const meetingAudio = { sessions: ['s'], missingGaps: [GAP] };
  const section = buildTranscriptBlockNode(schema, { label: '', turns, meetingAudio });
  if (!section) throw new Error('There is no section.');
  return section;
}

test('new turns go before the first one that begins later, and empty lines go', () => {
  const before = sectionOf(turn(0), turn(60), turn(120));
  const empty = schema.node('paragraph');
  const section = before.copy(before.content.addToStart(empty).addToEnd(empty));
  const failed = [{ ...GAP, fileStartMs: 5 }];
  // The recovered turn at 60 has no id, so it isn't taken for the known one. It is not due before
  // the child at 60, only before the one at 120, and so comes second.
  const after = mergeRecoveredTurns(section, schema, { turns: [30, 60, 95, 130].map(turn), failed });
  expect(after.children.map(({ attrs }) => attrs['start'])).toEqual([0, 30, 60, 60, 95, 120, 130]);
  expect(after.attrs['meetingAudio']).toEqual({ sessions: ['s'], missingGaps: failed, retryFailed: true });
  // The section still says what its baseline says, so the baseline is made anew from the merged
  // turns, in their order.
  expect(after.attrs['baseline']).toBe('at 0 at 30 at 60 at 60 at 95 at 120 at 130');
  // Without new turns the children are kept as they are, empty lines included, and an empty list
  // of failures removes the gaps from the record.
  const nothingNew = mergeRecoveredTurns(section, schema, { turns: [], failed: [] });
  expect(nothingNew.content.eq(section.content)).toBe(true);
  expect(nothingNew.attrs['meetingAudio']).toEqual({ sessions: ['s'] });
});

test('what somebody wrote is not taken for what was heard', () => {
  const section = sectionOf(turn(0));
  const words = schema.node('paragraph', null, schema.text('mine'));
  const edited = section.copy(
    section.content.replaceChild(0, section.child(0).copy(section.child(0).content.addToEnd(words))),
  );
  // The section now says more than its baseline, so the new words are only added to the old
  // baseline, and "mine" stays out.
  const after = mergeRecoveredTurns(edited, schema, { turns: [turn(9)], failed: [] });
  expect(after.attrs['baseline']).toBe('at 0 at 9');
});

test('a section that has only gaps gets its first words', () => {
  const after = mergeRecoveredTurns(sectionOf(), schema, { turns: [turn(9)], failed: [] });
  expect(after.children.map(({ textContent }) => textContent)).toEqual(['at 9']);
});
