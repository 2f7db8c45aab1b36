/** How a model is told that it can hand questions to turns of its own kind. */
import { object, text } from '@quenvarlis/action-registry';
import { SUBAGENT_TOOL_NAME } from '../activity/tool-names';
import { functionTool } from './function-tool';

export const SUBAGENT_TOOL = functionTool(
  SUBAGENT_TOOL_NAME,
  'Delega una pregunta de solo lectura a un subagente del mismo motor. Hereda la petición, lo que ya hiciste y las entidades encontradas, y devuelve un informe corto con ids, títulos y lo que no pudo revisar. No cambia nada: tú haces los cambios. Para muchos elementos llama varios run_subagent en la MISMA ronda, cada uno con su parte en scope: corren en paralelo.',
  object(
    {
      goal: text(0, 0, 'La pregunta que debe responder.'),
      scope: text(0, 0, 'Qué revisar y qué no (por ejemplo, una carpeta o un rango de notas).'),
      output: text(0, 0, 'Qué necesitas en el informe, además de ids y títulos.'),
      context: text(0, 0, 'Datos extra que no estén ya en este turno.'),
    },
    ['goal'],
  ),
);
