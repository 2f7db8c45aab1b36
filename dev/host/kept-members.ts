/** The members of the shell, besides those of vaults, that the process answers. */
import type { HostMember } from './recording-host';

/**
 * `as const` keeps the literal names that KeptMember is made of, and `satisfies` lets the compiler
 * refuse a name that HostMember doesn't know without widening the list.
 */
export const KEPT_MEMBERS = [
  'transcriptionCheckpoint',
  'transcriptionCheckpointSave',
  'streamDictationChunk',
  'finalizeDictationStream',
  'discardDictationStream',
  'saveDictationAudio',
  'saveTranscriptRecovery',
  'beginRecoveryRecording',
  'streamLiveChunk',
  'finalizeLiveStream',
  'consolidateRecoveryRecording',
  'quitFlush.saveCopy',
  'listRecoveryRecordings',
  'readRecoveryRecording',
  'media.meetingRange',
  'media.prepareMeeting',
  'media.meetingPlayback',
  'meetingJournal.append',
  'meetingJournal.read',
  'meetingJournal.remove',
] as const satisfies readonly HostMember[];

/**
 * Follows the list, so a name added above belongs to it at once.
 */
export type KeptMember = (typeof KEPT_MEMBERS)[number];
