/** Keeps one service for each editor: what the screen around a note does for it. Two notes may stand side by side. */
import type { EditorView } from '@milkdown/kit/prose/view';

export function perView<Service extends object>() {
  const services = new WeakMap<EditorView, Service>();
  return {
    get: (view: EditorView): Service | undefined => services.get(view),
    /** Null removes the service. */
    set(view: EditorView, service: Service | null): void {
      if (service) services.set(view, service);
      else services.delete(view);
    },
    /** Gives the function that removes the service, unless another has taken its place. */
    register(view: EditorView, service: Service): () => void {
      services.set(view, service);
      return () => {
        if (services.get(view) === service) services.delete(view);
      };
    },
  };
}
