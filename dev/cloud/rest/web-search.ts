/** Finds the same few pages for every question. They are as old as they would be on any day, and one doesn't say how old it is. */
import { fieldsOf, numberFrom, oneOf } from '../../../apps/desktop/src/domain/unknown-value';
import { refuse, type RestFamily } from './family';

const DAY_MS = 86_400_000;

/** By their age in days. A question about snails finds only what is old. */
const PAGES = [
  { title: 'Beans, then and now', path: 'history', age: 900 },
  { title: 'Beans are late this spring', path: 'late', age: 2 },
  { title: 'All about beans', path: 'all', age: null },
  { title: 'The price of beans', path: 'price', age: 20 },
  { title: 'Beans today', path: 'today', age: 0 },
];

export const webSearch: RestFamily = {
  'POST /v1/assistant/web-search': async ({ request }) => {
    const { query, count, recency, today, timezone } = fieldsOf(await request.json());
    const most = numberFrom(count);
    const now = typeof today === 'string' ? Date.parse(`${today}T00:00:00Z`) : Number.NaN;
    const isFine =
      typeof query === 'string' &&
      query.trim() !== '' &&
      most !== undefined &&
      most >= 1 &&
      most <= 10 &&
      !Number.isNaN(now) &&
      typeof timezone === 'string' &&
      (recency === undefined || oneOf(['day', 'week', 'month', 'year'], recency, null) !== null);
    if (!isFine) return refuse(422, 'INVALID_SEARCH', 'A search has a query, a count from 1 to 10 and a day.');
    const results = PAGES.filter(({ age }) => !/snail/i.test(query) || (age ?? 0) > 31).map(({ title, path, age }) => {
      const date = age === null ? null : new Date(now - age * DAY_MS).toISOString().slice(0, 10);
      // One says it in its address alone.
      const address = path === 'price' ? `${date?.replaceAll('-', '/')}/${path}` : path;
      return {
        title,
        url: `https://garden.example/${address}`,
        snippet: `${title}, for who asks about “${query}”.`,
        published_date: path === 'price' || date === null ? null : `${date}T08:00:00Z`,
      };
    });
    // Who asks for an address finds it, as with many a search.
    const named = /^https?:/i.test(query) ? [{ title: query, url: query, snippet: '', published_date: null }] : [];
    const found = [...named, ...results].slice(0, most);
    return Response.json({ query, provider: 'stand-in', results: found, stale_dropped: 0 });
  },
};
