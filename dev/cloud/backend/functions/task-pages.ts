/** The list of tasks, page by page. */
import { type BackendModule, query } from '../backend-module';
import { type PageRequest, paginate } from '../paginate';
import { isLive, tasksOf } from '../tasks/stored-tasks';

export const taskPages: BackendModule = {
  listActive: query(({ db }, { paginationOpts }: { paginationOpts: PageRequest }) => {
    const live = tasksOf(db).all().filter(isLive);
    return paginate(
      live.toSorted((a, b) => a.orderIndex - b.orderIndex),
      paginationOpts,
    );
  }),
};
