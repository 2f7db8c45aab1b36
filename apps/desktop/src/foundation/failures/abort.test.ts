/*
 * Checks how cancellations are recognised, how waiting ends with a signal, and how the part of an
 * answer that came before a failure travels with the error.
 */
import { expect, test } from 'vitest';
import { isAbortError, raceAbort, throwIfAborted } from './abort';
import { KeptPartialAnswerError, PartialAnswerError, keepPartialAnswer, withPartialAnswer } from './partial-answer';

test('a cancellation is known in each of its forms', () => {
  // The last two match only the wider pattern of `isAbortError`; `isCancellation` wants a telling
  // name or a message that says nothing else.
  const yes = [
    AbortSignal.abort().reason,
    { name: 'CanceledError' },
    'canceled',
    new Error(' aborted '),
    new Error('Cancelled by user.'),
    new Error('AbortError: stream closed'),
    new Error('The operation was aborted.'),
  ];
  // The first message merely contains the word, and a `TimeoutError` is a failure of its own, not
  // a cancellation.
  const no = [new Error('Request cancelled by the server'), {}, undefined, new DOMException('late', 'TimeoutError')];
  expect(yes.map(isAbortError)).toEqual(yes.map(() => true));
  expect(no.map(isAbortError)).toEqual(no.map(() => false));
});

test('a signal ends the waiting, before or during it', async () => {
  const controller = new AbortController();
  const never = new Promise<never>(() => undefined);
  // Starts waiting before the abort, so it is the listener that rejects it later.
  const race = raceAbort(never, controller.signal);
  await expect(raceAbort(Promise.resolve(7), controller.signal)).resolves.toBe(7);
  controller.abort();
  await expect(race).rejects.toMatchObject({ name: 'AbortError', message: 'Aborted' });
  // The work is already resolved, yet the abort wins: an aborted signal rejects at once, before
  // the callbacks of the promise can run.
  await expect(raceAbort(Promise.resolve(7), controller.signal)).rejects.toMatchObject({ name: 'AbortError' });
  expect(() => throwIfAborted(controller.signal)).toThrow('Aborted');
});

test('a partial answer travels once, and can be kept', () => {
  const failure = new TypeError('The stream broke');
  const partial = withPartialAnswer(failure, 'The first half');
  expect(partial).toMatchObject({ name: 'TypeError', message: 'The stream broke', partial: 'The first half' });
  // An error that already carries a partial answer comes back as the same object, and the later
  // text is not added.
  expect(withPartialAnswer(partial, 'more')).toBe(partial);
  expect((partial as Error).stack).toContain('(14 chars) carried from here');

  const kept = keepPartialAnswer(partial, 'The first half.');
  expect(kept).toBeInstanceOf(KeptPartialAnswerError);
  // The cause is the original failure, not the error that carried the partial answer.
  expect(kept).toMatchObject({ keptAnswer: true, cause: failure });
  expect(kept).toBeInstanceOf(PartialAnswerError);
  // Text of nothing but white space is no partial answer, so no wrapper is made.
  expect([withPartialAnswer(failure, ' '), keepPartialAnswer(failure, '\n')]).toEqual([failure, failure]);
});
