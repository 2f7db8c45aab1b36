/** The tree of folders, and the favourites above it. */
import { type ComponentType, useLayoutEffect, useRef, useState } from 'react';
import { Button } from '@/ui/Button';
import type { ContextMenuItem } from '@/ui/context-menu-items';
import { ContextMenu } from '@/ui/ContextMenu';
import { Icon } from '@/ui/Icon';
import { useContextMenu } from '@/ui/use-context-menu';
import { favoriteEntityId } from '@/workspace/folders/favorite-ops';
import { getDraggedFolderId, hasDraggedFolderId, setDraggedFolderId } from '@/workspace/folders/folder-drag';
import { folderClientKey, resolveFolderIdSync } from '@/workspace/folders/folder-ids';
import { buildTree, type FolderNode } from '@/workspace/folders/folder-tree';
import type { FolderRow } from '@/workspace/folders/folders-backend';
import { useFoldersStore } from '@/workspace/folders/folders-store';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { trashWithUndo } from '../../undoable';

const store = useFoldersStore.getState;

/** For steps whose failure the store has told already. */
const quietly = (step: Promise<unknown>) => void step.catch(() => undefined);

/** What lies in a folder besides others; null is the top level. */
export type FolderContent = ComponentType<{ readonly folderId: string | null }>;

export function FolderTree({ Content }: { readonly Content?: FolderContent }) {
  const { folders, folderOrder, selectedFolderId } = useFoldersStore();
  return (
    <nav className="folder-tree" aria-label="Folders">
      <button
        type="button"
        aria-current={selectedFolderId === null || undefined}
        onClick={() => store().selectFolder(null)}
        {...dropTarget(null)}
      >
        All notes
      </button>
      <Level nodes={buildTree(folders, folderOrder)} Content={Content} />
      {Content && <Content folderId={null} />}
    </nav>
  );
}

type Node = FolderNode<FolderRow>;

interface LevelProps {
  readonly nodes: readonly Node[];
  readonly Content: FolderContent | undefined;
}

function Level({ nodes, Content }: LevelProps) {
  return (
    <ul>
      {nodes.map((node, place) => (
        <Folder
          key={folderClientKey(node.id)}
          node={node}
          above={nodes[place - 1]?.id}
          below={nodes[place + 1]?.id}
          Content={Content}
        />
      ))}
    </ul>
  );
}

interface FolderProps extends Pick<LevelProps, 'Content'> {
  readonly node: Node;
  readonly above: string | undefined;
  readonly below: string | undefined;
}

function Folder({ node, above, below, Content }: FolderProps) {
  const { id, name, children, is_system_mirror: isOfFlow } = node;
  const canOpen = children.length > 0 || Content !== undefined;
  const isOpen = useFoldersStore(({ expandedIds }) => expandedIds.has(id));
  const isSelected = useFoldersStore(({ selectedFolderId }) => selectedFolderId === id);
  const isNamed = useFoldersStore(({ focusFolderId }) => focusFolderId === id);
  const isFavorite = useFoldersStore(({ favoriteIds }) => favoriteIds.includes(id));
  const menu = useContextMenu();
  const button = useRef<HTMLButtonElement>(null);
  const wasNamed = useRef(false);
  useLayoutEffect(() => {
    // Whoever named it by keyboard goes on there.
    if (wasNamed.current && document.activeElement === document.body) button.current?.focus();
    wasNamed.current = isNamed;
  }, [isNamed]);
  const item = (label: string, onSelect: () => void, disabled = false): ContextMenuItem => ({
    id: label,
    label,
    onSelect,
    disabled,
  });
  const moveBeside = (neighbour = '') => store().reorderFolders(id, neighbour);
  return (
    <li>
      <div onContextMenu={(event) => menu.openAtEvent(event, { force: true })}>
        <button
          type="button"
          aria-label={`${isOpen ? 'Close' : 'Open'} ${name}`}
          aria-expanded={isOpen}
          disabled={!canOpen}
          onClick={() => store().toggleExpand(id)}
        >
          {canOpen && <Icon name={isOpen ? 'expand_more' : 'chevron_right'} />}
        </button>
        {isNamed ? (
          <FolderName id={id} name={name} />
        ) : (
          <button
            ref={button}
            type="button"
            draggable
            aria-current={isSelected || undefined}
            onClick={() => store().selectFolder(id)}
            onDoubleClick={() => !isOfFlow && store().requestFolderRename(id)}
            onDragStart={({ dataTransfer }) => setDraggedFolderId(dataTransfer, id)}
            {...dropTarget(id)}
          >
            {name}
          </button>
        )}
        <button
          type="button"
          aria-label={`Favorite ${name}`}
          aria-pressed={isFavorite}
          onClick={() => store().toggleFavoriteItem(id)}
        >
          {isFavorite ? '★' : '☆'}
        </button>
      </div>
      <ContextMenu
        position={menu.position}
        onClose={menu.close}
        items={[
          item('New folder', () => void store().createFolder('New folder', id)),
          item('Rename', () => store().requestFolderRename(id), isOfFlow),
          item('Move up', () => moveBeside(above), above === undefined),
          item('Move down', () => moveBeside(below), below === undefined),
          item('Move to the top level', () => quietly(store().moveFolder(id, null)), node.parent_id === null),
          {
            id: 'delete',
            label: 'Delete',
            tone: 'danger',
            disabled: isOfFlow,
            onSelect: () => void deleteFolder(id, name),
          },
        ]}
      />
      {isOpen && children.length > 0 && <Level nodes={children} Content={Content} />}
      {isOpen && Content && <Content folderId={id} />}
    </li>
  );
}

/** Its notes go along, and come back with it. */
function deleteFolder(id: string, title: string): Promise<void> {
  const listNotes = () => useDocumentsStore.getState().refreshLists();
  return trashWithUndo({
    id,
    title,
    trash: () => store().deleteFolder(id).then(listNotes),
    // A new one may have got its real id since then.
    restore: () => store().restoreFolder(resolveFolderIdSync(id)).then(listNotes),
  });
}

function dropTarget(id: string | null) {
  return {
    onDragOver(event: React.DragEvent) {
      if (hasDraggedFolderId(event.dataTransfer)) event.preventDefault();
    },
    onDrop(event: React.DragEvent) {
      const dragged = getDraggedFolderId(event.dataTransfer);
      if (dragged) quietly(store().moveFolder(dragged, id));
    },
  };
}

function FolderName({ id, name }: { readonly id: string; readonly name: string }) {
  const [written, setWritten] = useState(name);
  const isLeft = useRef(false);
  const leave = (chosen: string) => {
    // The field goes away on Enter, and loses the focus by that.
    if (isLeft.current) return;
    isLeft.current = true;
    store().clearFocusFolder();
    if (chosen && chosen !== name) quietly(store().renameFolder(id, chosen));
  };
  return (
    <input
      autoFocus
      aria-label="Name of the folder"
      value={written}
      onFocus={({ currentTarget }) => currentTarget.select()}
      onChange={({ target }) => setWritten(target.value)}
      onBlur={() => leave(written.trim())}
      onKeyDown={({ key, nativeEvent }) => {
        if (nativeEvent.isComposing) return;
        if (key === 'Enter') leave(written.trim());
        if (key === 'Escape') leave(name);
      }}
    />
  );
}

export function Favorites() {
  const { favoriteIds, folders } = useFoldersStore();
  const notes = useDocumentsStore(({ treeDocuments }) => treeDocuments);
  const names = new Map([
    ...folders.map(({ id, name }) => [id, name] as const),
    ...notes.map(({ id, title }) => [favoriteEntityId('note', id), title] as const),
  ]);
  const shown = favoriteIds.filter((id) => names.has(id));
  if (shown.length === 0) return null;
  return (
    <ol className="favorites" aria-label="Favorites">
      {shown.map((id, place) => (
        <li key={folderClientKey(id)}>
          {names.get(id)}
          <Button
            variant="ghost"
            size="icon-xs"
            leftIcon="keyboard_arrow_up"
            aria-label={`Move ${names.get(id)} up`}
            disabled={place === 0}
            onClick={() => store().reorderFavorites(id, shown[place - 1] ?? id, 'before')}
          />
        </li>
      ))}
    </ol>
  );
}
