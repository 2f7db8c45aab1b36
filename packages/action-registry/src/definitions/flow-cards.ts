/**
 * Flow cards: pages of cards, one card with a window of its note, changes to one card or to a hundred, and the trash.
 * Older tool names call a card a "lead"; three of them live on as aliases.
 */
import {
  bulkCardUpdateOutput,
  bulkCardUpdateSchema,
  cardCustomFieldSchema,
  flowCardPatchFields,
  flowCardUpdateSchema,
} from '../card-patch';
import { action } from '../action';
import { idString, openObject } from '../define';
import { either, integer, list, nullable, number, object, oneOfWords, text } from '../json-schema';
import {
  ACTIVITY_TYPES,
  cursorInputField,
  cursorPageSchema,
  offsetCursorField,
  offsetPageSchema,
  propertyPageSchema,
  propertyQueryFields,
} from '../schemas';

/**
 * Scope is left out because the actions fall into three groups below, each with its own scope and
 * risk. An entry picks its rights by the group it spreads.
 */
const family = { domain: 'flow_cards', handlerBackend: 'backend' } as const;
const read = { ...family, scope: 'flows.read', risk: 'read' } as const;
/**
 * Moving to the trash and restoring spread this group too, since both can be undone.
 */
const write = { ...family, scope: 'flows.write', risk: 'reversible' } as const;
/**
 * For what cannot be taken back by a restore: deleting a card for good and deleting an attachment.
 * These need flows.delete, so the right to edit cards is not enough.
 */
const remove = { ...family, scope: 'flows.delete', risk: 'destructive' } as const;

/**
 * The same schema appears under two keys: id in the actions that work on the card itself, and
 * cardId where the card is named beside something else, such as a task or a note.
 */
const cardId = idString('Flow card ID.');
/**
 * Shared by archive, restore and delete_permanently, so the three steps of a card's way through
 * the trash take the same input.
 */
const byId = object({ id: cardId }, ['id']);
/**
 * Attaching and detaching take the same pair, so the input that made a link also names it for
 * removal.
 */
const cardAndTask = object({ cardId, taskId: idString('Task ID.') }, ['cardId', 'taskId']);

/**
 * Added to the descriptions of both flow_cards.list and flow_cards.list_active, so that the two
 * state the same rule. A caller who wants open cards only has to sort them out by stage kind.
 */
const stagesOfEveryKind =
  'Cards of every stage come back, won and lost ones too, although the app hides the lost cards of a sales Flow until its Lost filter is on; read the stage kinds with flows.get to tell them apart.';

/**
 * Taken from the patch so that a new card and an update check these fields alike. A field added to
 * the patch does not reach new cards by itself: it must be named here and in newCardFields.
 * Probability, generatedAt and expectedCloseDate are not picked, because newCardFields defines its
 * own.
 */
const { company, phone, country, email, address, note, expectedRevenue, currency } = flowCardPatchFields;
const { revenueKind, billingCadence, tags, source, lostReason } = flowCardPatchFields;

/** A new card has nothing to clear, so fewer of its fields take null than those of a patch. */
const newCardFields = {
  company,
  phone,
  country,
  email,
  address,
  note,
  expectedRevenue,
  currency,
  revenueKind,
  billingCadence,
  probability: number({ minimum: 0, maximum: 100 }),
  generatedAt: nullable(text(0, 64), 'ISO-8601 string or null.'),
  expectedCloseDate: text(0, 64),
  tags,
  source,
  lostReason,
};

export const flowCardActions = [
  action('flow_cards.list', 'quenvarlis_list_flow_cards', function () {
    // The output has two possible shapes, a property page or an offset page, so a reader of data
    // must handle both. A page holds at most 40 cards, so 95 cards take at least three calls, each
    // passing on the cursor of the one before. The input helper offsetCursorField belongs with
    // offsetPageSchema; change them together.
    return {
      ...read,
      title: 'Listar tarjetas',
      description: `List one bounded page of live cards. Follow nextCursor until it is null. Cards in the trash are left out. ${stagesOfEveryKind}`,
      verb: 'list',
      result: 'collection',
      inputSchema: object({
        ...propertyQueryFields,
        flowId: idString('Optional Flow ID filter.'),
        ...offsetCursorField,
        limit: integer({ minimum: 1, maximum: 40 }, 'Maximum cards in this page.'),
      }),
      outputSchema: object({ data: either([propertyPageSchema, offsetPageSchema(openObject())]) }, ['data']),
    };
  }),
  action('flow_cards.create', ['quenvarlis_create_flow_card', 'quenvarlis_create_lead'], function () {
    // Only name is required; the Flow and the stage may both be left out. Custom fields are listed
    // here and not in newCardFields, so the import below does not offer them. The older tool name
    // for a lead leads to the same definition, so a change here reaches callers of both names.
    return {
      ...write,
      title: 'Crear una tarjeta',
      description: 'Create a card in a Flow.',
      verb: 'create',
      result: 'entity',
      requireRequestId: true,
      inputSchema: object(
        {
          name: text(1, 500, 'Card title.'),
          flowId: idString('Flow ID.'),
          stage: text(1, 200, 'Stage ID.'),
          ...newCardFields,
          customFields: list(cardCustomFieldSchema, 0, 100),
          sourceNoteId: text(0, 200),
          sourceCardId: text(
            0,
            200,
            'Create a new affair linked to an existing one without moving or copying its history.',
          ),
        },
        ['name'],
      ),
      examples: [
        {
          title: 'Create a card with extended fields',
          input: {
            name: 'Acme Corp',
            company: 'Acme Corporation',
            country: 'MX',
            address: 'Av. Reforma 100, Ciudad de México',
            currency: 'MXN',
            revenueKind: 'recurring',
            billingCadence: 'monthly',
            probability: 40,
            tags: ['enterprise'],
            source: 'website',
            sourceNoteId: 'note_123',
            customFields: [{ key: 'size', value: 'enterprise' }],
            request_id: 'card-create-1',
          },
        },
      ],
    };
  }),
  action('flow_cards.update', ['quenvarlis_update_flow_card', 'quenvarlis_update_lead'], function () {
    // Leaving a field out and sending null mean different things: without expectedCloseDate the
    // date stays, and with null it is cleared, as the example does. Custom fields are not merged.
    // If a card holds size and region and the update sends only size, region is lost, so send the
    // whole array or leave the key out.
    return {
      ...write,
      title: 'Actualizar una tarjeta',
      description:
        'Update a Flow card. Only supplied fields change. customFields replaces the entire custom-field array. generatedAt and expectedCloseDate accept ISO-8601 or null.',
      verb: 'update',
      result: 'entity',
      requireRequestId: true,
      inputSchema: flowCardUpdateSchema,
      examples: [
        {
          title: 'Update contact fields and clear close date',
          input: {
            id: 'card_123',
            name: 'Acme Corp (renewal)',
            expectedCloseDate: null,
            revenueKind: 'recurring',
            billingCadence: 'monthly',
            customFields: [{ key: 'size', value: 'enterprise' }],
            request_id: 'card-update-1',
          },
        },
      ],
      effects: 'Updates one Flow card and may fire stage automations.',
    };
  }),
  action('flow_cards.bulk_update', 'quenvarlis_bulk_update_flow_cards', function () {
    // Two stages matter here. The whole batch is validated first, so a malformed batch writes
    // nothing; after that each card is saved alone and no failure undoes another. With ids
    // card_123 and card_456, if the second does not exist, the first is still saved and failed
    // reports not_found for the second. Callers must therefore read failed even when the call
    // itself succeeds. Give either ids with one patch or a patch per item, never both.
    return {
      ...write,
      title: 'Actualizar tarjetas en lote',
      description:
        'Update up to 100 cards in one call, with exactly one modality: one shared patch for many ids, or one patch per item. Each card is saved on its own, so one failure rolls nothing back: domain failures and unexpected per-card errors are reported in failed and the remaining cards go on. Does not return every Flow and card.',
      verb: 'bulk_update',
      idempotent: true,
      result: 'operation',
      requireRequestId: true,
      inputSchema: bulkCardUpdateSchema,
      outputSchema: bulkCardUpdateOutput,
      examples: [
        {
          title: 'Shared patch for many cards',
          input: {
            ids: ['card_123', 'card_456'],
            patch: { stage: 'stage_won', probability: 100 },
            request_id: 'bulk-1',
          },
        },
      ],
      effects:
        'Validates the whole batch before the first write, then applies each card through its own compact update (crm:updateLeadCompact) with the patch rules of a single update. A failing card becomes an entry of failed and later cards go on; a missing card and a card of another user both give not_found. Returns no CRM snapshot.',
    };
  }),
  action('flow_cards.list_active', 'quenvarlis_list_active_flow_cards', function () {
    // Carries no note text, which keeps a page of these rows small. Only updatedAt may be missing
    // from a row; flowId and stage must be present, although they may be empty.
    const cardMetadata = object(
      {
        id: text(1, 200),
        title: text(0, 500),
        flowId: text(0, 200),
        stage: text(0, 200),
        totalChars: integer({ minimum: 0 }),
        updatedAt: text(0, 100),
      },
      ['id', 'title', 'flowId', 'stage', 'totalChars'],
    );
    // Pages here use cursorInputField with cursorPageSchema, a different pair from the one in
    // flow_cards.list. Keep the input and output helpers of one kind together, and do not pass a
    // cursor from one action to the other.
    return {
      ...read,
      title: 'Listar tarjetas activas (compacto)',
      description: `List one bounded page of metadata of active cards, without notes: read note windows with flow_cards.get and charOffset. Follow nextCursor until it is null. ${stagesOfEveryKind}`,
      verb: 'list_active',
      result: 'collection',
      inputSchema: object({
        flowId: idString('Optional Flow ID to filter cards.'),
        ...cursorInputField,
        limit: integer({ minimum: 1, maximum: 40 }, 'Maximum card metadata rows in this page.'),
      }),
      outputSchema: object({ data: cursorPageSchema(cardMetadata) }, ['data']),
    };
  }),
  action('flow_cards.get', 'quenvarlis_get_flow_card', function () {
    // Both window fields are optional, and one window holds at most 24,000 characters. A note of
    // 50,000 read in full windows takes three calls, at charOffset 0, 24,000 and 48,000; the last
    // gives a null nextOffset. Treating the first answer as the whole note would lose the rest.
    return {
      ...read,
      title: 'Obtener una tarjeta',
      description:
        'Get one Flow card by ID. Returns a bounded note window (charOffset/maxChars). Follow nextOffset until null for large notes.',
      verb: 'get',
      result: 'entity',
      inputSchema: object(
        {
          id: cardId,
          charOffset: integer({ minimum: 0, maximum: 2_000_000 }, 'Character offset into the card note.'),
          maxChars: integer({ minimum: 1, maximum: 24_000 }, 'Maximum note characters in this window.'),
        },
        ['id'],
      ),
    };
  }),
  action('flow_cards.move', ['quenvarlis_move_flow_card', 'quenvarlis_move_lead'], function () {
    // The stage is required even when the card changes Flow, and it is the id of the destination
    // stage, not its name. Without flowId only the stage is given.
    return {
      ...write,
      title: 'Mover una tarjeta',
      description: 'Move a Flow card to another stage and optionally another Flow.',
      verb: 'move',
      result: 'entity',
      requireRequestId: true,
      inputSchema: object(
        { id: cardId, stage: text(1, 200, 'Destination stage ID.'), flowId: idString('Destination Flow ID.') },
        ['id', 'stage'],
      ),
    };
  }),
  action('flow_cards.duplicate', 'quenvarlis_duplicate_flow_card', function () {
    // The id alone is enough: the copy then keeps the name and lands in the same state of the same
    // Flow. With a flowId and no stage it goes to the first state of that other Flow. What hangs
    // on the original, such as activities and attachments, is not carried over, so the copy starts
    // without that history.
    return {
      ...write,
      title: 'Duplicar una tarjeta',
      description:
        'Duplicate a card the way Copy and Paste does in the app. The copy keeps the name, contact, amount, dates, tags, source, fields, cover and icon and lands in the same state of the same Flow. Activities, notes, attachments and links stay with the card that was copied. name renames the copy; flowId and stage place it elsewhere.',
      verb: 'duplicate',
      result: 'entity',
      inputSchema: object(
        {
          id: idString('ID of the card to copy.'),
          name: text(1, 200, 'Name of the copy. Without it the copy keeps the original name.'),
          flowId: idString("Destination Flow ID. Defaults to the card's Flow."),
          stage: text(
            1,
            200,
            "Destination state ID. Defaults to the card's state, or the first state of another Flow.",
          ),
        },
        ['id'],
      ),
      effects: 'Creates a new card with the same data as the original.',
    };
  }),
  action('flow_cards.reorder', 'quenvarlis_reorder_flow_cards', function () {
    // The ids describe the destination column from top to bottom, and at least one is needed. The
    // move is optional, but all three of its parts are required once it is given, so a change of
    // stage within one Flow still names the flowId. Its card id goes under leadId, the older word
    // for a card.
    return {
      ...write,
      title: 'Reordenar tarjetas',
      description: 'Persist the vertical order of cards in a column, optionally moving one card across stage or flow.',
      verb: 'reorder',
      result: 'operation',
      inputSchema: object(
        {
          orderedIds: list(idString(), 1, 500, 'Top-to-bottom card IDs for the destination column.'),
          move: object({ leadId: idString(), flowId: idString(), stage: text(1, 200) }, ['leadId', 'flowId', 'stage']),
        },
        ['orderedIds'],
      ),
    };
  }),
  action('flow_cards.import', 'quenvarlis_import_flow_cards', function () {
    // Spreading newCardFields lets an imported card carry the same details as one made by
    // flow_cards.create, and a field added there reaches both. Here flowId and stage may be empty
    // strings, which the text of stage in create does not allow. The optional nextActivity needs
    // type, summary and dueAt, and offers no meetingMode.
    const importedCard = object(
      {
        name: text(1, 500),
        flowId: text(0, 200),
        stage: text(0, 200),
        ...newCardFields,
        nextActivity: object(
          { type: oneOfWords(ACTIVITY_TYPES), summary: text(1, 500), note: text(0, 20_000), dueAt: text(0, 64) },
          ['type', 'summary', 'dueAt'],
        ),
      },
      ['name'],
    );
    // One call takes from 1 to 200 cards, so an empty list is refused and 450 cards need at least
    // three calls.
    return {
      ...write,
      title: 'Importar tarjetas',
      description: 'Import multiple Flow cards in one call.',
      verb: 'import',
      result: 'entity',
      inputSchema: object({ cards: list(importedCard, 1, 200) }, ['cards']),
    };
  }),
  action('flow_cards.bulk_archive', 'quenvarlis_bulk_archive_flow_cards', function () {
    // Takes from 1 to 100 ids. It spreads write and not remove because the cards only go to the
    // trash, where flow_cards.restore can bring them back one by one.
    return {
      ...write,
      title: 'Eliminar tarjetas en lote',
      description: 'Move multiple Flow cards to the trash until explicit restore or permanent deletion.',
      verb: 'bulk_archive',
      result: 'operation',
      requireRequestId: true,
      inputSchema: object({ ids: list(idString(), 1, 100) }, ['ids']),
    };
  }),
  action('flow_cards.attach_task', 'quenvarlis_attach_task_to_flow_card', function () {
    // The task must exist already: this makes the link and creates nothing else.
    return {
      ...write,
      title: 'Vincular tarea a tarjeta',
      description: 'Attach an existing task to a Flow card.',
      verb: 'attach_task',
      result: 'entity',
      inputSchema: cardAndTask,
    };
  }),
  action('flow_cards.detach_task', 'quenvarlis_detach_task_from_flow_card', function () {
    // Only the link goes, and attaching the same pair again brings it back, so this counts as a
    // reversible write although the title speaks of deleting.
    return {
      ...write,
      title: 'Eliminar vínculo entre tarea y tarjeta',
      description: 'Delete the link between a task and a Flow card without deleting either entity.',
      verb: 'detach_task',
      result: 'operation',
      inputSchema: cardAndTask,
    };
  }),
  action('flow_cards.add_note', 'quenvarlis_add_flow_card_note', function () {
    // Adds an event to the timeline and needs at least one character. This is apart from the note
    // field that create and update accept, which belongs to the card itself.
    return {
      ...write,
      title: 'Añadir nota a tarjeta',
      description: 'Append a note event to a Flow card timeline.',
      verb: 'add_note',
      result: 'entity',
      inputSchema: object({ cardId, note: text(1, 20_000) }, ['cardId', 'note']),
    };
  }),
  action('flow_cards.list_archived', 'quenvarlis_list_archived_flow_cards', function () {
    // The counterpart of flow_cards.list, which leaves out the cards in the trash. It takes no
    // input, so there is neither a Flow filter nor a cursor here.
    return {
      ...read,
      title: 'Listar tarjetas en la papelera',
      description: 'List Flow cards in the trash. They remain there until restored or permanently deleted.',
      verb: 'list_archived',
      result: 'collection',
      inputSchema: object({}),
    };
  }),
  action('flow_cards.archive', 'quenvarlis_archive_flow_card', function () {
    // As with the bulk form, the name says archive and the verb says trash. The card stays
    // recoverable, so flows.write is enough.
    return {
      ...write,
      title: 'Eliminar una tarjeta',
      description: 'Move a Flow card to the trash until explicit restore or permanent deletion.',
      verb: 'trash',
      result: 'operation',
      requireRequestId: true,
      inputSchema: byId,
    };
  }),
  action('flow_cards.restore', 'quenvarlis_restore_flow_card', function () {
    // Takes the same id that was given to flow_cards.archive and undoes that step. It cannot bring
    // back a card that was deleted permanently.
    return {
      ...write,
      title: 'Restaurar una tarjeta',
      description: 'Restore a Flow card from the trash.',
      verb: 'restore',
      result: 'entity',
      requireRequestId: true,
      inputSchema: byId,
    };
  }),
  action('flow_cards.delete_permanently', 'quenvarlis_delete_flow_card', function () {
    // Deletes from the trash, so a live card goes through flow_cards.archive first. This is the
    // step with no way back, hence the group with the scope flows.delete and the destructive risk.
    return {
      ...remove,
      title: 'Eliminar una tarjeta definitivamente',
      description: 'Permanently delete a Flow card from the trash. This cannot be undone.',
      verb: 'delete_permanently',
      result: 'operation',
      requireRequestId: true,
      inputSchema: byId,
    };
  }),
  action('flow_cards.list_attachments', 'quenvarlis_list_flow_card_attachments', function () {
    // The key is cardId here, so byId, whose key is id, cannot stand in for it.
    const byCardId = object({ cardId }, ['cardId']);
    // Gives metadata and a locator for each file, not its content. The attachment ids in the
    // answer are the ones that flow_cards.delete_attachment takes.
    return {
      ...read,
      title: 'Listar adjuntos de una tarjeta',
      description:
        'List cumulative attachments for a Flow card (id, name, mime, size, date, secure locator). No file bytes.',
      verb: 'list_attachments',
      result: 'collection',
      inputSchema: byCardId,
    };
  }),
  action('flow_cards.delete_attachment', 'quenvarlis_delete_flow_card_attachment', function () {
    // The id names an attachment and not a card, so this builds its own schema instead of using
    // byId, which has the same shape but describes a card id. Passing a card id here would fit the
    // shape and still name the wrong thing.
    return {
      ...remove,
      title: 'Eliminar adjunto de una tarjeta',
      description: 'Explicitly delete one card attachment. Does not delete the card or other attachments.',
      verb: 'delete_attachment',
      result: 'operation',
      requireRequestId: true,
      inputSchema: object({ id: idString('Attachment ID.') }, ['id']),
    };
  }),
];
