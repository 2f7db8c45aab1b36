/** Drafts of what people want to tell those who make the app. An assistant writes one, and only the person sends it. */
import { type BackendModule, mutation } from '../backend-module';
import type { Database } from '../database';

interface Draft {
  readonly kind: 'idea' | 'report';
  readonly text: string;
}

export const draftsOf = (db: Database) => db.table<Draft>('feedbackDrafts');

export const feedback: BackendModule = {
  /** There is one of each kind, and nobody opens it here. */
  saveDraft: mutation(({ db, origin }, draft: Draft) => {
    const before = draftsOf(db)
      .all()
      .find(({ kind }) => kind === draft.kind);
    const kept = before ? draftsOf(db).patch(before._id, draft) : draftsOf(db).insert(draft);
    return { ...kept, replaced: before !== undefined, reviewUrl: `${origin}/account/ideas?draft=${kept._id}` };
  }),
};
