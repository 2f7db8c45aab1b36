/** Notes that are made for a card, and the files that lie with it. */
import { type BackendModule, mutation, query } from '../backend-module';
import type { Database } from '../database';
import { linksOf } from '../functions/entity-links';
import { addNote } from '../notes/stored-notes';
import { cardOf } from './stored-crm';

interface LinkedNote {
  readonly cardId: string;
  readonly title: string;
  readonly content: string;
  readonly folderId?: string;
  /** Sent again, it makes no second note. */
  readonly requestId: string;
}

interface Attachment {
  readonly cardId: string;
  readonly name: string;
}

const attachmentsOf = (db: Database) => db.table<Attachment>('crmAttachments');

export const cardBelongings: BackendModule = {
  createLinkedNote: mutation(({ account, cloud, db }, { cardId, requestId, ...sent }: LinkedNote) => {
    // Throws before the note is written when the card is missing or purged, so that no note is
    // made for a card that isn't there. An archived card is still accepted.
    const toId = cardOf(db, cardId)._id;
    const note = addNote(cloud, account, { ...sent, captureRequestId: requestId });
    const links = linksOf(db);
    // A request that is sent again gets the note it made before, which already has its link.
    // Without this check that note would be linked twice. The check looks only at where a link
    // comes from, not at where it leads.
    const isLinked = links.all().some(({ fromId }) => fromId === note._id);
    if (!isLinked) links.insert({ fromType: 'note', fromId: note._id, toType: 'lead', toId });
    return note;
  }),
  listCardAttachments: query(({ db }, { cardId }: Pick<Attachment, 'cardId'>) =>
    attachmentsOf(db)
      .all()
      .filter((file) => file.cardId === cardId),
  ),
  deleteCardAttachment: mutation(({ db }, { id }: { id: string }) => {
    // Deleting the same attachment twice fails the second time, since `remove` gives false for an
    // id without a row.
    if (!attachmentsOf(db).remove(id)) throw new Error('Attachment not found');
    return { ok: true, id };
  }),
};
