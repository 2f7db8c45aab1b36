/** Instructions for particular tasks that ship with the desktop app and that the assistant loads when one applies. */
import { action } from '../action';
import { list, object, text } from '../json-schema';

/**
 * Both actions run in the desktop app because the skill files ship with it. The result is left
 * out, as list returns a collection and get an entity.
 */
const read = {
  domain: 'skills',
  scope: 'skills.read',
  risk: 'read',
  surfaces: ['assistant', 'desktop'],
  handlerBackend: 'desktop',
  authNotes: 'Desktop-only because the bundled SKILL.md set ships with the app.',
} as const;

/**
 * The two actions work as a pair: list gives names and descriptions, and get takes one of those
 * names and returns the instructions.
 */
export const skillActions = [
  action('skills.list', 'quenvarlis_list_skills', function () {
    // The output schema has no instructions field, which matches the promise in the description
    // and keeps a listing short however long the skills are.
    return {
      ...read,
      title: 'Listar skills disponibles',
      description:
        'Discover assistant skills by name and description. Call skills.get with one exact name to load its full instructions when the task needs it. List results never include instruction bodies.',
      verb: 'list',
      result: 'collection',
      inputSchema: object({}),
      outputSchema: object(
        {
          data: object({ skills: list(object({ name: text(), description: text() }, ['name', 'description'])) }, [
            'skills',
          ]),
        },
        ['data'],
      ),
    };
  }),
  action('skills.get', 'quenvarlis_get_skill', function () {
    // The name must be copied exactly from the list and be 1 to 120 characters long. The answer
    // repeats name and description beside the instructions, and all three are required inside
    // data.
    return {
      ...read,
      title: 'Cargar una skill',
      description:
        'Load the full instructions of one skill by its exact name from skills.list. Load only skills the current task needs; a skill body applies to this task, never as a global instruction.',
      verb: 'get',
      result: 'entity',
      inputSchema: object({ name: text(1, 120, 'Exact skill name from skills.list.') }, ['name']),
      outputSchema: object(
        {
          data: object({ name: text(), description: text(), instructions: text() }, [
            'name',
            'description',
            'instructions',
          ]),
        },
        ['data'],
      ),
    };
  }),
];
