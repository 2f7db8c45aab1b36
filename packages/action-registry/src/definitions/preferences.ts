/**
 * The person's preferences. All are synced with the account except the appearance, which belongs to one device, so the
 * app there changes it.
 */
import { action } from '../action';
import { idString, LIST_CURSOR } from '../define';
import { flag, list, number, object, oneOfWords, text } from '../json-schema';

/**
 * Shared fields of the setters below, which spread it first and then add their own title, verb and
 * inputSchema. A key written after the spread wins, so an action that differs in scope, risk or
 * backend must set that key below the spread. The const assertion keeps values such as
 * 'reversible' as literal types; without it they would widen to string.
 */
const write = {
  domain: 'preferences',
  scope: 'preferences.write',
  risk: 'reversible',
  result: 'entity',
  handlerBackend: 'backend',
} as const;

/**
 * In each entry the id is the domain, a dot and the verb, as in 'preferences.set_favorite' with
 * verb 'set_favorite'. Keep the three in step when renaming. Descriptions also quote tool names,
 * so renaming quenvarlis_set_favorite means editing the text of set_favorite_folders too.
 */
export const preferenceActions = [
  action('preferences.get', 'quenvarlis_get_preferences', function () {
    // Spelled out instead of spreading write, because its scope and risk are those of a read. The
    // cursor is not listed as required, so a call may pass no arguments.
    return {
      title: 'Obtener preferencias',
      description: 'Get synced user preferences.',
      domain: 'preferences',
      verb: 'get',
      scope: 'preferences.read',
      risk: 'read',
      result: 'entity',
      handlerBackend: 'backend',
      inputSchema: object({ cursor: LIST_CURSOR }),
    };
  }),
  action('preferences.set_app_settings', 'quenvarlis_set_app_settings', function () {
    // The fields listed here are the allowlist that the description promises. A new setting has to
    // be added in both places, or callers are told something the schema does not accept.
    const appSettings = object({
      minimizeToTray: flag('Keep the app in the tray when its window is closed.'),
      showNotifications: flag('Show notifications.'),
      hotkeyMode: oneOfWords(
        ['toggle', 'hold'],
        'How the dictation key works: press once to start and stop, or hold it.',
      ),
      apiMode: oneOfWords(['cloud', 'byok'], "cloud uses the cloud service, byok the person's own provider keys."),
    });
    // The values sit one level down, under the required settings key, as in { settings: {
    // hotkeyMode: 'hold' } }. set_appearance takes its fields at the top level instead.
    return {
      ...write,
      title: 'Guardar ajustes de la app',
      description:
        'Update allowlisted app settings only: close to tray, notifications, hold or toggle mode of the dictation key, and API mode. Arbitrary keys are rejected. Global keyboard shortcuts are not changed here: only the person changes them, in Settings > Shortcuts.',
      verb: 'set_app_settings',
      inputSchema: object({ settings: appSettings }, ['settings']),
    };
  }),
  action('preferences.set_appearance', 'quenvarlis_set_appearance', function () {
    // No field here is required, so a call can carry a single change. A widgetSize of 0.65 or 1.5
    // is still accepted, while 0.5 or 2 falls outside the range.
    const appearance = object({
      theme: oneOfWords(['light', 'dark', 'system']),
      skin: oneOfWords([
        'original',
        'canopy',
        'rose-atelier',
        'midnight-navy',
        'signal-orange',
        'code-deck',
        'manga-margin',
      ]),
      language: oneOfWords(
        ['en', 'es', 'it', 'pt-BR', 'de', 'fr', 'id', 'tr', 'uk', 'ru', 'ko', 'zh-Hans', 'system'],
        'Interface language, or system to follow the computer.',
      ),
      motion: oneOfWords(['full', 'reduce', 'off', 'system']),
      transparency: flag('Translucent surfaces on or off.'),
      widgetVariant: oneOfWords(
        ['default', 'pulso', 'gato'],
        "The widget's look: default is the compact one, pulso and gato are animated.",
      ),
      widgetSize: number({ minimum: 0.65, maximum: 1.5 }, "Size of the widget's figure, 1 is normal."),
    });
    // The handler backend is overridden to 'desktop' because this change belongs to one device,
    // and the surfaces are narrowed to match. The schema is copied so that minProperties can be
    // added: {} is rejected, while { theme: 'dark' } passes even though no single field is
    // mandatory.
    return {
      ...write,
      title: 'Cambiar la apariencia de la app',
      description:
        "Change how Quenvarlis looks on this device, as Settings > Appearance and General do: theme (light, dark or system), skin, interface language, motion, transparency, and the widget's look and size. Send only what changes. It applies as soon as the person accepts it.",
      verb: 'set_appearance',
      handlerBackend: 'desktop',
      surfaces: ['assistant', 'desktop'],
      inputSchema: { ...appearance, minProperties: 1 },
    };
  }),
  action('preferences.set_grammar_check', 'quenvarlis_set_grammar_check', function () {
    // The flag is required and carries the wanted state, so a call says on or off outright and
    // does not flip whatever is stored.
    return {
      ...write,
      title: 'Configurar revisión gramatical',
      description: 'Enable or disable grammar check preferences.',
      verb: 'set_grammar_check',
      inputSchema: object({ grammarCheck: flag() }, ['grammarCheck']),
    };
  }),
  // Replaces the whole library, so it can lose prompts and counts as a deletion.
  action('preferences.set_custom_prompts', 'quenvarlis_set_custom_prompts', function () {
    // The four fields must all be present, yet each may be an empty string: icon: '' passes, and
    // leaving icon out does not.
    const prompt = object({ id: text(0, 100), name: text(0, 200), prompt: text(0, 10_000), icon: text(0, 100) }, [
      'id',
      'name',
      'prompt',
      'icon',
    ]);
    // Scope and risk come after the spread so that they replace the milder values of write. Since
    // the list is the whole new library, adding one prompt to twelve means sending thirteen, and
    // an empty list passes the schema and leaves no prompts.
    return {
      ...write,
      title: 'Guardar prompts personalizados',
      description: "Replace the user's custom prompt library.",
      verb: 'set_custom_prompts',
      scope: 'preferences.delete',
      risk: 'destructive',
      inputSchema: object({ prompts: list(prompt, 0, 100, 'The whole new library.') }, ['prompts']),
    };
  }),
  action('preferences.set_notes_view', 'quenvarlis_set_notes_view', function () {
    // Mode and sort are free text of up to 64 characters, not a fixed set of words, so a
    // misspelled value gets through this schema.
    return {
      ...write,
      title: 'Guardar vista de notas',
      description: 'Persist notes view preferences.',
      verb: 'set_notes_view',
      inputSchema: object({ notesView: object({ mode: text(0, 64), sort: text(0, 64) }) }, ['notesView']),
    };
  }),
  action('preferences.set_crm_ui', 'quenvarlis_set_crm_ui', function () {
    // Only the crmUi wrapper is required; the currency and the active flow can each be sent
    // without the other.
    return {
      ...write,
      title: 'Guardar UI de flujos',
      description: 'Persist Flows UI preferences.',
      verb: 'set_crm_ui',
      inputSchema: object({ crmUi: object({ baseCurrency: text(0, 16), activeFlowId: text(0, 200) }) }, ['crmUi']),
    };
  }),
  action('preferences.set_folder_order', 'quenvarlis_set_folder_order', function () {
    // The order is carried by the position of each ID in the array, so it must be sent in the
    // wanted sequence. Up to 500 IDs fit, and an empty list is accepted.
    return {
      ...write,
      title: 'Guardar orden de carpetas preferido',
      description: 'Persist preferred folder order in user preferences.',
      verb: 'set_folder_order',
      inputSchema: object({ orderedIds: list(text(0, 200), 0, 500, 'Folder IDs in the preferred order.') }, [
        'orderedIds',
      ]),
    };
  }),
  action('preferences.set_favorite_folders', 'quenvarlis_set_favorite_folders', function () {
    // Replaces the pinned folders as a set, so an ID left out of folderIds is no longer pinned.
    // The description sends single changes to quenvarlis_set_favorite, which leaves the other pins
    // alone.
    return {
      ...write,
      title: 'Guardar carpetas favoritas',
      description:
        'Replace which folders are pinned, in order. To pin or unpin one item (folder, note, task, card, project or Flow) use quenvarlis_set_favorite instead.',
      verb: 'set_favorite_folders',
      inputSchema: object({ folderIds: list(text(0, 200), 0, 100, 'IDs of the pinned folders, in order.') }, [
        'folderIds',
      ]),
    };
  }),
  action('preferences.set_favorite', 'quenvarlis_set_favorite', function () {
    // Marked idempotent because pinned names the end state: sending true twice leaves the item
    // pinned, where a toggle would undo itself. The kind goes with the ID to say which sort of
    // item is meant, so all three fields are required.
    return {
      ...write,
      title: 'Fijar o quitar de favoritas',
      description:
        "Pin one item to the person's favorites in the sidebar, or unpin it, the same as Fijar in its menu. Works for a folder, note, task, Flow card, task project or Flow. Everything else pinned stays as it is.",
      verb: 'set_favorite',
      idempotent: true,
      inputSchema: object(
        {
          kind: oneOfWords(['folder', 'note', 'task', 'flow_card', 'task_project', 'flow'], 'What the item is.'),
          id: idString('ID of the item.'),
          pinned: flag('true pins it, false unpins it.'),
        },
        ['kind', 'id', 'pinned'],
      ),
      effects: 'Adds or removes one entry of the favorites list.',
    };
  }),
];
