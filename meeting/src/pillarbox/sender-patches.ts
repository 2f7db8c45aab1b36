/**
 * Where the page gives its camera to a connection, and where it could see that something else goes out: it reads its
 * own camera track back, and the statistics it asks of that track are those of the picture that is really sent.
 */
import { quietly, wrapAccessor, wrapMethod } from '../engine-hooks';
import { cameraOf } from './composition';
import { forget, note, pictureFor } from './substitution';

/** False when the engine lacks what is needed; the page is then left as it was. */
export function patchSenders(): boolean {
  const sender = window.RTCRtpSender?.prototype;
  const connection = window.RTCPeerConnection?.prototype;
  const sentTrack = sender && Reflect.getOwnPropertyDescriptor(sender, 'track')?.get;
  if (!connection || !sentTrack || !sender.replaceTrack || !HTMLCanvasElement.prototype.captureStream) return false;

  const isReplaced = wrapAccessor(sender, 'track', 'get', (call) => {
    const track = call();
    return (track instanceof MediaStreamTrack && cameraOf(track)) || track;
  });
  if (!isReplaced) return false;

  wrapMethod(connection, 'addTrack', (call, _self, [track]) => {
    const added = call();
    quietly(() => added instanceof RTCRtpSender && track instanceof MediaStreamTrack && note(added, track));
    return added;
  });

  wrapMethod(connection, 'addTransceiver', (call, _self, [track]) => {
    const added = call();
    quietly(() => added instanceof RTCRtpTransceiver && track instanceof MediaStreamTrack && note(added.sender, track));
    return added;
  });

  wrapMethod(connection, 'removeTrack', (call, _self, [removed]) => {
    const answer = call();
    quietly(() => removed instanceof RTCRtpSender && forget(removed));
    return answer;
  });

  wrapMethod(connection, 'close', (call, self) => {
    const senders = quietly(() => (self instanceof RTCPeerConnection ? self.getSenders() : [])) ?? [];
    const answer = call();
    quietly(() => senders.forEach(forget));
    return answer;
  });

  wrapMethod(connection, 'getStats', (call, self, [selector, ...rest]) => {
    const picture = quietly(() => {
      if (!(self instanceof RTCPeerConnection) || !(selector instanceof MediaStreamTrack)) return undefined;
      const sent = self.getSenders().map((one): MediaStreamTrack | null => sentTrack.call(one));
      return sent.find((track) => track && cameraOf(track) === selector);
    });
    return picture ? call([picture, ...rest]) : call();
  });

  wrapMethod(sender, 'replaceTrack', (call, self, [track]) => {
    const picture = quietly(() => {
      if (!(self instanceof RTCRtpSender) || !(track instanceof MediaStreamTrack || track === null)) return undefined;
      note(self, track);
      return pictureFor(self);
    });
    return picture ? call([picture]) : call();
  });
  return true;
}
