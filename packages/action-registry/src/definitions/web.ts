/** The open web, as the assistant reaches it from the person's computer: a search, and the text of one page. */
import { action } from '../action';
import { flag, integer, list, matching, nullable, object, oneOfWords, text } from '../json-schema';

/**
 * Both definitions spread this first, so a key written later in a definition would override the
 * one here. Without `as const`, values such as 'read' and 'desktop' would widen to plain strings
 * and no longer fit a type made of fixed words.
 */
const read = {
  domain: 'web',
  scope: 'web.read',
  risk: 'read',
  surfaces: ['assistant', 'desktop'],
  handlerBackend: 'desktop',
} as const;

/**
 * Each entry gives `action` an id, a second name and a function that returns the definition, so
 * the schemas are built when that function runs and not while this array is being made. The
 * objects built here refuse fields that they don't name, so a new input must be added to
 * `properties` before a caller can send it.
 */
export const webActions = [
  action('web.search', 'quenvarlis_web_search', function () {
    // Input and output share this list, so the window that a caller asks for and the one reported
    // back can't drift apart. The two differ in presence: the input may leave `recency` out, while
    // the output must carry the key, with null when it has no window. The anchored pattern of
    // `request_id` covers the whole text: "run:42.a-1" passes, "run 42" fails on its space. A
    // `count` of 0 or 11 is refused.
    const RECENCY = ['day', 'week', 'month', 'year'] as const;
    return {
      ...read,
      title: 'Buscar en internet',
      description:
        "Search the web and return ranked results with URLs and each result's publishedDate (YYYY-MM-DD, or null when the page does not state it). For anything time-sensitive (today, this week, latest, recent, current, news, prices, releases) pass recency: it anchors the search to today's date and drops results published before that window, reporting how many in staleDropped. Compare publishedDate with today's date. Never present an old result as current: when results are older than the request or undated, say so plainly, with dates. Requires a configured search provider; when none is configured the action fails with the exact requirement instead of inventing results.",
      verb: 'search',
      result: 'collection',
      inputSchema: object(
        {
          request_id: matching('^[\\w:.-]+$', 1, 200),
          query: text(1, 500, 'Search query.'),
          count: integer({ minimum: 1, maximum: 10 }, 'Maximum results to return.'),
          recency: oneOfWords(
            RECENCY,
            'Only keep results published within this window before today. Use it for time-sensitive requests: day for today or yesterday, week for this week or latest news, month or year for broader recent context.',
          ),
        },
        ['query'],
      ),
      outputSchema: object(
        {
          data: object(
            {
              query: text(),
              provider: text(),
              today: text(),
              timeZone: text(),
              recency: nullable(oneOfWords(RECENCY)),
              staleDropped: integer(),
              results: list(
                object({ title: text(), url: text(), snippet: text(), publishedDate: nullable(text()) }, [
                  'title',
                  'url',
                  'snippet',
                  'publishedDate',
                ]),
              ),
            },
            ['query', 'provider', 'today', 'timeZone', 'recency', 'staleDropped', 'results'],
          ),
        },
        ['data'],
      ),
      authNotes:
        'Desktop-only; search provider credentials (when configured) stay server-side or in the desktop store, never in prompts.',
    };
  }),
  action('web.fetch', 'quenvarlis_web_fetch', function () {
    // `contentType`, `title` and the other output fields are all required, so an unknown title is
    // sent as null and not left out. The list of images has a lower bound of 0, which the builder
    // drops: an empty list is valid and a twelfth image is not. That 11 is also written in the
    // description, so change both together. For `maxChars`, 1 and 100,000 are the outermost
    // accepted values.
    return {
      ...read,
      title: 'Leer una página web',
      description:
        'Fetch one http(s) page and return extracted text with provenance (final URL, content type, retrieval time) plus up to 11 absolute https image candidates (og:image first). Follow web.search result URLs with this action; cite the returned finalUrl, never an unfetched URL. To place one of the images in a note, pass its src to notes.insert_image.',
      verb: 'fetch',
      result: 'entity',
      inputSchema: object(
        {
          url: text(1, 4000, 'Absolute http(s) URL to fetch.'),
          maxChars: integer({ minimum: 1, maximum: 100_000 }, 'Maximum extracted characters to return.'),
        },
        ['url'],
      ),
      outputSchema: object(
        {
          data: object(
            {
              url: text(),
              finalUrl: text(),
              status: integer(),
              contentType: nullable(text()),
              title: nullable(text()),
              text: text(),
              chars: integer(),
              truncated: flag(),
              retrievedAt: text(),
              images: list(object({ src: text(), alt: text() }, ['src', 'alt']), 0, 11),
            },
            [
              'url',
              'finalUrl',
              'status',
              'contentType',
              'title',
              'text',
              'chars',
              'truncated',
              'retrievedAt',
              'images',
            ],
          ),
        },
        ['data'],
      ),
      authNotes: 'Desktop-only; direct fetch from the user device, no credentials involved.',
    };
  }),
];
