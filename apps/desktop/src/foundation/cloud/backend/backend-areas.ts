/**
 * Which areas of the workspace live on the reactive backend. All do when there is one, unless the build chose something
 * else for an area or for all.
 */
import { backendDeploymentUrl } from './deployment-url';

const REACTIVE = 'reactive';

export const isBackendTasksEnabled = () => isReactive(import.meta.env.VITE_TASKS_BACKEND);
export const isBackendCrmEnabled = () => isReactive(import.meta.env.VITE_CRM_BACKEND);
export const isBackendProcessesEnabled = () => isReactive(import.meta.env.VITE_PROCESSES_BACKEND);
export const isBackendFoldersEnabled = () => isReactive(import.meta.env.VITE_FOLDERS_BACKEND);
export const isBackendDocumentsEnabled = () => isReactive(import.meta.env.VITE_DOCUMENTS_BACKEND);

function isReactive(choice: string | undefined): boolean {
  const chosen = choice || import.meta.env.VITE_DATA_BACKEND || REACTIVE;
  return backendDeploymentUrl() !== undefined && chosen === REACTIVE;
}
