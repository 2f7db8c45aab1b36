/** Actions as a model asks for them. */

export default function AssistantPage() {
  return <h2>Actions as a model asks for them.</h2>;
}
