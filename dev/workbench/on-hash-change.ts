/** Follows the address's last part, which says what the workbench shows. Gives the function that ends it. */
export function onHashChange(listener: () => void): () => void {
  window.addEventListener('hashchange', listener);
  return () => window.removeEventListener('hashchange', listener);
}
