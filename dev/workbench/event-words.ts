/** What happened to a task or a card, as people read it: "lead_created" is "Card created". */
export function eventWords(type: string): string {
  const words = type.replace(/^lead_/, 'card_').replaceAll('_', ' ');
  return words.charAt(0).toUpperCase() + words.slice(1);
}
