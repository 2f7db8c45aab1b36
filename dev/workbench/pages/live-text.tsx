/** What is said, as text at once. */

export default function LiveTextPage() {
  return <h2>What is said, as text at once.</h2>;
}
