/*
 * Shows how loud a stream is by writing each level straight into the meter element, which spares a
 * React render per reading.
 */
import { useEffect, useRef } from 'react';
import { watchMicLevel } from '@/recordings/audio/mic-level';

export function Meter({ stream }: { readonly stream: MediaStream }) {
  const meter = useRef<HTMLMeterElement>(null);
  useEffect(
    () =>
      watchMicLevel(stream, (level) => {
        // A level can still arrive when the element is no longer there.
        if (meter.current) meter.current.value = level;
      }),
    [stream],
  );
  return <meter ref={meter} aria-label="Level" />;
}
