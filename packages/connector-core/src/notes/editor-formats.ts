/** What models are told about the formats that only this editor has. Each example opens in the editor as the block that it names. */
export const EDITOR_FORMATS_RULE = [
  'NOTE FORMATS IN QUENVARLIS. Write these exactly as shown, with a blank line before and after each block, and keep existing ones as they are.',
  'Note links: [[quenvarlis:note:<note id>|<title>]] is the token that the person gets by typing [[ and picking the note, who then sees only the title. Ids come from the workspace tools. Tasks and Flow cards are linked with quenvarlis:task:<id> and quenvarlis:lead:<id> in the same place. To follow a link, read or open the note by the id it carries.',
  'Callouts: a first line "> [!type]" with an optional title after it, then every body line starting with "> ". The style button in the editor switches between "[!tip]" (amber) and "[!info]" (indigo). Other types, such as note, warning, danger or success, keep their name. "[!type]-" starts folded, and "[!type]+" makes it foldable and open.',
  'Collapsible blocks: the line <details class="qv-toggle" data-quenvarlis-block="toggle" data-collapsed="false">, a blank line, its blocks, a blank line and </details>. data-collapsed="true" leaves it closed. Without those blank lines it is saved as plain text.',
  'Task lists: "- [ ]" for pending and "- [x]" for done.',
].join(' ');
