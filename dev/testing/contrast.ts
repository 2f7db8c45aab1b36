/** How well a text can be read on what lies below it, as people see it: 1 is not at all, 21 is black on white. */
import { parseCssColor, resolveCssColor } from '@/foundation/appearance/css-color';

/** Any CSS colours. The ground lets through what stands under it, `below`, as far as it is transparent. */
export function contrastOf(text: string, ground: string, below = 'var(--bg)'): number {
  const [above, under] = [ground, below].map(channelsOf);
  const [, , , opacity = 1] = above ?? [];
  const seen = [0, 1, 2].map((at) => (above?.[at] ?? 0) * opacity + (under?.[at] ?? 0) * (1 - opacity));
  const [light = 0, dark = 0] = [luminance(channelsOf(text)), luminance(seen)].toSorted((a, b) => b - a);
  return (light + 0.05) / (dark + 0.05);
}

function channelsOf(color: string): readonly number[] {
  const channels = parseCssColor(resolveCssColor(color) ?? '');
  if (!channels) throw new Error(`"${color}" is no colour.`);
  return channels;
}

/** How bright people see a colour, from 0 to 1. */
function luminance(channels: readonly number[]): number {
  const [red = 0, green = 0, blue = 0] = channels.map((channel) => {
    const share = channel / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}
