/** A note of at least that many characters, with headings, lists and tables, for measurements. */
export function longNote(chars: number): string {
  let note = '';
  for (let day = 1; note.length < chars; day += 1) note += section(day);
  return note;
}

const section = (day: number): string => `## Day ${day}: what we saw on the way

The path follows the *old* river bed, and after the **second** bridge it climbs towards [the mill](https://example.org).
Somebody had left \`three\` chairs there. We sat down and counted the boats until it was too dark to see them.

- bread, cheese and apples
- a map that is older than the road
  - with notes in the margin

| Hour | Place |
| ---- | ----- |
| 9:00 | Station |
| 12:30 | Mill |

`;
