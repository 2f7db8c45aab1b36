/**
 * Reads HTML from outside, apart from the page: nothing in it runs or loads. The fields of its forms lose their names. A
 * field named "parentNode" would stand in the place of its form's parent, and whoever walks the tree would walk in a circle.
 */
export function parseHtml(html: string): HTMLElement {
  const page = new DOMParser().parseFromString(html, 'text/html');
  // The page's own functions can be hidden in the same way.
  for (const element of Document.prototype.querySelectorAll.call(page, NAMED_PROPERTIES)) {
    for (const attribute of ['name', 'id']) Element.prototype.removeAttribute.call(element, attribute);
  }
  return page.body;
}

const NAMED_PROPERTIES = 'form, input, button, select, textarea, output, fieldset, object, embed, iframe, img';

/** The properties of an element's own style, as they are written there. */
export function stylesOf(node: Element): ReadonlyMap<string, string> {
  const declarations = (node.getAttribute('style') ?? '').split(';').map((text) => text.split(':'));
  return new Map(declarations.map(([name = '', ...value]) => [name.trim().toLowerCase(), value.join(':').trim()]));
}
