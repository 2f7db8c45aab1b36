/** Whether the microphone and the computer’s sound are heard. */

export default function InputsPage() {
  return <h2>Whether the microphone and the computer’s sound are heard.</h2>;
}
