/** Which of the workspace's modules are switched on. The switches hold for this device. */
import { create } from 'zustand';
import { fieldsOf } from '@/domain/unknown-value';
import { reportError } from '@/foundation/failures/report-error';
import { tryStorage } from '@/foundation/storage/try-storage';
import { type EnabledModules, isModuleEnabled, MODULE_REGISTRY, MODULES_BY_ID } from './module-registry';

const MODULES_STORAGE_KEY = 'quenvarlis-modules';

interface ModulesState {
  /** Of the modules that can be switched off. */
  readonly enabled: EnabledModules;
  readonly isEnabled: (id: string) => boolean;
  readonly setEnabled: (id: string, on: boolean) => void;
  /** Puts the stored switches in use. */
  readonly load: () => void;
}

export const useModulesStore = create<ModulesState>()((set, get) => ({
  enabled: {},
  isEnabled: (id) => isModuleEnabled(id, get().enabled),
  setEnabled(id, on) {
    if (!MODULES_BY_ID.get(id)?.canDisable) return;
    const enabled = sanitizeEnabledModules({ ...get().enabled, [id]: on });
    set({ enabled });
    store(enabled);
  },
  load() {
    const record = tryStorage<unknown>(() => JSON.parse(localStorage.getItem(MODULES_STORAGE_KEY) ?? 'null'));
    const stored = fieldsOf(fieldsOf(record)['enabled']);
    const enabled = sanitizeEnabledModules(stored);
    for (const [id, isOn] of Object.entries(stored)) if (isOn === false && !MODULES_BY_ID.has(id)) retire(id);
    if (Object.keys(stored).length !== Object.keys(enabled).length) store(enabled);
    set({ enabled });
  },
}));

function sanitizeEnabledModules(stored: Readonly<Record<string, unknown>>): EnabledModules {
  const entries = MODULE_REGISTRY.map(({ id, canDisable }) => [id, canDisable ? stored[id] : undefined]);
  return Object.fromEntries(entries.filter(([, isOn]) => typeof isOn === 'boolean'));
}

function store(enabled: EnabledModules): void {
  try {
    localStorage.setItem(MODULES_STORAGE_KEY, JSON.stringify({ enabled }));
  } catch (failure) {
    reportError('modules.persist', failure);
  }
}

// With the next switch this window would write over those of another one.
if (typeof window !== 'undefined') {
  window.addEventListener('storage', ({ key }) => {
    if (key === null || key === MODULES_STORAGE_KEY) useModulesStore.getState().load();
  });
}

// Modules that are none any more

const retired = new Set<string>();
const heirs = new Map<string, () => void>();

/** For what is left of a module that older versions listed: acts once when it was found switched off. */
export function whenRetiredModuleIsOff(id: string, act: () => void): void {
  heirs.set(id, act);
  if (retired.delete(id)) act();
}

function retire(id: string): void {
  const act = heirs.get(id);
  if (act) act();
  else retired.add(id);
}
