/** How the screens name their views, orders and sections, as the assistant says where it took the person. */
import type { TextTable } from '@/foundation/i18n/text-table';

export const screenTexts = {
  'notes.homeCrumb': ['Home', 'Inicio'],
  'notes.gallery': ['Gallery', 'Galería'],
  'notes.list': ['List', 'Lista'],
  'toolbar.viewGrid': ['Gallery', 'Galería'],
  'toolbar.viewList': ['List', 'Lista'],
  'split.title': ['{n} notes side by side', '{n} notas lado a lado'],

  'tasks.context.list': ['List', 'Lista'],
  'tasks.topView.board': ['Board', 'Tablero'],
  'tasks.topView.calendar': ['Calendar', 'Calendario'],
  'tasks.topView.metrics': ['Metrics', 'Métricas'],

  'crm.tab.kanban': ['Board', 'Tablero'],
  'crm.tab.table': ['Table', 'Tabla'],
  'crm.tab.registers': ['Records', 'Registros'],
  'crm.tab.metrics': ['Metrics', 'Métricas'],

  'graph.view.network': ['Network', 'Red'],
  'graph.view.hierarchy': ['Hierarchy', 'Jerarquía'],
  'graph.modeNotes': ['Notes', 'Notas'],
  'graph.modeTasks': ['Tasks', 'Tareas'],
  'graph.modeLeads': ['Flows', 'Flujos'],
  'graph.modeTranscriptions': ['Transcriptions', 'Transcripciones'],
  'graph.sourceImports': ['Imports', 'Importaciones'],
  'graph.sourceManual': ['Made by hand', 'Hechas a mano'],

  'aggregatorCards.sort.manual': ['Own order', 'Orden propio'],
  'aggregatorCards.sort.recent': ['Latest first', 'Lo más reciente primero'],
  'aggregatorCards.sort.name': ['By name', 'Por nombre'],
  'entity.action.configure': ['Configure', 'Configurar'],

  'settings.title': ['Settings', 'Ajustes'],
  'settings.section.general': ['General', 'General'],
  'settings.appearance.title': ['Appearance', 'Apariencia'],
  'settings.group.writingAi': ['Writing and AI', 'Escritura e IA'],
  'settings.group.dataRecovery': ['Data and recovery', 'Datos y recuperación'],
  'settings.group.voice': ['Voice', 'Voz'],
  'settings.section.transcription': ['Transcription', 'Transcripción'],
  'settings.group.widget': ['Widget', 'Widget'],
  'settings.section.hotkeys': ['Keyboard shortcuts', 'Atajos de teclado'],
  'settings.group.modules': ['Modules', 'Módulos'],
  'settings.section.backup': ['Backup', 'Copia de seguridad'],
  'settings.section.mcp': ['Connected assistants', 'Asistentes conectados'],
  'settings.diagnostics.title': ['Diagnostics', 'Diagnóstico'],
  'settings.section.account': ['Account', 'Cuenta'],
} as const satisfies TextTable;
