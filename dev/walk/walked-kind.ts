/** What a kind of entity must offer, on the page's side, for several pages to write it at once. */

/** What a person sees and changes of one. */
export interface WalkedFields {
  readonly title: string;
  readonly content: string;
  readonly tags: readonly string[];
  readonly folderId: string | null;
}

/** From opening a text until it is replaced by another one than the person writes. */
export interface Sitting {
  readonly id: string;
  /** The text as it was opened. */
  readonly basis: string;
}

export interface WalkedKind {
  /** As drafts name it: "note". */
  readonly type: string;
  /** Opens it as the server has it, and leaves this window's store with that. */
  open(id: string): Promise<WalkedFields>;
  /** As the app's screens save. A new `content` comes with the sitting in which it was written, and the text before it. */
  save(id: string, changes: Partial<WalkedFields>, sitting?: Sitting, before?: string): Promise<unknown>;
  remove(id: string): Promise<unknown>;
  /** True when what was written is kept as a version, and the screen is to show the server's text. */
  isKeptAsVersion(failure: unknown): boolean;
}
