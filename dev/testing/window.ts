/** For browser tests of what several windows of the app share. */

/**
 * Opens a window that shares nothing with this one but its storage, and gives the modules of these paths as it has loaded them.
 * `prepare` runs before that.
 */
export async function openWindow<Modules extends object>(
  paths: Readonly<Record<keyof Modules, string>>,
  prepare?: (page: Window) => void,
): Promise<Modules & { readonly page: Window }> {
  const frame = document.createElement('iframe');
  document.body.append(frame);
  const page = frame.contentWindow;
  if (!page) throw new Error('No window opened');
  const modules = new Promise<Modules>((resolve) => Object.assign(page, { loaded: resolve }));
  prepare?.(page);
  const script = page.document.createElement('script');
  script.type = 'module';
  const imports = Object.entries<string>(paths).map(
    ([name, path]) => `${name}: await import('${location.origin}/${path}')`,
  );
  script.textContent = `loaded({ ${imports.join(', ')} })`;
  page.document.head.append(script);
  return { ...(await modules), page };
}
