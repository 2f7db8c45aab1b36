/** The workspace as a graph: who is there, and what leads from one to the other. */
import { noteInternalReferences, noteWikiLinkTargets } from '@quenvarlis/api-client';
import { type BackendModule, query } from '../backend-module';
import { cardsOf, flowsOf, isLive as isLiveInFlow, isShownCard } from '../crm/stored-crm';
import type { Database, Row } from '../database';
import { type Note, notesOf } from '../notes/stored-notes';
import { type PageRequest, paginate } from '../paginate';
import { isLive, projectsOf, tasksOf } from '../tasks/stored-tasks';
import { tagLinksOf, tagsOf } from './tags';

/**
 * Answers queries with what a graph of the workspace is drawn from: notes, tasks, cards and flows
 * as nodes, and the ids, wiki links and tag links that join them. Notes, tasks and tag links come
 * a page at a time, while flows, cards, projects and tag names come whole. Small helpers decide
 * which rows are live, and both the lists and the counts go through the same rules, so the two
 * agree. Nothing here writes to the database.
 */
interface Paged {
  readonly paginationOpts: PageRequest;
}

type Domain = 'notes' | 'tasks' | 'leads' | 'tags';

export const graphProjection: BackendModule = {
  /** The one that changed last comes first. */
  listNotes: query(({ db }, { source = 'all', paginationOpts }: Paged & { source?: string }) => {
    // The source is checked before the list is cut into pages, so a page isn't thinned out
    // afterwards.
    const notes = liveNotes(db).filter((note) => source === 'all' || sourceOf(note) === source);
    const list = paginate(
      notes.toSorted((a, b) => b.updatedAt - a.updatedAt),
      paginationOpts,
    );
    // Content is searched for links only in the notes of this page, after the cut.
    return { ...list, page: list.page.map(noteNode) };
  }),
  listTasks: query(({ db }, { paginationOpts }: Paged) => {
    const list = paginate(tasksOf(db).all().filter(isLive), paginationOpts);
    const node = ({ _id: id, title, status, projectId, leadId }: (typeof list.page)[number]) => ({
      id,
      title,
      status,
      projectId,
      leadId,
    });
    return { ...list, page: list.page.map(node) };
  }),
  listFlows: query(({ db }) => ({
    flows: namesOf(flowsOf(db).all().filter(isLiveInFlow)),
    cards: liveCards(db).map(({ _id: id, name: title, flowId, stage }) => ({ id, title, flowId, stage })),
  })),
  listTaskProjects: query(({ db }) => namesOf(liveProjects(db))),
  listTagProjection: query(({ db }) => namesOf(tagsOf(db).all())),
  listTagLinksPage: query(({ db }, { entityType, paginationOpts }: Paged & { entityType?: string }) => {
    const links = tagLinksOf(db)
      .all()
      .filter((link) => entityType === undefined || link.entityType === entityType);
    // The names of all tags go along with each page of links, so a tagId can be resolved whatever
    // page it is on.
    return { ...paginate(links, paginationOpts), tags: namesOf(tagsOf(db).all()) };
  }),
  /** How many there are of each source, in this page. */
  sourceCountPage: query(({ db }, { domain, paginationOpts }: Paged & { domain: Domain }) => {
    // The counts cover this page alone, so a client has to add up the pages. A page of ['inbox',
    // 'p1', 'inbox'] gives { inbox: 2, p1: 1 }.
    const { page, ...rest } = paginate(SOURCES[domain](db), paginationOpts);
    return { ...rest, counts: Object.fromEntries([...new Set(page)].map((source) => [source, countOf(page, source)])) };
  }),
};

/**
 * Each function gives one string per row and keeps duplicates, because the counts are made from
 * the repeats.
 */
const SOURCES: Readonly<Record<Domain, (db: Database) => readonly string[]>> = {
  notes: (db) => liveNotes(db).map(sourceOf),
  tasks: (db) =>
    tasksOf(db)
      .all()
      .filter(isLive)
      .map(({ projectId }) => projectId ?? 'inbox'),
  leads: (db) => liveCards(db).map(({ flowId }) => flowId),
  // One entry for each link, so a tag that nothing carries doesn't turn up in the counts.
  tags: (db) =>
    tagLinksOf(db)
      .all()
      .map(({ tagId }) => tagId),
};

const countOf = (all: readonly string[], one: string) => all.filter((source) => source === one).length;
const liveNotes = (db: Database) =>
  notesOf(db)
    .all()
    .filter(({ archivedAt }) => !archivedAt);
const liveCards = (db: Database) =>
  cardsOf(db)
    .all()
    .filter((card) => isShownCard(db, card));
const liveProjects = (db: Database) =>
  projectsOf(db)
    .all()
    .filter(({ deletedAt }) => !deletedAt);

function namesOf(rows: readonly Row<{ readonly name: string }>[]) {
  return rows.map(({ _id: id, name }) => ({ id, name }));
}

/**
 * A note without a source was written by hand. Any source other than the two spoken ones falls
 * under 'imports', including one that is added later.
 */
function sourceOf({ source }: Note): string {
  if (source === undefined) return 'manual';
  return source === 'dictation' || source === 'transcription' ? 'transcriptions' : 'imports';
}

function noteNode(note: Row<Note>): object {
  // A missing folderId becomes null, so the node has the key either way.
  const { _id: id, title, content, folderId = null, updatedAt } = note;
  const references = noteInternalReferences(content);
  return {
    id,
    title,
    folderId,
    source: sourceOf(note),
    updatedAt,
    links: noteWikiLinkTargets(content),
    internalReferences: references,
  };
}
