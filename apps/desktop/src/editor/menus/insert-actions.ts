/** What can be inserted into a note from a list: how each thing is named, found and made. The list shows them in this order. */
import type { IconName } from '@quenvarlis/design-tokens';
import { Selection } from '@milkdown/kit/prose/state';
import type { EditorView } from '@milkdown/kit/prose/view';
import { reportError } from '@/foundation/failures/report-error';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '@/foundation/i18n/translate';
import { foldTextForMatch } from '@/text/note-text/fold-text';
import { wrapSelectionInTurn } from '@/text/transcript/section-nodes';
import type { EditorHandle } from '../handle/editor-handle';
import { type HostInsert, requestHostInsert, useHostInserts } from '../plugins/host-inserts';
import { runWithPortabilityConsent } from './portability-consent';

export interface InsertAction {
  /**
   * Must be unique, as it is the key of the item in the list. It is also what the check of the
   * note's format goes by.
   */
  readonly id: string;
  readonly icon: IconName;
  readonly label: TextKey;
  /** Words in English and Spanish by which it is found, without accents. */
  readonly keywords: string;
  /** Stands apart, as what the assistant does. */
  readonly isAi?: boolean;
  /**
   * Called through `runInsertAction`, which has made sure that the note can be edited.
   */
  readonly run: (handle: EditorHandle, view: EditorView) => void;
  /** Missing where every note can have it. */
  readonly isOffered?: (view: EditorView) => boolean;
}

/**
 * The order counts twice: it is the order of the full list and the order among equally good
 * matches. Keywords are compared as they are written here, while the query and the name are folded
 * first.
 */
const INSERT_ACTIONS: readonly InsertAction[] = [
  {
    id: 'property',
    icon: 'label',
    label: 'editor.slash.property',
    keywords: 'property field metadata propiedad campo metadatos',
    // The event is sent to the surface itself and doesn't bubble, so a listener for it on an
    // element further out wouldn't hear it in the usual way.
    run: (_handle, view) => void noteScreenOf(view)?.dispatchEvent(new CustomEvent(ADD_PROPERTY_EVENT)),
    isOffered: (view) => noteScreenOf(view) !== null,
  },
  {
    id: 'heading',
    icon: 'format_h1',
    label: 'editor.slash.heading',
    keywords: 'heading title h1 encabezado titulo',
    run: ({ toggleBlock }) => toggleBlock('heading', { level: 1 }),
  },
  {
    id: 'collapsibleHeading',
    icon: 'format_h2',
    label: 'editor.slash.collapsibleHeading',
    keywords: 'section collapsible heading fold h2 seccion plegable encabezado',
    // The same command as for the heading above. Only the level differs.
    run: ({ toggleBlock }) => toggleBlock('heading', { level: 2 }),
  },
  {
    id: 'bulletList',
    icon: 'format_list_bulleted',
    label: 'editor.slash.bulletList',
    keywords: 'bullet list points lista vinetas puntos',
    run: ({ toggleBlock }) => toggleBlock('bulletList'),
  },
  {
    id: 'taskList',
    icon: 'checklist',
    label: 'editor.slash.taskList',
    keywords: 'task todo checklist checkbox tarea pendiente casilla',
    run: ({ toggleBlock }) => toggleBlock('taskList'),
  },
  {
    id: 'table',
    icon: 'table',
    label: 'editor.slash.table',
    keywords: 'table grid rows columns tabla filas columnas',
    run: ({ insertTable }) => insertTable(),
  },
  {
    id: 'codeBlock',
    icon: 'code_blocks',
    label: 'editor.slash.codeBlock',
    keywords: 'code program codigo programa',
    run: ({ toggleBlock }) => toggleBlock('codeBlock'),
  },
  {
    id: 'quote',
    icon: 'format_quote',
    label: 'editor.slash.quote',
    keywords: 'quote citation cita',
    run: ({ toggleBlock }) => toggleBlock('blockquote'),
  },
  {
    id: 'callout',
    icon: 'lightbulb',
    label: 'editor.slash.callout',
    keywords: 'callout tip info box destacado consejo aviso recuadro',
    run: ({ insertCallout }) => insertCallout(),
  },
  {
    id: 'toggle',
    icon: 'expand_circle_down',
    label: 'editor.slash.toggle',
    keywords: 'toggle details desplegable detalles',
    run: ({ insertToggle }) => insertToggle(),
  },
  {
    id: 'wikilink',
    icon: 'link',
    label: 'editor.slash.wikilink',
    keywords: 'link note reference enlace nota referencia',
    run: (_handle, view) => {
      // The brackets open the list of notes. What is selected stays before them.
      runWithPortabilityConsent(view, 'wikilink', () => {
        view.focus();
        // Read inside the callback and not before, because the note may have changed by the time
        // consent is given, and a transaction must start from the view's current state.
        const { tr, selection } = view.state;
        // Inserting text replaces a selection, so the selection is first collapsed to its end:
        // with "plan" selected, the result is "plan[[".
        view.dispatch(tr.setSelection(Selection.near(selection.$to)).insertText('[[').scrollIntoView());
      }).catch(reportFailure);
    },
  },
  {
    id: 'spoiler',
    icon: 'visibility_off',
    label: 'editor.slash.spoiler',
    keywords: 'spoiler hidden oculto secreto',
    run: ({ toggle }) => toggle('spoiler'),
  },
  {
    id: 'divider',
    icon: 'horizontal_rule',
    label: 'editor.slash.divider',
    keywords: 'divider line separator rule divisor linea separador',
    run: ({ setHorizontalRule }) => setHorizontalRule(),
  },
  {
    ...fromHost('drawing'),
    icon: 'draw',
    label: 'editor.slash.drawing',
    keywords: 'drawing sketch whiteboard dibujo boceto pizarra',
  },
  {
    ...fromHost('image'),
    icon: 'image',
    label: 'editor.slash.image',
    keywords: 'image picture photo imagen foto',
  },
  {
    ...fromHost('attachment'),
    icon: 'attach_file',
    label: 'editor.slash.attachment',
    keywords: 'attachment file document adjunto archivo documento',
  },
  {
    id: 'speakerTurn',
    icon: 'record_voice_over',
    label: 'editor.slash.speakerTurn',
    keywords: 'speaker turn conversation hablante turno conversacion',
    run: (_handle, view) => {
      runWithPortabilityConsent(view, 'programmatic-action', () => {
        // The speaker's name is translated when the action runs, so it is in the language shown at
        // that moment.
        wrapSelectionInTurn(view, { speaker: translateNow('editor.meeting.speaker') });
        view.focus();
      }).catch(reportFailure);
    },
  },
  {
    ...fromHost('transcription'),
    icon: 'graphic_eq',
    label: 'editor.slash.transcription',
    keywords: 'transcription audio recording voice transcripcion grabacion voz',
  },
  {
    ...fromHost('askAi'),
    icon: 'auto_awesome',
    label: 'editor.slash.askAi',
    keywords: 'ask ai assistant write preguntar ia asistente escribir',
    isAi: true,
  },
];

/**
 * Found by any part of its name, as it is shown now, and of its keywords. First come those whose name begins so, then those
 * with such a beginning of another word.
 */
export function findInsertActions(query: string, view: EditorView): InsertAction[] {
  // Folded like the names, so that accents in the query don't matter. An empty query begins every
  // name and gives all offered actions in their own order.
  const wanted = foldTextForMatch(query.trim()).text;
  const groups: InsertAction[][] = [[], [], []];
  for (const action of INSERT_ACTIONS) {
    // The space between the two parts makes the first keyword count as the beginning of a word as
    // well.
    const words = `${foldTextForMatch(translateNow(action.label)).text} ${action.keywords}`;
    // Compared with false on purpose: an action without `isOffered` gives undefined here and stays
    // in the list.
    if (!words.includes(wanted) || action.isOffered?.(view) === false) continue;
    // Judged by the keywords of the table, "row" begins the word "rows" and puts it into the
    // second group, while "ow" is found only inside a word and puts it into the third.
    groups[words.startsWith(wanted) ? 0 : words.includes(` ${wanted}`) ? 1 : 2]?.push(action);
  }
  // Each group was filled in the order of the list, so joining them keeps that order within a
  // group.
  return groups.flat();
}

export function runInsertAction({ run }: InsertAction, handle: EditorHandle): void {
  // Asked at the moment of running, since a note can become read-only while the list is open.
  // Nothing happens then.
  if (handle.view.editable) run(handle, handle.view);
}

/**
 * The part shared by actions that the host carries out. Each entry adds its icon, label and
 * keywords. The id serves both as the action's name and as the key to the host's insert.
 */
function fromHost(id: HostInsert): Pick<InsertAction, 'id' | 'run' | 'isOffered'> {
  return {
    id,
    run: (_handle, view) => void requestHostInsert(id, view),
    // Looked up at each search and not when the module loads, so an insert that the host registers
    // later is still offered.
    isOffered: () => useHostInserts.getState()[id] !== undefined,
  };
}

/** The screen around the note hears it and adds a property. */
const ADD_PROPERTY_EVENT = 'quenvarlis:add-property';

/**
 * Null where the editor stands outside such a surface. The property action is then left out of the
 * list, as nothing would hear its event.
 */
function noteScreenOf({ dom }: EditorView): Element | null {
  return dom.closest('[data-testid="note-content-surface"]');
}

/**
 * Takes the failures of the actions that wait for consent. Nobody awaits their promises, so a
 * rejection would otherwise go unhandled.
 */
function reportFailure(failure: unknown): void {
  reportError('editor.insert', failure);
}
