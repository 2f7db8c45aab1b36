/**
 * Tells a search for how notes are stored from one for what they say. Models try the former to find out how the app works; it finds
 * nothing that helps a person, and its words mean nothing to them.
 */

const SIGNS = [
  /<\/?(?:div|span|mark|section|details|summary|sup|sub|img|br|table|ul|ol|li|p|a|u)\b/i,
  /<!--|&lt;/,
  /\bdata-(?:qv|quenvarlis|collapsed|wikilink|spk|block|callout|fold|align)/,
  /\bqv[-_][a-z]/i,
  /[a-z-]=(?:["']|true\b|false\b)/,
  /collapsedheading|prosemirror|milkdown/i,
];

export function looksInternal(query: string): boolean {
  return SIGNS.some((sign) => sign.test(query));
}
