/**
 * The locale files that this build holds, by language. They lie in "i18n-locales", one flat dictionary each, and are
 * fetched only when somebody chooses their language.
 */
const files = import.meta.glob<string>('../../../i18n-locales/*.json', {
  eager: true,
  query: '?url&no-inline',
  import: 'default',
});

export const LOCALE_FILE_URLS: ReadonlyMap<string, string> = new Map(
  Object.entries(files).map(([path, url]) => [path.slice(path.lastIndexOf('/') + 1, -'.json'.length), url]),
);
