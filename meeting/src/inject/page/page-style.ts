/** The add-on's own style elements in the page, by their id. */
export function setStyle(id: string, css: string): void {
  const style = document.getElementById(id) ?? document.createElement('style');
  style.id = id;
  style.textContent = css;
  if (!style.isConnected) (document.head ?? document.documentElement).append(style);
}

export function removeStyle(id: string): void {
  document.getElementById(id)?.remove();
}

export const hasStyle = (id: string) => document.getElementById(id) !== null;
