/** Texts made to be slow: openings without an end, each of which might search the rest of the text for it. */
import { fromMarkdown } from 'mdast-util-from-markdown';
import { bench } from 'vitest';
import { findConventionMatches } from './convention-scan';
import { wholeSyntax } from '@/text/note-syntax/whole-syntax';

const brackets = '['.repeat(100_000);
const highlights = '==a '.repeat(25_000);
const links = '[[quenvarlis:'.repeat(10_000);

bench('scan 100,000 brackets', () => {
  findConventionMatches(brackets);
});

bench('scan 25,000 open highlights', () => {
  findConventionMatches(highlights);
});

bench('parse 10,000 open links as the framework does', () => {
  fromMarkdown(links);
});

bench('parse 10,000 open links with the constructs', () => {
  fromMarkdown(links, { extensions: [wholeSyntax.read], mdastExtensions: [wholeSyntax.build] });
});
