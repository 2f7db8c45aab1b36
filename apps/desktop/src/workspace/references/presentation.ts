/** How links to places of the workspace are shown, wherever one stands. */
import type { InternalReference } from '@quenvarlis/connector-core/references/internal-references';
import { translateNow } from '@/workspace/translate';

/**
 * Taken from the links themselves, so a kind added there doesn't compile until it has an icon
 * below.
 */
type ReferenceKind = InternalReference['kind'];

/** Glyphs of the icon font. */
export const REFERENCE_ICONS = {
  note: 'description',
  folder: 'folder',
  'task-project': 'folder_open',
  flow: 'view_kanban',
  vault: 'database',
  'vault-folder': 'folder_data',
  'graph-source': 'hub',
  'module-view': 'dashboard',
  bookmark: 'bookmark',
} as const satisfies Readonly<Record<ReferenceKind, string>>;

export interface ReferencePresentation {
  readonly icon: (typeof REFERENCE_ICONS)[ReferenceKind];
  readonly typeLabel: string;
}

/**
 * Needs only the kind, so it also serves where no whole link is at hand. The label's key is built
 * from it: `vault-folder` reads `refnav.type.vault-folder`, "Folder of a vault".
 */
export function referencePresentation({ kind }: Pick<InternalReference, 'kind'>): ReferencePresentation {
  return { icon: REFERENCE_ICONS[kind], typeLabel: translateNow(`refnav.type.${kind}`) };
}
