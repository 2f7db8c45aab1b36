/**
 * Keeps the windows of one person in step about the work that all of them list. A window that opens can't know what still runs in
 * the others and gives it up as interrupted; the one that runs it says that it goes on, and the new one follows.
 */
import {
  isInterruptedOnCloseError,
  isStalledProcessError,
  isTerminalProcessStatus,
  processTime,
} from '@/domain/processes/process-record';
import { applyProcessRetention, changedProcess, expireStaleDictations } from '@/domain/processes/process-rules';
import { type ProcessesPorts, pruneProcessActions } from './processes-state';
import { followStoredProcesses, isProcessOfThisPage, persistLocalProcesses, removedProcesses } from './storage';

export function followOtherWindows({ get, set }: ProcessesPorts): void {
  followStoredProcesses((stored) => {
    const { localProcesses } = get();
    const now = Date.now();
    let isContradicted = false;
    const followed = localProcesses.map((process) => {
      const told = stored.get(process.id);
      if (!told || processTime(told) <= processTime(process)) return process;
      const runsHere = isProcessOfThisPage(process.id) && !isTerminalProcessStatus(process.status);
      const hasExpired = expireStaleDictations([process], now).changed.length > 0;
      const isGivenUp = isInterruptedOnCloseError(told.error) || isStalledProcessError(told.error);
      if (!runsHere || hasExpired || !isGivenUp) return told;
      isContradicted = true;
      return changedProcess(process, {}, now);
    });
    const known = new Set(localProcesses.map(({ id }) => id));
    const added = [...stored.values()].filter(({ id }) => !known.has(id) && !removedProcesses.has(id));
    if (added.length === 0 && followed.every((process, place) => process === localProcesses[place])) {
      return localProcesses;
    }
    const processes = applyProcessRetention([...added, ...followed], now);
    set(pruneProcessActions(get(), { localProcesses: processes }));
    if (isContradicted) persistLocalProcesses(processes);
    return processes;
  });
}
