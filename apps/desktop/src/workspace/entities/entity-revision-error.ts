/** The entity changed on the server since the state on which a write was based. Nothing was written. */
import { translateNow } from '@/workspace/translate';

export class EntityRevisionError extends Error {
  override readonly name = 'EntityRevisionError';

  constructor() {
    super(translateNow('draftState.revisionChanged'));
  }
}
