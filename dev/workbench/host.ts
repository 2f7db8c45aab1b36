/**
 * The desktop host that the workbench can pretend to have. Some modules look for a host only while they load, so this
 * one is put in place before them, and the switch reloads the page.
 */
import { recordingHost } from '../host/recording-host';

const CHOICE = 'workbench.host';

export const host = localStorage.getItem(CHOICE) === 'on' ? recordingHost() : undefined;

export function switchHost(on: boolean): void {
  localStorage.setItem(CHOICE, on ? 'on' : 'off');
  location.reload();
}
