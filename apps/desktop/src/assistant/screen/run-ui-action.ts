/**
 * Runs the screen actions of the assistant. Until every check has passed nothing moves; what is refused says why, and how to ask
 * instead.
 */
import { textsOf, trimmedText, type UnknownRecord } from '@/domain/unknown-value';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { translateNow } from '../translate';
import { MAX_SPLIT_PANELS } from '@/workspace/notes/note-split-layout';
import { isRefusal, refused } from '../calls/tool-refusal';
import { validateToolArguments } from '../calls/check-arguments';
import type { ExportFormat } from '../activity/client-tool-items';
import { TURN_RECORD_LIMITS } from '../calls/turn-record-limits';
import { MODULE_ACTIONS, moduleUnavailable } from './module-actions';
import { SETTINGS_SECTIONS } from './settings-sections';
import { findUiAction, type UiModule } from './ui-actions';
import { breadcrumb, shownIn, type UiActionResult } from './ui-results';
import type { UiScreenPort } from './ui-screen-port';
import { findNamed } from './ui-targets';

export async function runUiAction(id: string, input: UnknownRecord, given?: UiScreenPort): Promise<UiActionResult> {
  const action = findUiAction(id);
  if (!action) return refused('ui_action_unknown', `Unknown screen action: ${id}.`);
  const checked = validateToolArguments(action.id, input, action.inputSchema);
  if (!checked.ok) return refused('invalid_tool_arguments', checked.error);
  const { args } = checked;
  // The stores of all modules come with it.
  const port = given ?? (await import('./ui-screen-port')).uiScreenPort;
  switch (action.id) {
    case 'ui.split_notes':
      return splitNotes(args, port);
    case 'ui.open_settings':
      return openSettings(args, port);
    case 'ui.export':
      return offerExport(args, port);
    default: {
      const module = moduleOf(action.id, args);
      if (!port.moduleEnabled(module)) return moduleOff(module);
      try {
        await port.ready(module);
      } catch (failure) {
        return moduleUnavailable(module, failure);
      }
      return MODULE_ACTIONS[action.id]({ module, input: args, port });
    }
  }
}

function moduleOf(id: string, input: UnknownRecord): UiModule {
  if (id === 'ui.apply_view') return 'flows';
  if (id === 'ui.open_item') return input['kind'] === 'task' ? 'tasks' : 'flows';
  // The schema lets nothing else through.
  return input['module'] as UiModule;
}

const moduleOff = (module: UiModule) =>
  refused('ui_module_off', `The ${module} module is turned off in this app. The person can turn it on in Settings.`);

// Notes

const NO_SUCH_NOTE = {
  missing: 'There is no note with the ID',
  deleted: 'There is no note with the ID',
  archived: 'This note is in the Trash:',
  forbidden: 'This note belongs to another account:',
  unavailable: 'This note could not be read now:',
} as const;

async function noteNamed(id: string, port: UiScreenPort) {
  const { status, title } = await port.findNote(id);
  if (status === 'ok') return { id, name: title };
  const text = `${NO_SUCH_NOTE[status]} ${id}. Find the right ID with search_workspace or list_titles.`;
  return refused(`ui_note_${status}`, text);
}

async function splitNotes(input: UnknownRecord, port: UiScreenPort): Promise<UiActionResult> {
  const ids = [...new Set(textsOf(input['ids']).map((id) => id.trim()))].filter((id) => id !== '');
  if (ids.length < 2) return refused('ui_split_needs_two', 'Send two different note IDs at least.');
  const open = port.openPanels();
  const panes = new Set([...open, ...ids]).size;
  if (panes > MAX_SPLIT_PANELS) {
    return refused(
      'ui_split_full',
      `Split view holds four notes and ${open.length} are open. Nothing was closed: ask the person to close a pane first, or send fewer notes.`,
    );
  }
  const notes = [];
  for (const id of ids) {
    const note = await noteNamed(id, port);
    if (isRefusal(note)) return note;
    notes.push(note);
  }
  port.splitNotes(ids);
  const [first] = notes;
  return shownIn('notes', [translateNow('split.title', { n: panes })], {
    ...(first && { target: { kind: 'note', id: first.id, ...(first.name && { label: first.name }) } }),
    note: 'The notes appear side by side once the note shown alone is saved. If that save fails, the person sees the error and the split does not open.',
  });
}

// Settings

function openSettings(input: UnknownRecord, port: UiScreenPort): UiActionResult {
  const wanted = trimmedText(input['section']);
  const id = wanted.toLowerCase();
  const section = SETTINGS_SECTIONS.get(id);
  if (!section) {
    const names = [...SETTINGS_SECTIONS.keys()].join(', ');
    return refused('ui_settings_unknown', `Settings has no "${wanted}" section. Its sections are: ${names}.`);
  }
  port.openSettings(id);
  return { status: 'ok', shown: breadcrumb(translateNow('settings.title'), translateNow(section.labelKey)) };
}

// Exports

async function offerExport(input: UnknownRecord, port: UiScreenPort): Promise<UiActionResult> {
  const id = trimmedText(input['id']);
  const target = input['kind'] === 'flow' ? 'flow' : 'note';
  const found = await (target === 'flow' ? flowNamed(id, port) : noteNamed(id, port));
  if (isRefusal(found)) return found;
  const name = found.name.trim().slice(0, TURN_RECORD_LIMITS.appActionLabel);
  const label = name === '' ? {} : { label: name };
  return {
    status: 'ok',
    module: target === 'flow' ? 'flows' : 'notes',
    shown: name,
    target: { kind: target, id: found.id, ...label },
    note: 'Nothing was exported yet. A button under your reply exports it when the person presses it and picks where to save. Say that.',
    offer: { kind: 'export', target, id: found.id, format: input['format'] as ExportFormat, ...label },
  };
}

async function flowNamed(name: string, port: UiScreenPort) {
  if (!port.moduleEnabled('flows')) return moduleOff('flows');
  try {
    await port.ready('flows');
  } catch (failure) {
    return refused(
      'ui_module_unavailable',
      `flows could not be loaded: ${personFacingMessage(failure)}. Nothing was offered.`,
    );
  }
  const flow = findNamed(port.flows(), name);
  if (flow === 'ambiguous') {
    const text = `More than one Flow is named "${name}". Use its ID from workspace.get_map.`;
    return refused('ui_target_ambiguous', text);
  }
  return flow ?? refused('ui_target_missing', `There is no Flow "${name}". Read the IDs with workspace.get_map.`);
}
