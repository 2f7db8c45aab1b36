/**
 * How values stand in the attributes of the HTML that a note is stored with. A value never breaks a line there: an empty
 * line ends a block of HTML in Markdown, in the middle of its tag.
 */
export function escapeBlockAttribute(value: string): string {
  return value.replace(/[&<>"\r\n]/g, (character) => WRITTEN[character] ?? character);
}

const WRITTEN: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  '\r': '&#13;',
  '\n': '&#10;',
};

/** Reads such a value back, and those of other writers. References that it doesn't know stay as they are written. */
export function decodeAttributeEntities(value: string): string {
  return value.replace(
    /&(?:(amp|lt|gt|quot|apos)|#(\d+)|#x([\da-f]+));/gi,
    (written: string, name?: string, decimal?: string, hexadecimal?: string) => {
      if (name) return NAMED[name.toLowerCase()] ?? written;
      const point = decimal ? Number(decimal) : Number.parseInt(hexadecimal ?? '', 16);
      return point >= 1 && point <= 0x10ffff ? String.fromCodePoint(point) : written;
    },
  );
}

const NAMED: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };
