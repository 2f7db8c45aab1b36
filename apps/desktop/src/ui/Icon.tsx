/** Draws icons. Whatever shows one says in words what it means: assistive technology passes the icon itself over. */
import type { IconName } from '@quenvarlis/design-tokens';

const ICON_CLASS = 'material-symbols-outlined';

export function Icon({ name }: { readonly name: IconName }) {
  return (
    // Translated by the browser, the name would be no icon any more.
    <span className={ICON_CLASS} aria-hidden="true" translate="no">
      {name}
    </span>
  );
}

/** For elements that are built by hand, as in the editor's views: shows the icon in place of what the element held. */
export function showIcon(element: HTMLElement, name: IconName): void {
  element.classList.add(ICON_CLASS);
  element.translate = false;
  element.textContent = name;
}

/** The same inside a note's text: the icon's name is no part of what the element's text is taken for. */
export function showIconInText(element: HTMLElement, name: IconName): void {
  element.classList.add(ICON_CLASS);
  element.dataset['icon'] = name;
}
