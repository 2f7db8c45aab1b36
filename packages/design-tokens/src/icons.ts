/**
 * Every icon that the pages show, by its name in the icon font. What is built carries these glyphs alone, so a new icon
 * is a new name here; a name that the font doesn't know fails the build.
 */
export const ICONS = [
  'add',
  'auto_awesome',
  'check',
  'close',
  'content_copy',
  'delete',
  'edit',
  'expand_more',
  'info',
  'link_off',
  'mic',
  'more_horiz',
  'remove',
  'search',
  'settings',
  'warning',
] as const;

export type IconName = (typeof ICONS)[number];
