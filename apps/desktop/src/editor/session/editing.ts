/** What one needs to edit a note, but not to see it: a phone reads this file after the first text is on screen. */
export * as editingPlugins from './editing-plugins';
export { bringIn, takeText } from './bring-in';
export { createSessionHandle } from './session-handle';
