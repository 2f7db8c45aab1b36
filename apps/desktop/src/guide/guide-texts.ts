/** What the guide says to people, and what it says to the assistant for them. */
import type { TextTable } from '@/foundation/i18n/text-table';

/**
 * Each key has its English text first and its Spanish one second, and both must say the same. Keys
 * that end in .prompt go to the assistant as the person's own words, which is why they speak of
 * "my notes"; the summary is sent at once, and the others wait for the person to read and send
 * them. The remaining texts are shown to people. The const assertion keeps the keys exact, so
 * askAssistant accepts only a key that exists here, and a renamed key fails to compile there.
 */
export const guideTexts = {
  'discover.item.summary.prompt': ['Summarize this note in a few lines.', 'Resume esta nota en pocas líneas.'],
  'discover.item.assistant_folders.prompt': [
    'Make folders for my notes by their topics, and put each note where it belongs.',
    'Crea carpetas para mis notas según sus temas y pon cada nota donde corresponda.',
  ],
  'discover.item.assistant_notes.prompt': [
    'Make a note with a packing list for a weekend by the sea.',
    'Crea una nota con una lista de equipaje para un fin de semana en la playa.',
  ],
  'discover.item.assistant_tasks.prompt': [
    'Make tasks of what is still to be done in my latest notes.',
    'Crea tareas con lo que queda por hacer en mis últimas notas.',
  ],
  'discover.item.assistant_flows.prompt': [
    'Make a flow for the people who want to work with me, from the first talk to the contract.',
    'Crea un flujo para quienes quieren trabajar conmigo, desde la primera charla hasta el contrato.',
  ],
  'discover.item.assistant_search.prompt': [
    'Find what I wrote about our plans for this year.',
    'Busca lo que escribí sobre nuestros planes para este año.',
  ],
  'discover.item.assistant_tags.prompt': [
    'Suggest tags for my latest notes, and add those that fit.',
    'Propón etiquetas para mis últimas notas y añade las que encajen.',
  ],
  'settings.mcp.openError': [
    'The page could not be opened in your browser.',
    'No se pudo abrir la página en tu navegador.',
  ],
  'tour.firstNote.title': ['Your first note', 'Tu primera nota'],
  'onboarding.mission.loadFailed': [
    'Your progress with the guide could not be read.',
    'No se pudo leer tu progreso con la guía.',
  ],
  'onboarding.mission.restartBusy': [
    'Wait until your note is saved, then start again.',
    'Espera a que se guarde tu nota y vuelve a empezar.',
  ],
} as const satisfies TextTable;
