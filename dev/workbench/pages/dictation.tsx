/** Speaking into a note. */

export default function DictationPage() {
  return <h2>Speaking into a note.</h2>;
}
