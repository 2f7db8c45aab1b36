/** Both sides of a call, each on its channel. */

export default function CallSoundPage() {
  return <h2>Both sides of a call, each on its channel.</h2>;
}
