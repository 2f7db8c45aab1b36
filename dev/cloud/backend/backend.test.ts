/*
 * Runs the backend through its public client library against a cloud that is started anew for each
 * test, so accounts, data and clock never leak from one to the next. Plain HTTP clients make
 * single calls, and one reactive client keeps a query open to hear of changes. The last test goes
 * straight to the database, where a failing transaction can be provoked at will.
 */
import { ConvexHttpClient } from 'convex/browser';
import { ConvexReactClient } from 'convex/react';
import { makeFunctionReference } from 'convex/server';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { WebSocket } from 'ws';
import type { Cloud } from '../cloud';
import { startCloud } from '../server';

let cloud: Cloud;

beforeEach(async () => {
  cloud = await startCloud();
});
afterEach(() => cloud.close());

/** Node knows no names below "localhost". */
const address = () => cloud.url.replace('cloud.localhost', '127.0.0.1');
const query = (name: string) => makeFunctionReference<'query'>(name);
const mutation = (name: string) => makeFunctionReference<'mutation'>(name);

/**
 * Takes the existing account if there is one, so a second client for the same address finds the
 * same data. The token is fixed when the client is made and isn't renewed.
 */
async function clientOf(email: string): Promise<ConvexHttpClient> {
  const account = cloud.accounts.byEmail(email) ?? cloud.accounts.add(email);
  return new ConvexHttpClient(address(), { logger: false, auth: await cloud.accounts.issueToken(account) });
}

test('each account keeps its own, and nothing without a token that holds', async () => {
  const ana = await clientOf('ana@example.org');
  await ana.mutation(mutation('userPreferences:setGrammarCheck'), { grammarCheck: true });
  await ana.mutation(mutation('userPreferences:setAppSettings'), { appSettings: { hotkeyMode: 'hold' } });
  const again = await clientOf('ana@example.org');
  const kept = { grammarCheck: true, appSettings: { hotkeyMode: 'hold' }, updatedAt: expect.any(Number) };
  expect(await again.query(query('userPreferences:get'))).toMatchObject(kept);
  expect(await (await clientOf('ben@example.org')).query(query('userPreferences:get'))).toBeNull();

  const nobody = new ConvexHttpClient(address(), { logger: false });
  await expect(nobody.query(query('userPreferences:get'))).rejects.toThrow('Not authenticated');
  // Passes without a token, which shows that the refusal above comes from the function asking for
  // an account, not from the server.
  await nobody.mutation(mutation('signedOutCounts:report'), { counts: {} });
  // One minute more than the hour a token lasts by default, so the token that `ana` still holds
  // has expired.
  cloud.moveClock(61 * 60 * 1_000);
  await expect(ana.query(query('userPreferences:get'))).rejects.toThrow('Could not verify');
});

test('who watches a query hears of each change, after a cut line and another sign-in, too', async () => {
  const ana = await clientOf('ana@example.org');
  const live = new ConvexReactClient(address(), { logger: false, webSocketConstructor: WebSocket as never });
  const tokenOf = async (email: string) => {
    const account = cloud.accounts.byEmail(email) ?? cloud.accounts.add(email);
    // A function rather than a token, since the reactive client fetches a new one whenever it
    // needs it.
    return () => cloud.accounts.issueToken(account);
  };
  live.setAuth(await tokenOf('ana@example.org'));
  const watch = live.watchQuery(query('userPreferences:get'));
  // The subscription begins with `onUpdate`; without it `localQueryResult` would have nothing to
  // show. The callback can stay empty because `hears` polls.
  const stop = watch.onUpdate(() => undefined);
  const hears = (expected: unknown) => vi.waitFor(() => expect(watch.localQueryResult()).toEqual(expected), 10_000);
  const on = expect.objectContaining({ grammarCheck: true });

  // Null is the server's answer that nothing is kept yet, while undefined would mean that no
  // answer has come. Waiting for it makes sure the query is running before the first change.
  await hears(null);
  await ana.mutation(mutation('userPreferences:setGrammarCheck'), { grammarCheck: true });
  await hears(on);
  // Ordered before the change, so that the new value has to arrive in spite of the cut.
  cloud.order({ call: 'userPreferences:get', cutAfterBytes: 0 });
  await ana.mutation(mutation('userPreferences:setGrammarCheck'), { grammarCheck: false });
  await hears(expect.objectContaining({ grammarCheck: false }));
  // This account has stored nothing, so null proves that the watched result now belongs to the new
  // sign-in.
  live.setAuth(await tokenOf('ben@example.org'));
  await hears(null);
  stop();
  await live.close();
});

test('a function that is not there, or of another kind, fails as on the real backend', async () => {
  const ana = await clientOf('ana@example.org');
  await expect(ana.query(query('documents:laterOne'))).rejects.toThrow(
    "Could not find public function for 'documents:laterOne'",
  );
  await expect(ana.query(query('userPreferences:setAppSettings'))).rejects.toThrow('as query, but it is defined as');
});

test('a mutation that fails has written nothing', () => {
  const db = cloud.databaseOf(cloud.accounts.add('ana@example.org'));
  const notes = db.table<{ title: string }>('notes');
  const kept = notes.insert({ title: 'kept' });
  const failing = () =>
    db.transaction(() => {
      notes.patch(kept._id, { title: 'changed' });
      notes.insert({ title: 'new' });
      throw new Error('no');
    });
  expect(failing).toThrow('no');
  // One comparison covers both writes: the old title is back, and the inserted row is gone.
  expect(notes.all()).toEqual([kept]);
});
