/** What can be wrong with the disk on which recordings are kept. */
export const RECORDING_TROUBLES = ['none', 'refuses', 'writes too little', 'slow', 'full', 'hangs'] as const;
export type RecordingTrouble = (typeof RECORDING_TROUBLES)[number];
