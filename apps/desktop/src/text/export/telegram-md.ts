/** The one difference between a note's Markdown and Telegram's that is bridged: "~~struck~~" here is "~struck~" there. */

export function markdownToTelegramStrike(markdown: string): string {
  return markdown.replace(/~~((?:(?!~~).)+)~~/gs, '~$1~');
}

export function telegramToMarkdownStrike(text: string): string {
  return text.replace(/(?<!~)~([^~\n]+)~(?!~)/g, '~~$1~~');
}
