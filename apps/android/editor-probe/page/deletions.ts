/**
 * Holds the app's commands back until the editor has read what a phone keyboard deleted. On Android prosemirror-view 1.44
 * does that only after 20 ms, and until then its document has letters that the page has no more, so every change fails.
 */
const READ_MS = 25;

let reading: Promise<void> | null = null;

export function watchDeletions(editor: HTMLElement): void {
  editor.addEventListener('beforeinput', ({ inputType }) => {
    if (inputType !== 'deleteContentBackward') return;
    const own = new Promise<void>((resolve) => setTimeout(resolve, READ_MS)).then(() => {
      if (reading === own) reading = null;
    });
    reading = own;
  });
}

export async function deletionsRead(): Promise<void> {
  while (reading) await reading;
}
