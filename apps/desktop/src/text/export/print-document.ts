/** The page of which the desktop shell prints a PDF. It may load nothing, whatever stands in it. */
import { hasRightToLeftText, textDirectionOf } from '@/domain/text-direction';
import { changeHtml, cleanExportHtml } from './clean-html';

/** What the page may do by itself: show the pictures that stand in it. */
const POLICY = "default-src 'none'; img-src data:; style-src 'unsafe-inline'";

/**
 * The body passes through cleanExportHtml and prepareForPaper, while the title goes in by its own
 * path and is escaped here. A title "A & B" becomes "A &#38; B", so no sign in it can open a tag
 * or an entity.
 */
export function printDocument(title: string, html: string): string {
  // Cleaning comes first, so the directions and list styles that prepareForPaper sets are put on
  // what cleaning left and don't pass through it again.
  const body = changeHtml(cleanExportHtml(html, 'embedded'), prepareForPaper);
  // The policy has to stand before the styles and the body, because a policy in a meta element
  // doesn't govern what precedes it. Its 'unsafe-inline' lets both STYLES and the style attributes
  // in the body take effect.
  return `<!doctype html>
<html>
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="${POLICY}">
<meta http-equiv="x-dns-prefetch-control" content="off">
<meta name="qv-page-width" content="narrow">
<title>${title.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`)}</title>
<style>${STYLES}</style>
</head>
<body>${body}</body>
</html>`;
}

/**
 * Lists and quotes are named beside the paragraphs in them, because STYLES puts their indent and
 * border at the inline start, which follows the direction of the list or quote itself.
 */
const BLOCKS = 'p, h1, h2, h3, h4, h5, h6, ul, ol, li, blockquote, pre, th, td, [data-quenvarlis-block="turn"]';

function prepareForPaper(body: HTMLElement): void {
  // Nobody can unfold what is printed.
  for (const fold of body.querySelectorAll('details')) fold.open = true;
  // What is to be done has its box, and needs no dot before it.
  for (const item of body.querySelectorAll('li')) if (/^\s*[☐☑]/.test(item.textContent)) item.style.listStyle = 'none';
  // One look at the whole text spares a note without right-to-left text the walk over its blocks,
  // and it gets no dir attributes here.
  if (!hasRightToLeftText(body.textContent)) return;
  for (const block of body.querySelectorAll(BLOCKS)) {
    // A direction that the note already states wins. Where the text gives none, the block is left
    // to inherit that of its parent.
    const direction = block.hasAttribute('dir') ? null : textDirectionOf(block.textContent);
    if (direction) block.setAttribute('dir', direction);
  }
}

/**
 * On A4, 210mm wide, the side margins of 15mm leave 180mm, which is the body's max-width.
 */
const STYLES = `
@page { margin: 14mm 15mm 16mm; }
body { max-width: 180mm; margin: 0 auto; overflow-wrap: anywhere; background: #fff; color: #1b1b1b;
  font: 11pt/1.5 Arial, Helvetica, sans-serif; }
h1 { margin: 0 0 8mm; font-size: 24pt; line-height: 1.18; }
h2 { margin: 8mm 0 3mm; font-size: 18pt; }
h3 { margin: 6mm 0 2mm; font-size: 14pt; }
h4, h5, h6 { margin: 5mm 0 2mm; }
h1, h2, h3, h4, h5, h6 { break-after: avoid; }
p { margin: 0 0 3.2mm; }
ul, ol { margin: 0 0 4mm; padding-inline-start: 7mm; }
li { margin: 0 0 1mm; }
blockquote { margin: 4mm 0; padding: 2mm 4mm; border-inline-start: 2px solid #999; background: #f5f5f5; color: #555; }
pre, code { background: #f5f5f5; font-family: Consolas, monospace; }
pre { padding: 3mm; border: 1px solid #ddd; font-size: 9.5pt; white-space: pre-wrap; }
img { display: block; max-width: 100%; margin: 4mm auto; break-inside: avoid; }
[data-qv-image-crop-frame] { break-inside: avoid; }
[data-qv-image-crop-frame] img { max-width: none; margin: 0; }
table { width: 100%; margin: 4mm 0; border-collapse: collapse; }
tr { break-inside: avoid; }
th, td { padding: 1.5mm 2mm; border: 1px solid #bbb; vertical-align: top; }
th { background: #eee; text-align: start; }
a { color: inherit; text-decoration: underline; }
hr { margin: 7mm 0; border: 0; border-top: 1px solid #bbb; }
[data-quenvarlis-block="turn"]:not([data-name=""])::before { content: attr(data-name); display: block; color: #555; font-weight: bold; }
section, [data-quenvarlis-block="task"] { break-inside: avoid-page; }
`;
