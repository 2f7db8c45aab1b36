/** The kit's slider: the native control, whose track is coloured up to the chosen value. */
import type { ComponentProps, CSSProperties } from 'react';
import { clamp } from '@/domain/numbers';

type SliderProps = Omit<ComponentProps<'input'>, 'type'>;

export function Slider({ className = '', style, onInput, ...input }: SliderProps) {
  const { min, max } = input;
  const filled: CSSProperties & { [FILL]: string } = {
    ...style,
    [FILL]: sliderFillPercent(input.value ?? input.defaultValue, min, max),
  };
  return (
    <input
      {...input}
      type="range"
      className={`qv-slider ${className}`.trim()}
      style={filled}
      onInput={(event) => {
        const { currentTarget } = event;
        // At once, for an owner may be slow to answer with a new value.
        currentTarget.style.setProperty(FILL, sliderFillPercent(currentTarget.value, min, max));
        onInput?.(event);
      }}
    />
  );
}

const FILL = '--qv-slider-fill';

/** How much of the track lies before the value; without one it stands in the middle. */
export function sliderFillPercent(value: unknown, min: unknown = 0, max: unknown = 100): string {
  const [start, end] = [Number(min), Number(max)];
  if (!(end > start)) return '0%';
  const share = (Number(value ?? (start + end) / 2) - start) / (end - start);
  return `${clamp(share, 0, 1) * 100}%`;
}
