/*
 * The page's very first step: it asks the app for the note, which is on its way while the browser still reads the editor.
 * A failure waits with the answer for `page/recovery.ts`. A plain script, because modules run only after all of the page.
 */
window.noteAnswer = fetch('/journal/recovery');
window.noteAnswer.catch(() => {});
