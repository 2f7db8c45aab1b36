declare module 'virtual:voice-model-files' {
  /** The folder's address, without a slash at its end. */
  const folder: string;
  export default folder;
}
