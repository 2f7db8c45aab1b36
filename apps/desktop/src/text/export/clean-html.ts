/**
 * Takes out of an exported note whatever could run or load something. Its text may have been written by a model, or copied from a
 * stranger, and the desktop shell opens it as a page to print it.
 */
import DOMPurify, { type Config } from 'dompurify';
import { parseHtml } from '../note-text/parse-html';

const FIELDS = ['form', 'input', 'button', 'textarea', 'select', 'option', 'dialog'];
const MEDIA = ['video', 'audio', 'source', 'track', 'picture', 'map', 'area'];

const CONFIG: Config = {
  USE_PROFILES: { html: true },
  FORBID_TAGS: ['style', 'template', 'slot', ...FIELDS, ...MEDIA],
  FORBID_ATTR: ['srcset', 'poster', 'background', 'ping', 'id', 'name', 'usemap'],
};

/**
 * `images` tells which pictures keep their address: "all" for a text that is only looked through, "embedded" for one that will be
 * shown.
 */
export function cleanExportHtml(html: string, images: 'all' | 'embedded'): string {
  const purify = DOMPurify(window);
  purify.addHook('uponSanitizeAttribute', (element, attribute) => {
    const { attrName: name, attrValue: value } = attribute;
    if (name === 'style' && LOADS_OR_RUNS.test(value)) attribute.keepAttr = false;
    if (element.localName !== 'img' || name !== 'src') return;
    if (images === 'all') attribute.forceKeepAttr = true;
    else attribute.keepAttr = /^data:image\//i.test(value);
  });
  return purify.sanitize(html, CONFIG);
}

/** A backslash can hide the name of a function. */
const LOADS_OR_RUNS = /(?:expression|url|src|image|image-set|cross-fade|element)\s*\(|\\/i;

/** Changes the HTML where nothing of it runs or loads. */
export function changeHtml(html: string, change: (body: HTMLElement) => void): string {
  const body = parseHtml(html);
  change(body);
  return body.innerHTML;
}
