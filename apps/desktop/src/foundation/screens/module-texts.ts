/** The names of the workspace's modules. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * The module registry names these keys in `labelKey` and `descriptionKey`. `as const` keeps them
 * as literals, and `satisfies` demands two texts for each, English first. The activity module
 * gives no description, so none stands here.
 */
export const moduleTexts = {
  'nav.notes': ['Notes', 'Notas'],
  'nav.tasks': ['Tasks', 'Tareas'],
  'nav.crm': ['Flows', 'Flujos'],
  'nav.graph': ['Graph', 'Grafo'],
  'nav.activity': ['Activity', 'Actividad'],
  'modulos.notesDesc': ['Write, dictate and keep notes in folders.', 'Escribe, dicta y guarda notas en carpetas.'],
  'modulos.tasksDesc': ['What is to be done, in projects.', 'Lo que hay que hacer, en proyectos.'],
  'modulos.flowsDesc': ['Boards for what goes through stages.', 'Tableros para lo que pasa por etapas.'],
  'modulos.graphDesc': ['How everything is connected.', 'Cómo se conecta todo.'],
} as const satisfies TextTable;
