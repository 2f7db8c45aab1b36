/** What a screen action answers. Its texts are for the model, save the names in `shown`, which the person reads on the screen, too. */
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '../translate';
import type { EntityReference, ToolRefusal } from '../calls/turn-types';
import type { ExportAction } from '../activity/client-tool-items';
import type { UiModule } from './ui-actions';

interface UiActionDone {
  readonly status: 'ok';
  readonly module?: UiModule;
  /** What the screen shows now, from the module inwards. */
  readonly shown: string;
  readonly target?: EntityReference;
  readonly note?: string;
  /** A button for under the reply. */
  readonly offer?: ExportAction;
}

export type UiActionResult = UiActionDone | ToolRefusal;

const MODULE_NAMES: Readonly<Record<UiModule, TextKey>> = {
  notes: 'nav.notes',
  tasks: 'nav.tasks',
  flows: 'nav.crm',
  graph: 'nav.graph',
};

export function shownIn(
  module: UiModule,
  crumbs: readonly string[],
  more: Omit<UiActionDone, 'status' | 'module' | 'shown'> = {},
): UiActionDone {
  return { status: 'ok', module, shown: breadcrumb(translateNow(MODULE_NAMES[module]), ...crumbs), ...more };
}

export function breadcrumb(...crumbs: readonly string[]): string {
  return crumbs.join(' › ');
}
