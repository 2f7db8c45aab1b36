/** What people call their things. The lists of this page know most names; one that they don't know is asked for. */
import { withoutDirectionMarks } from '@/domain/text-direction';
import { crmBackend } from '@/workspace/crm/crm-backend';
import { useCrmStore } from '@/workspace/crm/crm-store';
import { listUnifiedNoteFolders, useFoldersStore } from '@/workspace/folders/folders-store';
import { useTagsStore } from '@/workspace/folders/tags-store';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { useTaskProjectsStore } from '@/workspace/tasks/task-projects';
import { tasksBackend } from '@/workspace/tasks/tasks-backend';
import { useTasksStore } from '@/workspace/tasks/tasks-store';
import { translateNow } from '../translate';

interface NamedThing {
  readonly id: string;
  readonly title?: string | null;
  readonly name?: string;
}

interface NameSource {
  readonly known: () => readonly NamedThing[];
  /** Asks for the thing itself, or brings the lists up to date. */
  readonly ask: (id: string) => Promise<NamedThing | null | void>;
}

const notes = useDocumentsStore.getState;
const folders = useFoldersStore.getState;
const tasks = useTasksStore.getState;
const projects = useTaskProjectsStore.getState;
const crm = useCrmStore.getState;

const note: NameSource = {
  known() {
    const { currentDocument, documents, treeDocuments, archivedDocuments } = notes();
    return [...(currentDocument ? [currentDocument] : []), ...treeDocuments, ...documents, ...archivedDocuments];
  },
  ask: (id) => documentsBackend.get(id),
};

const SOURCES = {
  note,
  vault_document: note,
  task: {
    known: () => [...tasks().tasks, ...tasks().archivedTasks, ...tasks().trashedTasks],
    ask: (id) => tasksBackend.get(id),
  },
  project: {
    known: () => [...projects().projects, ...projects().trashedProjects],
    async ask() {
      await Promise.all([projects().fetchProjects(), projects().fetchTrashedProjects()]);
    },
  },
  folder: {
    known: () => [...listUnifiedNoteFolders(), ...folders().archivedFolders],
    async ask() {
      await Promise.all([folders().fetchFolders(), folders().fetchArchivedFolders()]);
    },
  },
  flow: {
    known: () => [...crm().flows, ...crm().archivedFlows],
    async ask() {
      await Promise.all([!crm().hydrated && crm().fetchCrm(), crm().fetchArchivedFlows()]);
    },
  },
  flow_card: {
    known: () => [...crm().leads, ...crm().archivedLeads, ...crm().trashedLeads],
    ask: (id) => crmBackend.getLead(id),
  },
  tag: {
    known: () => useTagsStore.getState().tags,
    ask: () => useTagsStore.getState().fetchTags(),
  },
} as const satisfies Readonly<Record<string, NameSource>>;

export type NamedKind = keyof typeof SOURCES;

export function isNamedKind(kind: string): kind is NamedKind {
  return Object.hasOwn(SOURCES, kind);
}

/** The name of a thing, if the loaded lists have it. */
export function knownName(kind: NamedKind, id: unknown): string | null {
  const thing = SOURCES[kind].known().find((one) => one.id === id);
  return thing ? nameOf(thing) : null;
}

/** Null for what isn't there, or can't be asked for now. */
export async function askName(kind: NamedKind, id: unknown): Promise<string | null> {
  if (typeof id !== 'string' || id === '') return null;
  const known = knownName(kind, id);
  if (known !== null) return known;
  const source: NameSource = SOURCES[kind];
  const asked = await source.ask(id).catch(() => null);
  return asked ? nameOf(asked) : knownName(kind, id);
}

function nameOf({ title, name }: NamedThing): string {
  return withoutDirectionMarks(title ?? name ?? '').trim() || translateNow('editor.untitled');
}
