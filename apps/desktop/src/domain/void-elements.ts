/** HTML elements that hold nothing: no closing tag belongs to theirs. */
export const VOID_ELEMENTS: ReadonlySet<string> = new Set(
  'area base br col embed hr img input link meta source track wbr'.split(' '),
);
