/*
 * Tests the search from the spellings it asks for, over the score of a single text, up to whole
 * searches. The two tables call the functions of search-terms directly. The last two tests drive
 * searchWorkspace with endlessBackend, which never reports an end, so that only the limits on
 * pages and time can stop it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { scoreSearchMatch, searchQueryVariants, searchTerms } from './search-terms';
import { searchWorkspace } from './workspace-search';

// "+34 600-11" gives the words 600, 34 and 11, the longest first and equals as typed. Its digits
// without blanks, 3460011, join the first text.
test.each([
  ['canción', ['cancíon cáncion canción cancion']],
  ['Cancion', ['canción cancíon cáncion cancion']],
  ['de la', ['dé de', 'lá la']],
  [
    'the year of the pingüino rojo',
    ['pinguinó pinguíno pingúino pínguino pingüino pinguino', 'yeár yéar year', 'rojó rójo rojo'],
  ],
  ['+34 600-11', ['600 3460011', '34', '11']],
  ['¿?', ['¿?']],
])('for "%s" the backend is asked with every spelling', (query, variants) => {
  expect(searchQueryVariants(query)).toEqual(variants);
});

/** The query, a title, a body, and how they fit. */
test.each<[string, string, string, string?, number?]>([
  ['año', 'Ano', ''],
  ['cena familiar', 'Cena con amigos: menú familiar', '', 'all', 76],
  ['cena familiar', '', 'Familiar, la cena', 'all', 31],
  ['cena familiar', 'Cena familiar', '', 'phrase', 176],
  ['cena familiar', 'Cenas', '', 'partial', 9],
  ['cena familiar', 'Familias', 'cena', 'partial', 5.5],
  ['de la', 'De nada', ''],
  ['de la', 'Casa de la playa', '', 'phrase', 176],
  ['600 11-22', 'Ana', 'Tel. (60) 01122', 'phrase', 40],
])('"%s" in "%s" and "%s"', (query, title, body, match, score) => {
  // Rows without a match expect undefined. "Cenas" only begins with "cena", which gives (20 × 0.6
  // + 6 × 1) / 2 words = 9.
  expect(scoreSearchMatch(title, body, searchTerms(query))).toEqual(match && { match, score });
});

afterEach(() => vi.useRealTimers());

/** Holds more rows for every question than anybody reads. */
function endlessBackend(seconds = 0) {
  let rows = 0;
  const query = vi.fn(async (_name: string, args: object) => {
    if (seconds) await new Promise((resolve) => setTimeout(resolve, seconds * 1_000));
    const { target } = args as { target: string };
    const page = Array.from({ length: 10 }, () => ({ id: String(rows++), type: target, title: 'Plan', excerpt: '' }));
    return { page, isDone: false, continueCursor: String(rows) };
  });
  return { query, mutation: vi.fn() };
}

test('a search in a large workspace asks no more than 220 times, and says that it has not seen all', async () => {
  const backend = endlessBackend();
  const found = await searchWorkspace(backend, { query: 'casa planta jardín' });
  expect(found).toMatchObject({ results: [], scanLimitReached: true, notice: expect.stringMatching('is large') });
  // Three words make three requests a round, and six rounds fit into 20 pages: 18 for each of 11
  // fields, 198 in all.
  expect(backend.query.mock.calls.length).toBeGreaterThan(150);
  expect(backend.query.mock.calls.length).toBeLessThanOrEqual(220);
});

test('of a slow backend, what was found in 20 seconds is told', async () => {
  vi.useFakeTimers();
  // Rounds end after 6, 12, 18 and 24 seconds, and the one begun at 18 still counts: 4 rounds × 10
  // rows × 2 fields = 80.
  const searching = searchWorkspace(endlessBackend(6), { query: 'plan', types: ['task'], limit: 100 });
  await vi.advanceTimersByTimeAsync(24_000);
  const { results, notice } = await searching;
  expect(results).toHaveLength(80);
  expect(notice).toMatch(/^The search stopped after 20 seconds/);
});
