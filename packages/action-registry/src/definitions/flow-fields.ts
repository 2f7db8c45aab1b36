/**
 * The fields that a Flow adds to its cards, such as Owner, Budget or Priority. "flow_cards.set_fields" stands here too:
 * it writes values on one card, while the others read or change the field list of the Flow.
 */
import { action } from '../action';
import { dataOutput, idString, LIST_CURSOR, openObject } from '../define';
import { anything, flag, integer, list, matching, nullable, object, oneOfWords, text } from '../json-schema';

/**
 * Spread first in the definitions that only read, so a key written after `...read` replaces the
 * one set here. The object carries no verb, title or schema, which differ per action.
 */
const read = { domain: 'flow_fields', scope: 'flows.read', risk: 'read', handlerBackend: 'backend' } as const;
/**
 * Spread first in the definitions that change something. `reversible` fits trashing a field too,
 * because its values stay stored and flow_fields.restore brings them back. flow_cards.set_fields
 * replaces `domain` after the spread but keeps this scope and risk.
 */
const write = { domain: 'flow_fields', scope: 'flows.write', risk: 'reversible', handlerBackend: 'backend' } as const;

/**
 * The literal types come from `as const`. A new kind here also becomes one that can be created,
 * since the list below removes only `person`: 16 kinds here leave 15 there. The value forms are
 * spelled out by hand in the text of flow_cards.set_fields, so a new kind needs its form added
 * there as well.
 */
export const FLOW_FIELD_KINDS = [
  'text',
  'textarea',
  'tel',
  'email',
  'date',
  'tags',
  'number',
  'percent',
  'currency',
  'person',
  'select',
  'multi',
  'checklist',
  'file',
  'boolean',
  'relation',
] as const;

/** Owner and Contact come with the Flow, so nobody creates a person field. */
const OWN_FIELD_KINDS = FLOW_FIELD_KINDS.filter((kind) => kind !== 'person');

/** A card's own columns, which a Flow shows or hides. */
export const FLOW_CARD_COLUMNS = [
  'value',
  'close_date',
  'company',
  'phone',
  'email',
  'probability',
  'source',
  'country',
  'address',
  'revenue_kind',
  'billing_cadence',
  'tags',
] as const;

/**
 * Kept apart from the schema so that create can append its default to the same sentence. Update
 * uses it bare, because a visibility left out there means no change and not `when_set`.
 */
const VISIBILITY = 'always shows the field on every card, when_set only on cards that have a value, never hides it.';
/**
 * Builds the three-word choice with the given description, so create and update accept the same
 * words while their descriptions differ.
 */
const visibility = (description: string) => oneOfWords(['always', 'when_set', 'never'], description);

/**
 * Shared by the actions that work on the field list of one Flow. flow_fields.get writes its own,
 * because there the ID is an alternative to `cardId`.
 */
const flowId = idString('Flow ID.');
/**
 * Takes either form, so a caller can pass back what flow_fields.get returned. The limit of 256 is
 * above the 120 of `label`, so any name that can be created also fits here.
 */
const field = text(1, 256, 'The field ID, or its exact name as the tools return it.');
/**
 * Create requires it. Update takes it as the new name, while `field` says which field is meant.
 */
const label = text(1, 120, 'Field name the user sees.');

/**
 * Spread into both create and update, and none of these keys is in their required lists. Options
 * are replaced as a whole: with High, Medium and Low stored, sending High and Low retires Medium,
 * and sending High, Mid and Low retires Medium and adds Mid as a new choice. The currency pattern
 * takes three capitals, so `USD` passes and `usd` does not.
 */
const fieldSettings = {
  options: list(
    text(1, 120),
    0,
    100,
    'Choices of a select or multi field, by name and in order. On update this is the whole list: a choice left out is retired, and cards that had it still hold it. A choice with a new name is a new choice, not a rename.',
  ),
  currency: matching('^[A-Z]{3}$', 3, 3, 'ISO currency code of a currency field, such as USD.'),
  visibility: visibility(VISIBILITY),
  pinned: flag('Pinned fields show on the card in the board. At most 3 per Flow.'),
  required: flag('A required field is always shown and marked as required.'),
};

/**
 * Input of trash and restore alike. The Flow is needed beside the field because the field may be
 * given by name, and a name only identifies a field within its Flow.
 */
const oneField = object({ flowId, field }, ['flowId', 'field']);

/**
 * Shape of a field in the replies of this domain. `options` and `currency` are left out of the
 * second list because only some kinds have them: a text field has neither.
 */
const fieldRecord = openObject(
  {
    id: text(),
    label: text(),
    kind: text(),
    options: list(text()),
    currency: text(),
    visibility: text(),
    pinned: flag(),
    required: flag(),
  },
  ['id', 'label', 'kind', 'visibility', 'pinned', 'required'],
);

/** Whether a write was applied, stored and read back. */
const outcome = { applied: flag(), persisted: flag(), verified: flag() };
/**
 * Reply of create, update, trash and restore: the field after the write, together with the three
 * flags. One shape lets a caller check the result in the same way whichever write it made.
 */
const fieldWriteOutput = dataOutput({ flowId: text(), field: fieldRecord, ...outcome });

/**
 * Each entry pairs a dotted action name with a tool name, and the descriptions point to one
 * another by tool name. Renaming a tool therefore means changing those texts too. The usual path
 * they describe is to read the fields, create one that is lacking, then fill it on a card.
 */
export const flowFieldActions = [
  action('flow_fields.get', 'quenvarlis_get_flow_fields', function () {
    // `cardId` and `flowId` are both optional to the schema, and the rule to send just one stands
    // in the description. In the reply `cardId` is outside the required list, since a call by Flow
    // has no card, and `flowId` is present but may be null. LIST_CURSOR lets a long field list be
    // read in pages.
    return {
      ...read,
      title: 'Leer los campos de un flujo o de una tarjeta',
      description:
        'Read the fields of a Flow. With cardId it returns every field of that card with its current value, Owner and Contact among them; with flowId, the field list of the Flow alone. Fields come in the order the card shows them, each with its type, its choices, whether it is always shown, shown only when filled or hidden, pinned to the board card, or required. Values come ready to read: a choice by its name, a person as "me" or a name, a date as YYYY-MM-DD. Call it before filling, creating or editing fields. Name, amount, stage and close date are not among the fields: read them with quenvarlis_get_flow_card.',
      verb: 'get',
      result: 'entity',
      inputSchema: object({
        cardId: idString("Flow card ID, to read that card's values. Send this or flowId, not both."),
        flowId: idString('Flow ID, to read the field list of the Flow.'),
        cursor: LIST_CURSOR,
      }),
      outputSchema: dataOutput({ flowId: nullable(text()), cardId: text(), fields: list(fieldRecord) }, [
        'flowId',
        'fields',
      ]),
    };
  }),
  action('flow_cards.set_fields', 'quenvarlis_set_flow_card_fields', function () {
    // Left open to any JSON value because the right form depends on the kind of the field, and the
    // input carries only its ID or name. The text therefore has to state the form per kind: a
    // percent of 45 is sent as 45, not as "45", and null empties the field.
    const fieldValue = anything(
      'The new value, in the form of the field type. null empties any field. text, textarea, tel, email: a string. number, percent: a JSON number, never text; percent goes from 0 to 100. currency: a JSON number, or {amount, currency}. date: YYYY-MM-DD. boolean: true or false. select: one choice name, as the field lists it. multi: an array of choice names. person: "me" for the user\'s own account, or a person\'s name. tags: an array of existing tag names. checklist: an array of strings or of {text, checked}. relation: an array of {type: "note", "task" or "lead", id}. file fields are filled in the app.',
    );
    // `domain` comes after the spread so that it replaces `flow_fields`. A call takes 1 to 20
    // fields, so 45 changes need three calls of 20, 20 and 5. `saved` and `failed` are separate
    // lists so that the reply can tell which fields were stored when others were not.
    return {
      ...write,
      title: 'Rellenar campos de una tarjeta',
      description:
        'Fill, change or empty several fields of one card in one call. Read the fields first with quenvarlis_get_flow_fields and name each by its ID or exact name. Use it to assign the Owner or the Contact of a card: both are person fields, so the value is "me" for the user\'s own account or the person\'s name. Only the fields sent change. Create a field that the Flow does not have yet with quenvarlis_create_flow_field first.',
      domain: 'flow_cards',
      verb: 'set_fields',
      result: 'entity',
      inputSchema: object(
        {
          cardId: idString('Flow card ID.'),
          fields: list(
            object({ field, value: fieldValue }, ['field', 'value']),
            1,
            20,
            'The fields to change, each one once, with its new value.',
          ),
        },
        ['cardId', 'fields'],
      ),
      outputSchema: dataOutput({
        cardId: text(),
        saved: list(openObject()),
        failed: list(openObject()),
        ...outcome,
      }),
      examples: [
        {
          title: 'Assign the card to the user and name its contact',
          input: {
            cardId: 'card_123',
            fields: [
              { field: 'Owner', value: 'me' },
              { field: 'Contact', value: 'Laura Gómez' },
            ],
            request_id: 'card-fields-1',
          },
        },
      ],
      effects:
        'Writes each value on the card. Rules the user set up on the Flow can run when a number, percent, currency or date field changes.',
    };
  }),
  action('flow_fields.create', 'quenvarlis_create_flow_field', function () {
    // `visibility` must stay below `...fieldSettings`, as the later key wins and carries the text
    // with the default. Moved above, the default would vanish from the description. A select is
    // created with its choices in the same call, through `options`.
    return {
      ...write,
      title: 'Crear un campo en un flujo',
      description:
        'Add a new field to every card of one Flow, for example a Budget currency field or a Priority select with its choices. The field starts empty on every card. List the fields first with quenvarlis_get_flow_fields so that none is repeated, and fill the new one on a card with quenvarlis_set_flow_card_fields.',
      verb: 'create',
      result: 'entity',
      inputSchema: object(
        {
          flowId,
          label,
          kind: oneOfWords(
            OWN_FIELD_KINDS,
            'Field type. select holds one choice, multi several. Person fields, such as Owner and Contact, come with the Flow and are not created here.',
          ),
          ...fieldSettings,
          visibility: visibility(`${VISIBILITY} Defaults to when_set.`),
        },
        ['flowId', 'label', 'kind'],
      ),
      outputSchema: fieldWriteOutput,
      examples: [
        {
          title: 'A Priority field with three choices',
          input: {
            flowId: 'flow_123',
            label: 'Priority',
            kind: 'select',
            options: ['High', 'Medium', 'Low'],
            request_id: 'flow-field-create-1',
          },
        },
      ],
      effects: "Creates the field and adds it to the Flow's field list, where every app shows it.",
    };
  }),
  action('flow_fields.update', 'quenvarlis_update_flow_field', function () {
    // Only `flowId` and `field` are required, and a key left out keeps its present setting.
    // `position` counts from 1: with fields A, B, C and D, moving C to 1 gives C, A, B, D. The
    // kinds offered exclude `person`, so an existing field cannot be turned into one.
    return {
      ...write,
      title: 'Editar un campo de un flujo',
      description:
        'Change one field of a Flow: its name, its type or its choices, whether it is always shown, shown only when filled or hidden, pinned to the board card or required, or its position in the card. Only what is sent changes. Changing the type keeps what each card had: a value that does not fit the new type stays stored and the card asks the user to review it. Find the field with quenvarlis_get_flow_fields.',
      verb: 'update',
      result: 'entity',
      inputSchema: object(
        {
          flowId,
          field,
          label,
          kind: oneOfWords(
            OWN_FIELD_KINDS,
            'New field type. Stored values that do not fit it stay stored and ask for review. A field does not become a person field.',
          ),
          ...fieldSettings,
          position: integer(
            { minimum: 1, maximum: 64 },
            'Place of the field in the card, 1 for the first. The other fields keep their order around it.',
          ),
        },
        ['flowId', 'field'],
      ),
      outputSchema: fieldWriteOutput,
      examples: [
        {
          title: 'Hide a field without losing its values',
          input: { flowId: 'flow_123', field: 'Budget', visibility: 'never', request_id: 'flow-field-update-1' },
        },
      ],
      effects:
        'Updates the field for every card of the Flow. A type or choices change re-reads the stored values in the background.',
    };
  }),
  action('flow_fields.list_trashed', 'quenvarlis_list_trashed_flow_fields', function () {
    // Gives the IDs and names that restore accepts. The input has no cursor, so the trashed fields
    // come in one reply.
    return {
      ...read,
      title: 'Listar los campos de un flujo en la Papelera',
      description:
        'List the fields of one Flow that are in Trash, each with its ID, name and type. Use it before quenvarlis_restore_flow_field.',
      verb: 'list_trashed',
      result: 'entity',
      inputSchema: object({ flowId }, ['flowId']),
      outputSchema: dataOutput({ flowId: text(), fields: list(fieldRecord) }),
    };
  }),
  action('flow_fields.trash', 'quenvarlis_trash_flow_field', function () {
    // Stays `reversible` because the stored values are kept. Unpinning comes first, so a field in
    // Trash does not hold one of the 3 pinned places of the Flow.
    return {
      ...write,
      title: 'Enviar un campo de un flujo a la Papelera',
      description:
        'Send one field of a Flow to Trash. The field leaves every card of the Flow and what each card had in it stays stored: quenvarlis_restore_flow_field brings the field back with its values. To only stop showing a field, hide it with quenvarlis_update_flow_field instead. Find the field with quenvarlis_get_flow_fields.',
      verb: 'trash',
      result: 'entity',
      inputSchema: oneField,
      outputSchema: fieldWriteOutput,
      examples: [
        {
          title: 'Remove a field the Flow no longer uses',
          input: { flowId: 'flow_123', field: 'Budget', request_id: 'flow-field-trash-1' },
        },
      ],
      effects: 'The field leaves every card of the Flow and goes to Trash. A pinned field is unpinned first.',
    };
  }),
  action('flow_fields.restore', 'quenvarlis_restore_flow_field', function () {
    // Takes the same input as trash, but the field has to be looked up with
    // flow_fields.list_trashed, as it has left the cards of the Flow. Its values need no refilling
    // after the restore.
    return {
      ...write,
      title: 'Restaurar un campo de un flujo desde la Papelera',
      description:
        'Bring a field of a Flow back from Trash, in the place it had and with the values each card kept. Name it by its ID or exact name, as quenvarlis_list_trashed_flow_fields returns it.',
      verb: 'restore',
      result: 'entity',
      inputSchema: oneField,
      outputSchema: fieldWriteOutput,
      examples: [
        {
          title: 'Undo sending a field to Trash',
          input: { flowId: 'flow_123', field: 'Budget', request_id: 'flow-field-restore-1' },
        },
      ],
      effects: 'The field shows again on the cards of the Flow.',
    };
  }),
];
