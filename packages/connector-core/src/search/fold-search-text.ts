/**
 * The form in which a search compares texts: without capitals and accents, so that "cancion" finds "Canción". The ñ is
 * a letter of its own and stays: "espana" doesn't find "España".
 */
export function foldSearchText(text: string): string {
  if (!/\P{ASCII}/u.test(text)) return text.toLowerCase();
  return text
    .normalize('NFD')
    .replace(/([nN]\u0303)|\p{M}/gu, '$1')
    .normalize('NFC')
    .toLowerCase();
}
