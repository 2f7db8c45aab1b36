/*
 * Holds the English and Spanish texts for links to places of the workspace, for the list that
 * offers them, and for links within notes. Each key has a pair, English first. The keys under
 * `refnav.type.` and `refnav.broken.` are put together at run time from a link's kind and the
 * reason it didn't open, so a search for the whole key may not find its use. A name in braces,
 * such as `{type}`, is a place to be filled in and must stand in both languages.
 */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * The text for 'unavailable' names three causes because the reason doesn't tell them apart: an
 * archived folder, a vault that isn't mounted and a failed load all end there.
 */
export const referenceTexts = {
  'refnav.type.note': ['Note', 'Nota'],
  'refnav.type.folder': ['Folder', 'Carpeta'],
  'refnav.type.task-project': ['Task project', 'Proyecto de tareas'],
  'refnav.type.flow': ['Flow', 'Flujo'],
  'refnav.type.vault': ['Vault', 'Vault'],
  'refnav.type.vault-folder': ['Folder of a vault', 'Carpeta de un vault'],
  'refnav.type.graph-source': ['Graph', 'Grafo'],
  'refnav.type.module-view': ['View', 'Vista'],
  'refnav.type.bookmark': ['Bookmark', 'Marcador'],
  'refnav.couldNotOpen': ['This link could not be opened: {type}.', 'No se pudo abrir este enlace: {type}.'],
  'refnav.broken.missing': ['It no longer exists.', 'Ya no existe.'],
  'refnav.broken.unavailable': [
    'It can’t be shown now: it is in the archive, in a vault that is not connected, or there is no network.',
    'Ahora no se puede mostrar: está en el archivo, en un vault que no está conectado, o no hay red.',
  ],
  'refnav.broken.collision': ['Several folders go by this link.', 'Varias carpetas responden a este enlace.'],
  'refnav.broken.unsupported': [
    'This version of the app does not have this view.',
    'Esta versión de la aplicación no tiene esta vista.',
  ],

  // The list behind "[["
  'wikilink.searchPlaceholder': ['Filter', 'Filtrar'],
  'wikilink.filterLabel': ['Link to', 'Enlazar con'],
  'wikilink.filterNotes': ['Notes', 'Notas'],
  'wikilink.filterFolders': ['Folders', 'Carpetas'],
  'wikilink.filterTasks': ['Tasks', 'Tareas'],
  'wikilink.filterProjects': ['Projects', 'Proyectos'],
  'wikilink.filterLeads': ['Cards', 'Fichas'],
  'wikilink.filterFlows': ['Flows', 'Flujos'],
  'wikilink.suggestEmpty': ['Nothing found', 'No se ha encontrado nada'],

  // Links in a note
  'wikilink.refused': ['This note can’t be linked to.', 'No se puede enlazar con esta nota.'],
  'wikilink.noSuchNote': ['There is no note called “{title}”.', 'No hay ninguna nota que se llame «{title}».'],
  'wikilink.taskNotOpened': [
    'This task can’t be shown: it is in the archive, it was deleted, or there is no network.',
    'Esta tarea no se puede mostrar: está en el archivo, se ha eliminado, o no hay red.',
  ],
} as const satisfies TextTable;
