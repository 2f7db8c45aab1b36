/** Notes, folders, tasks, cards and flows whose names hold the words that were searched for. */
import { useEffect, useState } from 'react';
import type { IconName } from '@quenvarlis/design-tokens';
import type { WikiSuggestItem, WikiSuggestScope } from '@/editor/plugins/wiki/wiki-services';
import { reportError } from '@/foundation/failures/report-error';
import { noteLinks } from '@/workspace/references/note-links';
import { openInternalReference } from '@/workspace/references/open-reference';
import { goTo } from './address';
import { Row } from './Row';

/**
 * Searches by the words typed in Places and lists the hits as rows. The query goes to the provider
 * that the editor's links use as well, and the answer is kept in the state of the component. A
 * chosen hit is opened by what it carries: an entity becomes a place on the desk, anything else an
 * internal reference. Failures of searching and of opening both end in the same report.
 */
const ICONS: Readonly<Record<WikiSuggestScope, IconName>> = {
  notes: 'description',
  folders: 'folder',
  tasks: 'task_alt',
  projects: 'folder',
  leads: 'label',
  flows: 'view_kanban',
};

/**
 * The desk's places say card where the search says lead.
 */
const KINDS = { note: 'note', task: 'task', lead: 'card' } as const;

/** Nobody reads more. */
const MOST_SHOWN = 50;

const report = (failure: unknown) => reportError('workbench.desk', failure);

export function Found({ query, onOpen }: { readonly query: string; readonly onOpen: () => void }) {
  const [found, setFound] = useState<readonly WikiSuggestItem[] | null>(null);
  useEffect(() => {
    // Belongs to this one query. If the answer for “ga” comes after that for “garden”, the cleanup
    // has already set it to false, and the late answer is dropped.
    let isWanted = true;
    noteLinks.wikiSearchProvider?.(query).then((items) => isWanted && setFound(items), report);
    return () => {
      isWanted = false;
    };
  }, [query]);
  // Null means that no answer has come yet, and then the list is merely empty. Only an empty
  // answer says that nothing was found.
  if (found?.length === 0) return <p className="desk-hint">Nothing is called “{query}”.</p>;
  return (
    <ul aria-label="Found">
      {found?.slice(0, MOST_SHOWN).map((item, index) => (
        <li key={index}>
          <Row
            icon={item.category && ICONS[item.category]}
            title={item.title}
            detail={item.folder}
            onOpen={() => {
              // Not awaited: onOpen clears the search at once, and a failure still reaches the
              // report.
              open(item).catch(report);
              onOpen();
            }}
          />
        </li>
      ))}
    </ul>
  );
}

async function open(item: WikiSuggestItem): Promise<void> {
  if ('entityType' in item) return goTo({ kind: KINDS[item.entityType], id: item.entityId });
  // Some items bring their reference along, others have to ask for it first.
  const reference = 'internalRef' in item ? item.internalRef : await item.resolveInternalRef();
  await openInternalReference(reference);
}
