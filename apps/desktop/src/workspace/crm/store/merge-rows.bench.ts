/** One card that changed on another device, among as many as a busy year leaves: the board must not stop for it. */
import { bench } from 'vitest';
import type { CrmLead } from '../flow-records';
import { normalizeCrmLead } from '../normalize-card';
import { mergeChangedRows } from './merge-rows';

const timeOf = (minute: number) => new Date(Date.UTC(2030, 0, 1) + minute * 60_000).toISOString();
const cardOf = (index: number, minute: number) =>
  normalizeCrmLead({ id: `card-${index}`, name: `Card ${index}`, flowId: 'f', updatedAt: timeOf(minute) }) as CrmLead;

const leads = Array.from({ length: 5_000 }, (_, index) => cardOf(index, 5_000 - index));
const cursors = { leadsSyncCursor: 0, flowsSyncCursor: 0, activitiesSyncCursor: 0, tasksSyncCursor: 0 };
const nothing = { flows: [], activities: [], removedLeadIds: [], removedFlowIds: [], removedActivityIds: [] };
let minute = 5_000;

bench('one of 5,000 cards', () => {
  mergeChangedRows({ flows: [], activities: [], leads, ...cursors }, { ...nothing, leads: [cardOf(2_500, ++minute)] });
});
