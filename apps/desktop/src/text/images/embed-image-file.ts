/** Where the picture files of a note are kept. */

/** `local` keeps a picture in the text of the note itself. */
export type ImageStorageTarget =
  | { readonly kind: 'local' }
  /** Answers no address when the cloud gave none. */
  | { readonly kind: 'upload'; readonly upload: (file: File) => Promise<string | null> }
  /** Answers the link under which the file lies beside the note. */
  | { readonly kind: 'vault'; readonly save: (file: File) => Promise<string> };
