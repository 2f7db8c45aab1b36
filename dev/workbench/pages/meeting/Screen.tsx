/** What the computer says to who wants a screenshot, and whether the window can be seen. */
import { useState } from 'react';
import { Checkbox, Radio } from '@/ui/Choice';
import { SCREENSHOT_ANSWERS, type ScreenshotAnswer } from '../../../host/screen';
import { screen } from '../../host';

export function Screen() {
  // This and isShown are the page's own memory of what it last told the host. They are not read
  // back from it, so a change made elsewhere wouldn't show here.
  const [answer, setAnswer] = useState<ScreenshotAnswer>('picture');
  const [isShown, setShown] = useState(true);
  // Stands after the hooks, because React needs the same hooks at each render. Without a host that
  // has a screen there is nothing to set.
  if (!screen) return null;
  const choose = (next: ScreenshotAnswer) => {
    setAnswer(next);
    screen?.answerWith(next);
  };
  const show = (next: boolean) => {
    setShown(next);
    screen?.showWindow(next);
  };
  return (
    <>
      <fieldset className="buttons">
        <legend>Who takes a screenshot gets</legend>
        {SCREENSHOT_ANSWERS.map((name) => (
          <Radio key={name} name="screenshot" label={name} checked={name === answer} onChange={() => choose(name)} />
        ))}
      </fieldset>
      <Checkbox label="The window can be seen" checked={isShown} onChange={show} />
    </>
  );
}
