/** What the editor keeps beside the text of a task or a card: older versions, and transcripts. */
import { type BackendModule, mutation, query } from '../backend-module';
import type { Database, Row } from '../database';

/**
 * Keeps versions and transcriptions in two tables whose rows name their owner by module and entity
 * id. Lists read a whole table and narrow it to one owner. Versions are only added and listed
 * here, while a transcription can also be changed through the id of its row.
 */
interface OfEntity {
  readonly module: 'task' | 'lead';
  readonly entityId: string;
}

interface Version extends OfEntity {
  readonly title: string;
  readonly content: string;
  readonly origin?: string;
}

interface Transcription extends OfEntity {
  readonly text: string;
  /**
   * In a list request, undefined, null and an empty string all mean no narrowing by block, so
   * entries without a block come along too.
   */
  readonly blockId?: string | null;
}

const versionsOf = (db: Database) => db.table<Version>('entityVersions');
const transcriptionsOf = (db: Database) => db.table<Transcription>('entityTranscriptions');

export const entityEditor: BackendModule = {
  listVersions: query(({ db }, entity: OfEntity) => ofEntity(versionsOf(db).all(), entity)),
  createVersion: mutation(({ db }, version: Version) => versionsOf(db).insert(version)),
  listTranscriptions: query(({ db }, { blockId, ...entity }: OfEntity & Pick<Transcription, 'blockId'>) =>
    ofEntity(transcriptionsOf(db).all(), entity).filter((entry) => !blockId || entry.blockId === blockId),
  ),
  createTranscription: mutation(({ db }, sent: Transcription) => transcriptionsOf(db).insert(sent)),
  updateTranscription: mutation(({ db }, { entryId, ...changes }: Partial<Transcription> & { entryId: string }) => {
    // An unknown id ends here with an error before patch is called. The entryId is split from the
    // changes, so it isn't written into the row.
    if (!transcriptionsOf(db).get(entryId)) throw new Error('Transcription not found');
    return transcriptionsOf(db).patch(entryId, changes);
  }),
};

function ofEntity<Kept extends OfEntity>(rows: readonly Row<Kept>[], { module, entityId }: OfEntity) {
  // Both must match, since the id alone doesn't name an owner: task 7 and lead 7 are kept apart.
  return rows.filter((row) => row.module === module && row.entityId === entityId);
}
