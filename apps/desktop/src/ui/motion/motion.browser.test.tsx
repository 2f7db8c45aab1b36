/*
 * Checks in a real browser that the three motion levels do what they promise and that nothing
 * waiting for an animation waits forever. The movement tests play the presets on an element of
 * known width and sample it frame by frame: any other width means that it was scaled. The
 * remaining tests follow a rendered value while the settings, the emulated system preference or
 * the activity of a layer change under it.
 */
import { show } from '@dev/testing/show';
import { AnimatePresence, motion } from 'motion/react';
import { useState } from 'react';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { cdp, page } from 'vitest/browser';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { LayerActivityContext, createLayerActivity, useLayerActive } from './layer-activity';
import { currentMotionMode, useMotionLevel } from './MotionProvider';
import { type Movement, useMovement } from './movement';
import { dialogMotion, menuMotion } from './presets';

afterEach(() => useSettingsStore.setState({ appearanceMotion: 'system' }));

/** How wide an element was in each frame in which it could be seen. */
async function widthsUntil(done: Promise<void>): Promise<number[]> {
  // Rounded, so that tiny fractions don't count as movement. The measured box includes scaling:
  // 1000 at a scale of 0.85 is 850.
  const widths = new Set<number>();
  let running = true;
  const look = () => {
    for (const element of document.querySelectorAll('[data-moving]')) {
      if (Number(getComputedStyle(element).opacity) > 0) widths.add(Math.round(element.getBoundingClientRect().width));
    }
    if (running) requestAnimationFrame(look);
  };
  look();
  await done;
  // A frame already asked for still runs once, but the list given back is a copy and doesn't
  // change.
  running = false;
  return [...widths];
}

function Moving({ preset, onArrival }: { readonly preset: Movement; readonly onArrival: () => void }) {
  // `onAnimationComplete` reports the arrival. On the way out the element keeps its earlier props,
  // whose promise is already settled, so leaving is reported by `onExitComplete` of the
  // `AnimatePresence` around it.
  return <motion.div data-moving style={{ width: 1000 }} {...useMovement(preset)} onAnimationComplete={onArrival} />;
}

const levels = ['full', 'reduce', 'off'] as const;
// Three levels with two presets give six cases.
test.each(levels.flatMap((level) => [dialogMotion, menuMotion].map((preset) => [level, preset] as const)))(
  'with motion "%s", what waits for the end of a movement happens',
  async (level, preset) => {
    useSettingsStore.setState({ appearanceMotion: level });
    let shown: ReturnType<typeof show> | undefined;
    const turnTo = (open: boolean) =>
      new Promise<void>((resolve) => {
        const scene = (
          <AnimatePresence onExitComplete={resolve}>
            {open && <Moving preset={preset} onArrival={resolve} />}
          </AnimatePresence>
        );
        // The second turn must update the same root, since a new one would have nothing to let go.
        if (shown) shown.update(scene);
        else shown = show(scene);
      });

    const entering = await widthsUntil(turnTo(true));
    const leaving = await widthsUntil(turnTo(false));
    await expect.poll(() => document.querySelector('[data-moving]')).toBeNull();
    const moving = [...entering, ...leaving].filter((width) => width !== 1000);
    // A leaving dialog that jumped to its final scale of 0.98 would show up as 980, which is why
    // reduced motion has to keep only the fading.
    if (level === 'full') expect(moving).not.toEqual([]);
    else expect(moving).toEqual([]);
  },
);

test('the motion level follows the settings and the system', async () => {
  const reducedBySystem = (value: string) =>
    cdp().send('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-reduced-motion', value }] });
  // Registered before the first expectation, so that it also runs when one fails; the emulation
  // belongs to the page and would outlast the component.
  onTestFinished(async () => {
    await reducedBySystem('');
  });
  const Level = () => <output>{useMotionLevel()}</output>;
  // An `output` element has the role "status" by itself.
  const level = page.getByRole('status');
  useSettingsStore.setState({ appearanceMotion: 'system' });
  show(<Level />);
  await expect.element(level).toHaveTextContent('full');
  // Chromium sometimes tells the page of an emulated change only when it is made again.
  const reduce = async () => {
    await reducedBySystem('reduce');
    return level.element().textContent;
  };
  // Polls the function that sends the change, so each attempt emulates it again.
  await expect.poll(reduce).toBe('reduce');
  // The system still asks for reduced motion; the person's own "off" has to win over it.
  useSettingsStore.setState({ appearanceMotion: 'off' });
  await expect.element(level).toHaveTextContent('off');
  expect(currentMotionMode()).toBe('off');
});

test('only an open overlay follows whether its layer is in front', async () => {
  const layer = createLayerActivity(true);
  function Overlay() {
    const [open, setOpen] = useState(false);
    return <button onClick={() => setOpen(!open)}>{useLayerActive(open) ? 'in front' : 'behind'}</button>;
  }
  show(
    <LayerActivityContext value={layer}>
      <Overlay />
    </LayerActivityContext>,
  );
  const overlay = page.getByRole('button');
  await expect.element(overlay).toHaveTextContent('in front');
  layer.setActive(false);
  // Closed, the overlay subscribes to nothing and counts as active, so the change passes it by.
  await expect.element(overlay).toHaveTextContent('in front');
  // Opening reads the layer's present state; no further change is needed for it to show "behind".
  await overlay.click();
  await expect.element(overlay).toHaveTextContent('behind');
  layer.setActive(true);
  await expect.element(overlay).toHaveTextContent('in front');
});
