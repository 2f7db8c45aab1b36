/** What can happen to the inputs of a computer while they are recorded. */
import { useEffect, useReducer, useState } from 'react';
import { Button } from '@/ui/Button';
import { Radio } from '@/ui/Choice';
import { LINUX_SOURCE } from '../../../host/linux-audio';
import type { PretendedMicrophone } from '../../../testing/recording/microphones';
import { SCREEN_ANSWERS, type ScreenAnswer } from '../../../testing/recording/screen-sound';
import type { PretendedComputer } from './computer';

const TO_A_MICROPHONE: Readonly<Record<string, (microphone: PretendedMicrophone) => void>> = {
  Pull: ({ pull }) => pull(),
  'Plug in': ({ plugIn }) => plugIn(),
  'Make the default': ({ makeDefault }) => makeDefault(),
  'Used elsewhere': ({ setBusy }) => setBusy(true),
  Free: ({ setBusy }) => setBusy(false),
};

export function Devices({ computer }: { readonly computer: PretendedComputer }) {
  const [, look] = useReducer((looks: number) => looks + 1, 0);
  useEffect(() => {
    const timer = setInterval(look, 500);
    return () => clearInterval(timer);
  }, []);
  const { microphones, screen, linux } = computer;
  const open = microphones.open();
  // Sources of the host never come back.
  const inputs = microphones.all().filter(({ name, isThere }) => isThere() || name !== LINUX_SOURCE);
  return (
    <>
      {inputs.map((microphone) => (
        <Actions
          key={microphone.id}
          name={`${microphone.name}${open.includes(microphone.name) && microphone.isThere() ? ' (open)' : ''}`}
          isOff={!microphone.isThere()}
          actions={Object.entries(TO_A_MICROPHONE).map(([name, act]) => [name, () => act(microphone)])}
        />
      ))}
      {linux ? (
        <Actions
          name={`Sound on Linux (${linux.held().length} held)`}
          actions={[
            ['Lose the source', linux.loseSource],
            ['Play on another output', linux.movePlayback],
            ['Nothing plays', () => linux.reportLoss(true)],
            ['Something plays', () => linux.reportLoss(false)],
            ['Next source has a twin', () => linux.addTwins(1)],
            ['All have a twin', () => linux.addTwins(99)],
            ['Play on two outputs', () => linux.splitPlayback(true)],
          ]}
        />
      ) : (
        <Screen screen={screen} />
      )}
    </>
  );
}

function Screen({ screen }: Pick<PretendedComputer, 'screen'>) {
  const [answer, setAnswer] = useState<ScreenAnswer>('sound');
  const choose = (next: ScreenAnswer) => {
    setAnswer(next);
    screen.answerWith(next);
  };
  return (
    <>
      <Actions
        name={`The computer’s sound (${screen.open().length} open)`}
        actions={[
          ['Pull the loudspeaker', screen.end],
          ['Play on another output', () => screen.play('another')],
          ['Play on the default output', () => screen.play('default')],
          ['Be silent', () => screen.play('none')],
        ]}
      />
      <fieldset className="buttons">
        <legend>Who asks for it gets</legend>
        {SCREEN_ANSWERS.map((name) => (
          <Radio key={name} name="answer" label={name} checked={name === answer} onChange={() => choose(name)} />
        ))}
      </fieldset>
    </>
  );
}

interface ActionsProps {
  readonly name: string;
  readonly isOff?: boolean;
  readonly actions: readonly (readonly [name: string, act: () => void])[];
}

function Actions({ name, isOff, actions }: ActionsProps) {
  return (
    <div className="buttons" role="group" aria-label={name}>
      {isOff ? <s>{name}</s> : <span>{name}</span>}
      {actions.map(([label, act]) => (
        <Button key={label} variant="outline" size="sm" onClick={act}>
          {label}
        </Button>
      ))}
    </div>
  );
}
