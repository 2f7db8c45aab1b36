/**
 * What links between notes need of the screen around the editor, which knows the workspace. It fills these places once; the
 * phone's page leaves them all empty, for its app finds and opens notes by itself.
 */
import type { WikiEntity } from '@quenvarlis/connector-core/notes/note-links';
import type { InternalReference } from '@quenvarlis/connector-core/references/internal-references';
import { create } from 'zustand';

export const WIKI_SUGGEST_SCOPES = ['notes', 'folders', 'tasks', 'projects', 'leads', 'flows'] as const;

export type WikiSuggestScope = (typeof WIKI_SUGGEST_SCOPES)[number];

/** Something that a note can link to. A note, a task or a lead becomes a link of its own kind, anything else a reference. */
export type WikiSuggestItem = {
  readonly title: string;
  /** Where it lies, for people. */
  readonly folder?: string;
  readonly category?: WikiSuggestScope;
} & (
  | WikiEntity
  | { readonly internalRef: InternalReference }
  /** For a place whose reference is only made when somebody links to it. */
  | { readonly resolveInternalRef: () => Promise<InternalReference> }
);

export interface WikiServices {
  readonly wikiSearchProvider?: (query: string) => Promise<readonly WikiSuggestItem[]>;
  readonly wikiOpenHandler?: (target: string, event: Event) => void;
  /** Rejects when the link may not stay. */
  readonly wikiEntityLinkCheck?: (entity: WikiEntity) => Promise<unknown>;
  /** Called once such a link is gone from the note. */
  readonly afterWikiEntityLinkRemoved?: () => unknown;
}

export const useWikiServices = create<WikiServices>()(() => ({}));
