/** Finds the previews of whole notes that are on the page, and what they propose. */
const PREVIEW = '.qv-diff-document-preview';
const RESULT = '.qv-diff-clean-result, .qv-diff-review-column--after';

interface Registered {
  readonly element: WeakRef<Element>;
  wasShown: boolean;
}

const previews = new Set<Registered>();

export function registerDocumentPreview(element: Element): void {
  previews.add({ element: new WeakRef(element), wasShown: element.isConnected });
}

/** The element in which the first preview on the page shows its result. */
export function firstConnectedDocumentPreview(): Element | null {
  const shown: Element[] = [];
  for (const registered of previews) {
    const element = registered.element.deref();
    if (!element || (registered.wasShown && !element.isConnected)) {
      previews.delete(registered);
    } else if (element.isConnected) {
      registered.wasShown = true;
      if (element.matches(PREVIEW)) shown.push(element);
    }
  }
  const [first] = shown.toSorted((a, b) => (a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1));
  return first ? resultOf(first) : null;
}

/** The same for the first preview inside an element, or on the whole page. */
export function documentPreviewResult(root: Element | null): Element | null {
  const preview = (root ?? document).querySelector(PREVIEW);
  return preview && resultOf(preview);
}

export function resultOf(preview: Element): Element {
  return preview.querySelector(RESULT) ?? preview;
}
