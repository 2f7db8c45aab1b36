import { expect, test } from 'vitest';
import { rememberDocumentIdAlias } from '@/workspace/notes/document-id-alias';
import {
  beginAssistantTurn,
  clearContentOrigin,
  currentAssistantTurn,
  dropContentOrigin,
  holdContentOriginDuringDelivery,
  markContentOrigin,
  pendingContentOrigin,
  syncContentOriginWithBody,
} from './content-origin';

test('a mark rests while its text is out of the note, and stays while that is on its way in', () => {
  const mark = { aiTurnId: 'turn:1', bodyIncludes: 'peas' };
  markContentOrigin('n', mark);
  holdContentOriginDuringDelivery(mark, true);
  syncContentOriginWithBody('n', 'Beans');
  expect(pendingContentOrigin('n')).toBe(mark);
  holdContentOriginDuringDelivery(mark, false);
  syncContentOriginWithBody('n', 'Beans');
  expect(pendingContentOrigin('n')).toBeUndefined();
  syncContentOriginWithBody('n', 'Beans and peas');
  expect(pendingContentOrigin('n')).toBe(mark);

  // Text of the person's doesn't take it from the turn.
  markContentOrigin('n', { bodyIncludes: 'Beans' });
  clearContentOrigin('n', { ...mark });
  expect(pendingContentOrigin('n')).toBe(mark);
  rememberDocumentIdAlias('n', 'vault:n.md');
  expect([pendingContentOrigin('n'), pendingContentOrigin('vault:n.md')]).toEqual([undefined, mark]);
  dropContentOrigin('vault:n.md');
  expect(pendingContentOrigin('vault:n.md')).toBeUndefined();
});

test('each turn has an id of its own, and a session knows its last one', () => {
  const [first, second] = [beginAssistantTurn('chat'), beginAssistantTurn('chat')];
  expect([first, second]).toEqual([expect.stringMatching(/^turn:./), expect.not.stringContaining(first)]);
  expect([beginAssistantTurn(), currentAssistantTurn('chat'), currentAssistantTurn()]).toEqual([
    expect.any(String),
    second,
    undefined,
  ]);
});
