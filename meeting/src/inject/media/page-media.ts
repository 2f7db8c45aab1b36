/** What the page has of connections, microphones and cameras, as the hooks around its calls have seen it. */
export interface Connection {
  readonly pc: RTCPeerConnection;
  readonly id: number;
  /** The last state that the app was told. */
  told: RTCPeerConnectionState | '';
}

/** In order of creation, and never pruned. */
export const connections: Connection[] = [];

/** Every audio track that the page's own requests returned, live or not. */
export const microphoneIds = new Set<string>();

/** Pruned to live tracks at each tick of the statistics. */
export const tracks: { microphones: readonly MediaStreamTrack[]; cameras: readonly MediaStreamTrack[] } = {
  microphones: [],
  cameras: [],
};

/** The page's requests for camera and microphone: how many wait for an answer, and when one was last granted. */
export const requests = { waiting: 0, grantedAt: 0 };

export const isLive = (track: MediaStreamTrack) => track.readyState === 'live';

export const isConnected = () => connections.some(({ pc }) => pc.connectionState === 'connected');

/** The connections' senders; one that can't be asked adds nothing. */
export function senders(): readonly RTCRtpSender[] {
  return connections.flatMap(({ pc }) => {
    try {
      return pc.getSenders();
    } catch {
      return [];
    }
  });
}
