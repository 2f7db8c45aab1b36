/**
 * Every icon that the pages show, by its name in the icon font. What is built carries these glyphs alone, so a new icon
 * is a new name here; a name that the font doesn't know fails the build.
 */
export const ICONS = [
  'add',
  'auto_awesome',
  'bug_report',
  'cancel',
  'check',
  'check_circle',
  'close',
  'content_copy',
  'delete',
  'drag_indicator',
  'edit',
  'error',
  'expand_more',
  'file_copy',
  'format_quote',
  'help',
  'info',
  'keyboard_arrow_down',
  'keyboard_arrow_up',
  'lightbulb',
  'link_off',
  'list',
  'mic',
  'more_horiz',
  'priority_high',
  'remove',
  'search',
  'settings',
  'summarize',
  'task_alt',
  'warning',
] as const;

export type IconName = (typeof ICONS)[number];
