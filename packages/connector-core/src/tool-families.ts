/** Every tool there is. A family that isn't named here doesn't exist for anyone. */
import { personTools } from './entities/person-tools';
import { recordTools } from './entities/record-tools';
import { taskTools } from './entities/task-tools';
import { workspaceTools } from './entities/workspace-tools';
import { flowFieldTools } from './flows/flow-field-tools';
import { flowTools } from './flows/flow-tools';
import { notePartTools } from './notes/note-part-tools';
import { noteTools } from './notes/note-tools';
import { accountTools } from './services/account-tools';
import { importTools } from './services/import-tools';
import { languageTools } from './services/language-tools';
import { voiceTools } from './services/voice-tools';
import type { Tool, ToolFamily } from './tool-family';

/**
 * The families are flattened into one map, where a name stands only once: if two families had the
 * same tool name, the later one's tool would win without an error. The order here is also the
 * order of the keys of `TOOLS`, which the test of this table compares, so moving entries within a
 * family can matter too.
 */
const FAMILIES: readonly ToolFamily[] = [
  noteTools,
  notePartTools,
  taskTools,
  flowTools,
  flowFieldTools,
  workspaceTools,
  recordTools,
  personTools,
  voiceTools,
  languageTools,
  importTools,
  accountTools,
];

/** By the tool's current name. */
export const TOOLS: ReadonlyMap<string, Tool> = new Map(FAMILIES.flatMap((family) => Object.entries(family)));
