/** Whether the person is heard in the meeting. It holds for every microphone that comes, and through a pause. */
let isMuted = false;

export function isMicMuted(): boolean {
  return isMuted;
}

export function muteMicrophones(muted: boolean): void {
  isMuted = muted;
}

/** A muted microphone stays open, so that it is back at once. */
export function applyMute(microphone: MediaStream | undefined): void {
  for (const track of microphone?.getAudioTracks() ?? []) track.enabled = !isMuted;
}
